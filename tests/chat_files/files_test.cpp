// Each call as the servers see it, and each reply as the host hears of it.
#include <file.pb.h>
#include <search.pb.h>

#include "areas/chat/files/chat_files.h"
#include "tests/support/served_hub.h"

using namespace com::norvane::webapp::proto;
using testing::ElementsAre;

namespace {

struct ChatHost : RecordingHost {
  using Text = Welm::CStringT;

  Text GetAsyncIMServerURL() override { return server + (server.empty() ? "" : "/im"); }
  Text GetFileServerURL(int32_t, int32_t) override { return server + "/files/"; }
  void NotifyLocalAddressChanged(const Text&, const Text&) override {}

  void OnRequestIssue(const Text&, int32_t issue, uint32_t code) override {
    Note("OnRequestIssue", issue, code);
  }
  void OnListFileInfoDone(const Text&, int32_t code, const CListFileInfoResponse* r) override {
    Note("OnListFileInfoDone", code, r ? int(r->fileItems.size()) : -1);
    if (r && !r->fileItems.empty()) file = r->fileItems[0];
  }
  void OnShareFileDone(const Text&, int32_t code, const Text& file) override {
    Note("OnShareFileDone", code, file);
  }
  void OnUnshareFileDone(const Text&, int32_t code, const Text& file) override {
    Note("OnUnshareFileDone", code, file);
  }
  void OnShareFilesDone(const Text&, int32_t code, const CMultiShareResponse* r) override {
    const bool isShared = r && r->sharedFileIds.contains("f");
    Note("OnShareFilesDone", code, isShared ? r->sharedFileIds.at("f") : "none");
  }
  void OnUnshareFilesDone(const Text&, int32_t code, const std::vector<Text>& files) override {
    Note("OnUnshareFilesDone", code, files.size());
  }
  void OnRenameFileDone(const Text&, int32_t code, const Text& name, const Text& file) override {
    Note("OnRenameFileDone", code, name, file);
  }
  void OnSearchFileContentDone(const Text&, int32_t code,
                               const CSearchFileContentResponse* r) override {
    Note("OnSearchFileContentDone", code, r ? int(r->results.size()) : -1);
    if (r) found = *r;
  }
  void OnSearchMessageContentDone(const Text&, int32_t code,
                                  const CSearchMessageContentResponse* r) override {
    Note("OnSearchMessageContentDone", code, r ? int(r->results.size()) : -1);
    if (r) messages = *r;
  }
  void OnDuplicateFileDone(const Text&, int32_t code, const CDuplicateFileResponse* r) override {
    Note("OnDuplicateFileDone", code, r ? r->sourceFileId : "none");
  }
  void OnListFileAttachDone(const Text&, int32_t code,
                            const CListFileAttachInfoResponse* r) override {
    Note("OnListFileAttachDone", code, r ? int(r->attachItems.size()) : -1);
  }

  Text server;
  CFileInfoItem file;
  CSearchFileContentResponse found;
  CSearchMessageContentResponse messages;
};

std::string Hex(std::string_view bytes) {
  std::string hex;
  for (const unsigned char c : bytes) {
    constexpr char kDigits[] = "0123456789abcdef";
    hex += {kDigits[c >> 4], kDigits[c & 15]};
  }
  return hex;
}

struct FilesOfChats : ServedHub<ChatHost> {
  FilesOfChats() { host.server = web.Url(); }
  ChatFiles files{core};
};

template <class Message>
std::string Bytes(const std::function<void(Message&)>& fill) {
  Message message;
  message.set_result(0);
  fill(message);
  return message.SerializeAsString();
}

/// A call, what it sends, and the reply with what the host hears of it.
struct Case {
  std::function<bool(ChatFiles&, Welm::CStringT&)> ask;
  std::string path, body;
  std::string reply, note;
  std::string none;  // the note without a reply
};

std::vector<Case> Cases() {
  CListFileInfoRequest list;
  list.listKind = 6;
  list.extNames = {"pdf", "doc", "pdf"};
  list.requestField15 = {1, 300};
  list.attributes = {{"k", ""}};
  CShareFileRequest share;
  share.userId = "u";
  share.fileId = "f";
  share.shareeJids = {"b@x", "a@x"};
  share.duplicate = 5;
  CShareFileRequest unshare = share;
  unshare.shareMode = unshare.requestField9 = 1;
  CShareFilesRequest shares;
  shares.shareMode = 0;
  CShareFilesRequest unshares;
  unshares.shareMode = 1;
  const auto listReply = Bytes<ListFileResponseProto>([](auto& m) {
    auto& file = *m.add_files();
    file.set_name("plan.pdf");
    file.add_sharees()->set_shareejid("a@x");
  });
  using Text = Welm::CStringT;
  return {
      {[=](ChatFiles& f, Text& id) { return f.ListFileInfo(list, id); },
       "/im/nws/asyncim/1.0/proto/file/list",
       "0a00120018062000280032003a03646f633a0370646640004a005000580062006a0070007a0301ac02"
       "8201008a01050a016b1200",
       listReply, "OnListFileInfoDone(0, 1)", "OnListFileInfoDone(100, -1)"},
      {[=](ChatFiles& f, Text& id) { return f.ListFileInfo({}, id); }, "/files/userfiles/list",
       "0a00120018002000280032004000"
       "4a005000580062006a007000820100",
       listReply, "OnListFileInfoDone(0, 1)", "OnListFileInfoDone(100, -1)"},
      {[=](ChatFiles& f, Text& id) {
         return f.ListFileByID({"f", 7}, id);
       },
       "/im/nws/asyncim/1.0/proto/file/fetch", "0a01661007", listReply, "OnListFileInfoDone(0, 1)",
       "OnListFileInfoDone(100, -1)"},
      {[=](ChatFiles& f, Text& id) { return f.ShareFile(share, id); },
       "/im/nws/asyncim/1.0/proto/file/share",
       "0a017512001a016622036140782203624078280032013148005000",
       Bytes<ShareFileResponseProto>([](auto& m) { m.set_fileid("f"); }), "OnShareFileDone(0, f)",
       "OnShareFileDone(100, )"},
      {[=](ChatFiles& f, Text& id) { return f.ShareFile(unshare, id); },
       "/im/nws/asyncim/1.0/proto/file/unshare", "0a017512001a01662203614078220362407828013001",
       Bytes<UnshareFileResponseProto>([](auto& m) { m.set_fileid("f"); }),
       "OnUnshareFileDone(0, f)", "OnUnshareFileDone(100, )"},
      {[=](ChatFiles& f, Text& id) { return f.ShareFiles(shares, id); },
       "/im/nws/asyncim/1.0/proto/file/multishare", "0a00120040004800",
       Bytes<MultiShareResponseProto>([](auto& m) {
         for (const char* copy : {"first", "second"}) {
           auto& one = *m.add_multishares();
           one.set_fileid("f");
           one.set_sharedfileid(copy);
         }
       }),
       "OnShareFilesDone(0, first)", "OnShareFilesDone(100, none)"},
      {[=](ChatFiles& f, Text& id) { return f.ShareFiles(unshares, id); },
       "/im/nws/asyncim/1.0/proto/file/multiunshare", "0a0012002800",
       Bytes<MultiUnshareResponseProto>([](auto& m) {
         for (const char* file : {"a", "b", "c"}) m.add_successfileids(file);
         m.add_failedfileids("d");
       }),
       "OnUnshareFilesDone(0, 3)", "OnUnshareFilesDone(100, 0)"},
      {[=](ChatFiles& f, Text& id) {
         return f.DuplicateFile({"f", (1LL << 32) + 2}, id);
       },
       "/im/nws/asyncim/1.0/proto/file/clone", "0a01661002",
       Bytes<CreateFileByIdResponseProto>([](auto& m) { m.set_sourcefileid("f"); }),
       "OnDuplicateFileDone(0, f)", "OnDuplicateFileDone(100, none)"},
      {[=](ChatFiles& f, Text& id) {
         return f.ListFileAttach({"f", "t", ""}, id);
       },
       "/files/userfiles/attachs", "0a01661201741a00",
       Bytes<ListFileAttachResponseProto>([](auto& m) { m.add_attachs(); }),
       "OnListFileAttachDone(0, 1)", "OnListFileAttachDone(100, -1)"},
  };
}

}  // namespace

TEST_F(FilesOfChats, EveryCallIsSentAndItsReplyTold) {
  for (const Case& c : Cases()) {
    web.On(c.path, {.body = c.reply});
    ASSERT_TRUE(c.ask(files, id)) << c.path;
    EXPECT_THAT(Hear(), ElementsAre(c.note));
    const ReceivedRequest sent = web.Requests(c.path).back();
    EXPECT_EQ(Hex(sent.body), c.body) << c.path;
    EXPECT_NE(sent.Header("QM-CID"), "") << c.path;

    web.On(c.path, {.body = "\xff"});
    ASSERT_TRUE(c.ask(files, id));
    EXPECT_THAT(Hear(2), ElementsAre("OnRequestIssue(5, 200)", c.none));
    web.On(c.path, {.status = 404});
    ASSERT_TRUE(c.ask(files, id));
    std::string refused = c.none;
    EXPECT_THAT(Hear(), ElementsAre(refused.replace(refused.find("100"), 3, "100000404")));
  }
  EXPECT_EQ(host.file.fileName, "plan.pdf");
  EXPECT_EQ(host.file.sharees.at(0).shareeJid, "a@x");
}

TEST_F(FilesOfChats, AServerOfItsOwnGetsTheKeysOfGuests) {
  host.server = "";
  CShareFileRequest unshare;
  unshare.fileId = "f";
  unshare.shareMode = 1;
  EXPECT_FALSE(files.ShareFile(unshare, id));
  unshare.serverUrl = web.Url("/theirs");
  unshare.utkCookie = "u k";
  ASSERT_TRUE(files.ShareFile(unshare, id));
  Hear();
  const auto sent = web.Requests("/theirs/nws/asyncim/1.0/proto/file/unshare");
  ASSERT_EQ(sent.size(), 1u);
  EXPECT_THAT(sent[0].Header("Cookie"), testing::HasSubstr("utk=u%20k"));
  EXPECT_THAT(sent[0].Header("Cookie"), testing::Not(testing::HasSubstr("qmk")));
}

TEST_F(FilesOfChats, RenamingAnswersInHeaders) {
  web.On("/files/file/a%2Fb%2B/rename/x%20y",
         {.headers = {"Quro-File-Name: x+y%20z", "Quro-File-ID: f"}});
  ASSERT_TRUE(files.RenameFile({.fileId = "a/b%2B", .newName = "x y"}, id));
  EXPECT_THAT(Hear(), ElementsAre("OnRenameFileDone(0, x+y z, f)"));
  ASSERT_TRUE(files.RenameFile({.fileId = "gone", .newName = "x"}, id));
  EXPECT_THAT(Hear(), ElementsAre("OnRenameFileDone(100000404, , )"));
  EXPECT_FALSE(files.RenameFile({.newName = "x"}, id));
}

TEST_F(FilesOfChats, RefreshingTellsNobody) {
  for (const auto& [ids, body] :
       {std::pair<std::vector<Welm::CStringT>, std::string>{{}, R"({"fileIds":null})"},
        {{"a", "b"}, R"({"fileIds":["a","b"]})"}}) {
    CRefreshFilesRequest request;
    request.fileIds = ids;
    const size_t before = web.Requests().size();
    ASSERT_TRUE(files.RefreshFiles(request, id));
    ASSERT_TRUE(TickUntil([&] { return web.Requests().size() > before; }));
    EXPECT_EQ(web.Requests().back().body, body);
  }
}

TEST_F(FilesOfChats, SearchesAreReadAtAnyStatus) {
  FileSearchResponse files_found;
  files_found.set_result(0);
  auto& file = *files_found.add_results();
  file.set_fileid("f");
  file.mutable_modifiedinfo()->set_modifiedname("Ann");
  MsgSearchResponse messages_found;
  messages_found.set_result(3);
  auto& position = *messages_found.add_results()->add_positions();
  position.set_firstint(3);
  position.set_secondint(7);
  const std::string kFiles = "/im/nws/asyncim/1.0/api/v2/search/file",
                    kMessages = "/im/nws/asyncim/1.0/api/v2/search/message";
  web.InTurn(kFiles, {{.body = files_found.SerializeAsString()}, {.status = 500}});
  web.On(kMessages, {.status = 500, .body = messages_found.SerializeAsString()});

  CSearchFileContentRequest request;
  request.originTime = 7;
  ASSERT_TRUE(files.SearchFileContent(request, id));
  EXPECT_THAT(Hear(), ElementsAre("OnSearchFileContentDone(0, 1)"));
  EXPECT_EQ(host.found.results[0].modifiedName, "Ann");
  FileSearchRequest sent;
  ASSERT_TRUE(sent.ParseFromString(web.Requests(kFiles)[0].body));
  EXPECT_EQ(sent.clientversion(), "6.0.2.33403");
  EXPECT_EQ(sent.specifictime().ByteSizeLong(), 12u);

  ASSERT_TRUE(files.SearchFileContent(request, id));
  EXPECT_THAT(Hear(2), ElementsAre("OnRequestIssue(5, 500)", "OnSearchFileContentDone(100, -1)"));
  ASSERT_TRUE(files.SearchMessageContent({}, id));
  EXPECT_THAT(Hear(), ElementsAre("OnSearchMessageContentDone(3, 1)"));
  const CMessageContentResponse& message = host.messages.results[0];
  EXPECT_THAT(message.highlightPositions, ElementsAre(30064771075u));
  EXPECT_EQ(message.resultField10, 0);
  EXPECT_EQ(message.resultField15, 2);

  const auto copy = files.CloneFileContentResponse(host.found.results[0]);
  EXPECT_EQ(copy->results.at(0).fileId, "f");
}

TEST_F(FilesOfChats, NoReplyHurtsItsReader) {
  GiveRandomReplies({88, 89, 90, 91, 92, 93, 94, 95, 412, 417, 418});
}
