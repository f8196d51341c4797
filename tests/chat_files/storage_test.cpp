// Folders of chats.
#include "areas/chat/file_storage.h"
#include "tests/support/served_hub.h"
#include "tests/support/written_request.h"

namespace {

struct StorageHost : RecordingHost {
  Welm::CStringT GetAsyncIMServerURL() override { return "im.example"; }
};

struct Storage : ServedHub<StorageHost> {
  void Read(FileStorageRequest& request, int32_t status, const std::string& body) {
    NV_webservice::httprequest::CHttpRequest http(888, "https://x", 0);
    NV_webservice::httprequest::HttpReply reply{.status = status};
    reply.body = body;
    http.SetReply(reply);
    Reply given(http, status == 0);
    core.typedRequests.Read(request, given);
  }
  FileStorage storage{core};
};

}  // namespace

TEST_F(Storage, TwelveOperationsSayWhatTheyWant) {
  const std::string version = "cv=6.0.2.33403";
  const std::pair<int32_t, std::string> cases[] = {
      {4001,
       "file/collaboration?" + version +
           R"( {"appId":"1","fileName":"n","fileType":"t","parentId":"p","sessionJid":"g@c.x",)"
           R"("storageType":"a&b"})"},
      {4002, "config/channelfolder/g@c.x?" + version + "&storageType=a%26b&appId=1"},
      {4003, "config/storage/fileTypes/1?" + version + "&storageType=a%26b"},
      {4004, "file/name/f%2F1%2B?" + version + R"( {"fileName":"n"})"},
      {4005, "file/parent/f%2F1%2B?" + version + R"( {"targetParentId":"q"})"},
      {4006, "file/downloadlink/f%2F1%2B?" + version},
      {4007, "file/directlink/f%2F1%2B?" + version},
      {4008, "file/f%2F1%2B?" + version},
      {4009, "folder?" + version +
                 R"( {"appId":"1","folderName":"d","parentId":"p","sessionJid":"g@c.x",)"
                 R"("storageType":"a&b"})"},
      {4010, "folder/name/f%2F1%2B?" + version + R"( {"folderName":"d","sessionJid":"g@c.x"})"},
      {4011,
       "folder/parent/f%2F1%2B?" + version + R"( {"sessionJid":"g@c.x","targetParentId":"q"})"},
      {4012, "folder/f%2F1%2B?" + version + R"( {"sessionJid":"g@c.x"})"},
  };
  for (const auto& [operation, line] : cases) {
    FileStorageRequest request(operation);
    request.appId = "1";
    request.sessionJid = "g@c.x";
    request.storageType = "a&b";
    request.targetId = "f/1%2B";
    request.parentId = "p";
    request.targetParentId = "q";
    request.folderName = "d";
    request.fileName = "n";
    request.fileType = "t";
    for (const auto& [method, name] : {std::pair(0, "GET"), {2, "PUT"}}) {
      request.method = method;
      const RequestPtr http = core.typedRequests.Build(request);
      ASSERT_TRUE(http) << operation;
      const std::string sent = method ? line : line.substr(0, line.find(' '));
      EXPECT_EQ(Written(core.context, *http),
                name + (" https://im.example/nws/asyncim/1.0/api/" + sent));
    }
  }
  FileStorageRequest unknown(4013), empty(kDeleteFolder);
  EXPECT_FALSE(core.typedRequests.Build(unknown));
  EXPECT_FALSE(core.typedRequests.Build(empty));  // it would delete the folder above
}

TEST_F(Storage, RepliesCountOnlyWhenTheyAreGood) {
  const std::tuple<int32_t, std::string, int32_t, int64_t, std::string> cases[] = {
      {200, R"({"result":0,"folderId":"x"})", 0, 0, "x"},
      {500, R"({"result":0,"folderId":"x"})", -1, 0, ""},
      {200, R"({"result":"3","folderId":"x"})", 0, 0, "x"},
      {200, R"({"result":3,"errorMessage":"e","extra":{"authLink":"l"}})", 0, 3, ""},
      {200, "<html>", 5002, 0, ""},
      {200, "", 0, 0, ""},
      {0, "", -1, 0, ""},
  };
  for (const auto& [status, body, code, result, folder] : cases) {
    FileStorageRequest request(kGetRootNodeInfo);
    Read(request, status, body);
    EXPECT_EQ(request.m_result, code) << body;
    EXPECT_EQ(request.result, result) << body;
    EXPECT_EQ(request.folderId, folder) << body;
    EXPECT_EQ(request.authLink, result ? "l" : "");
  }
  FileStorageRequest types(kGetFileTypes);
  Read(types, 200, R"({"fileTypes":["a",1,"b"]})");
  EXPECT_THAT(types.fileTypes, testing::ElementsAre("a", "b"));
}

TEST_F(Storage, WhatAFormerUserHasAskedForEndsWithHim) {
  FileStorageRequest request(4012);
  request.targetId = "f";
  const RequestPtr http = core.typedRequests.Build(request);
  ASSERT_TRUE(http);
  http->SetReply({.status = 490});
  core.user = {};
  Reply reply(*http, false);
  core.typedRequests.Read(request, reply);
  EXPECT_FALSE(request.m_flags & BaseRequest::kRequestParked);
  EXPECT_EQ(request.m_result, -1);
}
