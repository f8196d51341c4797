// uses: qNet test_support
// The engine, alone and behind the request client, against a bare libcurl multi loop: rounds of
// both take turns in one run, against the same server, which is a process of its own. Ratios are to
// the bare loop.
#include <curl/curl.h>
#include <sys/resource.h>

#include <algorithm>
#include <chrono>
#include <fstream>
#include <iostream>

#include "httprequest/http_request.h"
#include "httprequest/runner.h"
#include "httprequest/user_agent.h"
#include "platform/log.h"
#include "qNet/client.h"
#include "tests/support/file_server.h"

using namespace NV_webservice::httprequest;

namespace {

constexpr int kPairs = 9;
constexpr int kRequests = 5000;
constexpr int kInFlight = 200;
constexpr int kConnections = 20;  // to one host, which the engine allows itself too
constexpr size_t kReply = 1024;

struct Cost {
  double seconds = 0;
  double cpu = 0;
};

double CpuSeconds() {
  rusage usage;
  getrusage(RUSAGE_SELF, &usage);
  const auto seconds = [](const timeval& t) { return double(t.tv_sec) + double(t.tv_usec) / 1e6; };
  return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

template <class Work>
Cost CostOf(Work work) {
  const double cpu = CpuSeconds();
  const auto start = std::chrono::steady_clock::now();
  work();
  const std::chrono::duration<double> took = std::chrono::steady_clock::now() - start;
  return {took.count(), CpuSeconds() - cpu};
}

void Require(bool condition) {
  if (!condition) throw std::runtime_error("a request failed");
}

size_t Append(char* data, size_t size, size_t count, void* text) {
  static_cast<std::string*>(text)->append(data, size * count);
  return size * count;
}

class BareLoop {
 public:
  BareLoop() : m_multi(curl_multi_init()) {
    curl_multi_setopt(m_multi, CURLMOPT_MAXCONNECTS, 350L);
    curl_multi_setopt(m_multi, CURLMOPT_MAX_HOST_CONNECTIONS, long(kConnections));
    const CHttpRequest sample(7, "", kGet);
    for (const HttpHeaderItem& header : sample.GetRequestInfo().headers) {
      m_headers = curl_slist_append(m_headers, header.line.c_str());
    }
  }
  ~BareLoop() {
    curl_multi_cleanup(m_multi);
    curl_slist_free_all(m_headers);
  }

  void Run(const std::string& url) {
    // Only with TLS does the server take many requests on a connection. libcurl sets up those that
    // find none again and again, so a good caller holds them back.
    const int inFlight = url.starts_with("https:") ? kInFlight : kConnections;
    int started = 0, done = 0;
    while (done < kRequests) {
      for (; started < kRequests && started - done < inFlight; ++started) Start(url);
      int running = 0, left = 0;
      curl_multi_perform(m_multi, &running);
      const int before = done;
      while (const CURLMsg* message = curl_multi_info_read(m_multi, &left)) {
        done += Finish(message->easy_handle, message->data.result);
      }
      if (done == before) curl_multi_poll(m_multi, nullptr, 0, 1000, nullptr);
    }
  }

 private:
  void Start(const std::string& url) {
    CURL* handle = curl_easy_init();
    auto* body = new std::string;
    curl_easy_setopt(handle, CURLOPT_URL, url.c_str());
    curl_easy_setopt(handle, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(handle, CURLOPT_USERAGENT, m_agent.c_str());
    curl_easy_setopt(handle, CURLOPT_HTTPHEADER, m_headers);
    curl_easy_setopt(handle, CURLOPT_CAINFO, getenv("SSL_CERT_FILE"));
    curl_easy_setopt(handle, CURLOPT_WRITEFUNCTION, Append);
    curl_easy_setopt(handle, CURLOPT_WRITEDATA, body);
    curl_easy_setopt(handle, CURLOPT_PRIVATE, body);
    curl_multi_add_handle(m_multi, handle);
  }

  /// False: it begins once more. The server refuses what comes after a connection's thousandth
  /// request, and libcurl doesn't always repeat that itself.
  bool Finish(CURL* handle, CURLcode result) {
    curl_multi_remove_handle(m_multi, handle);
    if (result == CURLE_HTTP2) {
      curl_multi_add_handle(m_multi, handle);
      return false;
    }
    std::string* body = nullptr;
    curl_easy_getinfo(handle, CURLINFO_PRIVATE, &body);
    Require(result == CURLE_OK && body->size() == kReply);
    delete body;
    curl_easy_cleanup(handle);
    return true;
  }

  CURLM* m_multi;
  curl_slist* m_headers = nullptr;  // those of the engine's requests
  const std::string m_agent = GetHttpUserAgent();
};

class EngineLoop : INVHttpRequestRunnerSink {
 public:
  void Run(const std::string& url) {
    int started = 0;
    m_done = 0;
    while (m_done < kRequests) {
      while (started < kRequests && started - m_done < kInFlight) {
        auto request = std::make_unique<CHttpRequest>(7, url, kGet);
        Require(m_runner.AddRequest(request.release(), 1));
        ++started;
      }
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      m_runner.HeartBeat();
    }
  }

 private:
  void OnRequestFinished(CHttpRequest* request) override {
    const std::unique_ptr<CHttpRequest> owner(request);
    Require(request->GetHttpStatus() == 200 && request->GetResponseDataSize() == kReply);
    ++m_done;
  }
  bool GetSSLVerifyInfo(SSLVerifyInfo&, int32_t) override { return true; }

  int m_done = 0;
  CNVHttpRequestRunner m_runner{{.sink = this}};
};

/// The same as the module does it: submissions and ticks of the client.
class ClientLoop : qNet::IUrlRequestClientInternalSink, qNet::IUrlRequestSink {
 public:
  ClientLoop() {
    m_client.SetInternalSink(this);
    m_client.SetUrlRequestSink(this);
    m_client.NotifyAfterInit();
  }

  void Run(const std::string& url) {
    int started = 0;
    m_done = 0;
    while (m_done < kRequests) {
      for (; started < kRequests && started - m_done < kInFlight; ++started) {
        Require(m_client.SubmitRequest(std::make_unique<CHttpRequest>(7, url, kGet), 1));
      }
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
      m_client.HeartBeat();
    }
  }

 private:
  bool RequestDone(CHttpRequest& request, bool) override {
    Require(request.GetHttpStatus() == 200 && request.GetResponseDataSize() == kReply);
    ++m_done;
    return true;
  }
  bool GetSSLVerifyInfo(SSLVerifyInfo&, int32_t) override { return true; }

  int m_done = 0;
  qNet::UrlRequestClient m_client{nullptr};
};

double Median(std::vector<double> values) {
  std::ranges::sort(values);
  return values[values.size() / 2];
}

/// The medians of all rounds, since servers end their connections now and then, and the round in
/// which new ones are opened is slower.
struct Rounds {
  std::vector<double> seconds, cpu;

  void Add(const Cost& cost) {
    seconds.push_back(cost.seconds);
    cpu.push_back(cost.cpu);
  }
};

template <class Loop>
void Compare(const char* name, Welm::LogLevel level, const std::string& url) {
  BareLoop bare;
  Loop engine;
  Rounds plain, whole;
  Welm::SetLogLevel(level);
  for (int i = 0; i <= kPairs; ++i) {
    const Cost ofPlain = CostOf([&] { bare.Run(url); });
    const Cost ofWhole = CostOf([&] { engine.Run(url); });
    if (i == 0) continue;  // connections are opened now
    plain.Add(ofPlain);
    whole.Add(ofWhole);
    std::cout << "  " << kRequests / ofPlain.seconds << " and " << kRequests / ofWhole.seconds
              << " requests a second, " << ofPlain.cpu / kRequests * 1e6 << " and "
              << ofWhole.cpu / kRequests * 1e6 << " us of CPU each\n";
  }
  std::cout << name << ": throughput " << Median(plain.seconds) / Median(whole.seconds)
            << ", CPU per request " << Median(whole.cpu) / Median(plain.cpu) << "\n";
}

}  // namespace

int main() {
  FileServer server;
  std::ofstream(server.Files() / "small", std::ios::binary) << std::string(kReply, 'x');
  for (bool tls : {true, false}) {
    std::cout << (tls ? "HTTPS\n" : "HTTP\n");
    const std::string url = server.Url("small", tls);
    Compare<EngineLoop>("Engine, log at WARNING", Welm::LogLevel::Warning, url);
    Compare<EngineLoop>("Engine, every line logged", Welm::LogLevel::Info, url);
    Compare<ClientLoop>("Client, log at WARNING", Welm::LogLevel::Warning, url);
    Compare<ClientLoop>("Client, every line logged", Welm::LogLevel::Info, url);
  }
}
