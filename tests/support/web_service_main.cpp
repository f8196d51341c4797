// The web service as a program of its own, for benchmarks and examples. It prints its port, the
// file with the certificate that its clients must trust, and the deployment file for clients that
// sign in here. "/echo" answers with the request as received, and the paths of the host's tour with
// what its areas expect. It ends with whoever started it.
#include <signal.h>
#include <sys/prctl.h>

#include <cstdio>
#include <cstdlib>

#include "platform/files.h"
#include "platform/json.h"
#include "tests/support/temp_folder.h"
#include "tests/support/tour/script.h"

/// The example's own, with the public half of the service's keys. The service also stands in for
/// those of others.
void WriteDeployment(const std::string& path, int port) {
  std::string example;
  Json::Value deployment;
  Welm::ReadFile(DEPLOYMENT_FILE, example);
  Welm::ParseJson(TourScript::Keys().AddTo(example), deployment);
  for (const char* const host : {"web", "google_apis", "google_people", "graph_batch"}) {
    deployment["hosts"][host] = "127.0.0.1:" + std::to_string(port);
  }
  Welm::ReplaceFile(path, Welm::WriteJson(deployment));
}

int main() {
  prctl(PR_SET_PDEATHSIG, SIGTERM);
  sigset_t endings;
  sigemptyset(&endings);
  sigaddset(&endings, SIGTERM);
  sigaddset(&endings, SIGINT);
  sigprocmask(SIG_BLOCK, &endings, nullptr);  // before there are threads, so that all inherit it

  WebService service;
  service.KeepRequests(false);
  service.On("/echo", [](const ReceivedRequest& request) {
    std::string text = request.method + " " + request.target + "\n";
    for (const auto& line : request.headers) text += line + "\n";
    return ScriptedReply{.headers = {"Content-Type: text/plain"},
                         .body = text + "\n" + request.body};
  });
  TourScript::WriteAll(service);
  const TempFolder folder;
  const std::string deployment = folder / "deployment.json";
  WriteDeployment(deployment, service.Port());
  printf("%d\n%s\n%s\n", service.Port(), getenv("SSL_CERT_FILE"), deployment.c_str());
  fflush(stdout);

  int ending;
  sigwait(&endings, &ending);
}
