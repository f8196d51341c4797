#include <cstdio>

#include "host/tour.h"
#include "web_service_host_app.h"
#include "web_service_sink.h"

namespace {

/// Knows where the chat's servers are, and hears what they say.
struct ChatUser : INVWebServiceHostApp, INVWebServiceSink {
  explicit ChatUser(Tour& tour) : tour(tour), former(tour.api.GetAccountObject()) {
    tour.api.SetAccountObject(this);
    tour.api.AddSink(this);
  }
  ~ChatUser() override {
    tour.api.RemoveSink(this);
    tour.api.SetAccountObject(former);
  }

  Welm::CStringT GetAsyncIMServerURL() override { return tour.service; }
  void OnSearchFileContentDone(const Welm::CStringT&, int32_t,
                               const CSearchFileContentResponse* files) override {
    if (files && !files->results.empty()) found = files->results[0];
  }
  void OnShareFileDone(const Welm::CStringT&, int32_t code, const Welm::CStringT& file) override {
    if (code == 0) shared = file;
  }

  Tour& tour;
  INVWebServiceHostApp* const former;
  CFileContentResponse found;
  Welm::CStringT shared;
};

}  // namespace

void ShowChatFiles(Tour& tour) {
  if (tour.service.empty()) return;
  ChatUser user(tour);
  Welm::CStringT id;
  CSearchFileContentRequest search;
  search.keyword = "plan";
  Require(tour.api.SearchFileContent(search, id) &&
              tour.module.TickUntil([&] { return !user.found.fileId.empty(); }),
          "no file was found");

  CShareFileRequest share;
  share.fileId = user.found.fileId;
  share.shareeJids = {"bob@example"};
  Require(tour.api.ShareFile(share, id) &&
              tour.module.TickUntil([&] { return user.shared == share.fileId; }),
          "the file wasn't shared");
  printf("found %s of %s, and shared it with Bob\n", user.found.fileName.c_str(),
         user.found.ownerJid.c_str());
}
