// Voicemails and recordings, and who gets the phone key.
#include <fstream>

#include "platform/log.h"
#include "tests/phone/phones.h"

namespace {

struct PhoneFilesTest : Phones {
  /// The same server under a name that isn't the product's.
  std::string Foreign(const std::string& path) {
    return "https://localhost:" + std::to_string(web.Port()) + path;
  }
  std::vector<std::string> Load(const std::string& url) {
    Welm::CStringT id;
    EXPECT_TRUE(phone.ProcessFileRequest({.url = url,
                                          .localPath = m_folder / "voicemail.mp3",
                                          .isDownload = true,
                                          .hasPreSignature = true,
                                          .escrow = true},
                                         id, 1));
    EXPECT_TRUE(TickUntil([&] { return !listener.Notes().empty(); }));
    return listener.TakeNotes();
  }
};

TEST_F(PhoneFilesTest, LoadAVoicemailWithTheKeyOfThePhone) {
  web.InTurn("/vm/1", {{.headers = {"x-internal-error: 206"}}, {.body = "sound"}});
  Welm::CStringT id;
  const std::string path = m_folder / "voicemail.mp3";
  const std::string bare = web.Url("/vm/1").substr(strlen("https://"));
  ASSERT_TRUE(phone.ProcessFileRequest(
      {.url = bare, .localPath = path, .isDownload = true, .hasPreSignature = true}, id, 1));
  ASSERT_TRUE(TickUntil([&] { return renewals == 1; }));
  Renew("s2", "T2");
  listener.TakeNotes();
  ASSERT_TRUE(TickUntil([&] { return !listener.Notes().empty(); }));
  EXPECT_THAT(listener.TakeNotes(), ElementsAre("OnDownloadFileResult(voicemail.mp3, 0, -1)"));
  std::string bytes;
  std::getline(std::ifstream(path), bytes);
  EXPECT_EQ(bytes, "sound");

  const auto requests = web.Requests("/vm/1");
  ASSERT_EQ(requests.size(), 2u);
  EXPECT_EQ(requests[0].Header("pak"), "Bearer T1");
  EXPECT_EQ(requests[1].Header("pak"), "Bearer T2");
  EXPECT_EQ(requests[0].Header("x-qm-download"), "true");
  EXPECT_EQ(requests[0].Header("x-qm-escrow"), "");
  EXPECT_NE(requests[0].Header("x-qm-presig"), "");
}

TEST_F(PhoneFilesTest, CanBeCancelled) {
  web.On("/vm", {.silent = true});
  Welm::CStringT id;
  const std::string path = m_folder / "voicemail.mp3";
  ASSERT_TRUE(phone.ProcessFileRequest({.url = web.Url("/vm"), .localPath = path}, id, 1));
  phone.CancelWaitingRequest(id);
  ASSERT_TRUE(TickUntil([&] { return !listener.Notes().empty(); }));
  EXPECT_FALSE(std::ifstream(path).good());
}

TEST_F(PhoneFilesTest, TellNobodyElseTheKey) {
  web.On("/elsewhere", {.body = "x"});
  web.On("/asks", {.headers = {"x-internal-error: 206"}, .body = "x"});
  web.On("/moved", {.status = 302, .headers = {"Location: " + Foreign("/elsewhere")}});
  EXPECT_THAT(Load(Foreign("/asks")), ElementsAre("OnDownloadFileResult(voicemail.mp3, -1, -1)"));
  EXPECT_EQ(web.Requests("/asks").size(), 1u);
  EXPECT_EQ(renewals, 0);
  for (const std::string& url : {web.Url("/moved"), Foreign("/elsewhere")}) {
    EXPECT_THAT(Load(url), ElementsAre("OnDownloadFileResult(voicemail.mp3, 0, -1)"));
  }
  EXPECT_EQ(web.Requests("/moved").front().Header("pak"), "Bearer T1");
  for (const ReceivedRequest& request : web.Requests()) {
    if (request.Path() == "/moved") continue;
    for (const char* header : {"pak", "x-qm-presig", "x-qm-download", "Cookie"}) {
      EXPECT_EQ(request.Header(header), "") << request.Path() << " " << header;
    }
  }
}

TEST_F(PhoneFilesTest, TellWhatTheFileServerSays) {
  const struct {
    ScriptedReply reply;
    const char* heard;
  } kCases[] = {
      {{.headers = {"x-internal-error: 201"}}, "OnDownloadFileResult(voicemail.mp3, 201, -1)"},
      {{.headers = {"x-internal-error: 7"}}, "OnDownloadFileResult(voicemail.mp3, -1, -1)"},
      {{.headers = {"x-internal-error: 0"}, .body = "x"},
       "OnDownloadFileResult(voicemail.mp3, 0, -1)"},
      {{.status = 502, .headers = {"x-unified-error: 3006"}},
       "OnDownloadFileResult(voicemail.mp3, 100000502, 3006)"},
      {{.status = 404, .headers = {"x-unified-error: 3006"}},
       "OnDownloadFileResult(voicemail.mp3, 100000404, -1)"},
  };
  for (const auto& c : kCases) {
    web.On("/vm", c.reply);
    EXPECT_THAT(Load(web.Url("/vm")), ElementsAre(c.heard));
  }
}

TEST_F(PhoneFilesTest, FindWhereAFileCanBePlayed) {
  Welm::ResetLog();
  const struct {
    ScriptedReply reply;
    const char* heard;
  } kCases[] = {
      {{.status = 302, .headers = {"Location: https://cdn.example/a?key=secret-1"}},
       "OnPlayFileURLResult(https://cdn.example/a?key=secret-1, 0)"},
      {{.status = 302}, "OnPlayFileURLResult(, -1)"},
      {PhoneResult(3001), "OnPlayFileURLResult(, 3001)"},
      {{}, "OnPlayFileURLResult(, 0)"},
      {{.status = 500}, "OnPlayFileURLResult(, 100000500)"},
  };
  for (const auto& c : kCases) {
    web.On("/play", c.reply);
    Welm::CStringT id;
    ASSERT_TRUE(phone.ProcessPlayFileURLRequest({.url = web.Url("/play"), .escrow = true}, id));
    ASSERT_TRUE(TickUntil([&] { return !listener.Notes().empty(); }));
    EXPECT_THAT(listener.TakeNotes(), ElementsAre(c.heard));
  }
  const auto request = web.Requests("/play").front();
  EXPECT_EQ(request.Header("x-qm-download") + request.Header("x-qm-escrow"), "falsetrue");
  EXPECT_EQ(request.Header("pak"), "Bearer T1");
  EXPECT_EQ(Welm::DumpLog().find("secret-1"), std::string::npos);
}

TEST_F(PhoneFilesTest, KnowAddressesAndTypes) {
  phone.UpdatePbxDomain("phone.example");
  EXPECT_EQ(phone.GetPlayFileURL("a/b", "", "x y"),
            "https://phone.example/api/v2/pbx/client/fetch/prompt/a/b?subType=x%20y");
  phone.UpdatePbxDomain("phone.example/");
  EXPECT_EQ(phone.GetEndpointURL6071("logo"),
            "https://phone.example/api/v2/pbx/client/fetch/global/logo");
  EXPECT_EQ(phone.GetMimeType("mp3"), "audio/mp3");
  EXPECT_EQ(phone.GetMimeType(".mp3"), "audio/mp3");
  EXPECT_EQ(phone.GetMimeType(""), "");
  const std::string key = "MDEyMzQ1Njc4OWFiY2RlZjAxMjM0NTY3ODlhYmNkZWY=";
  const Welm::CStringT info = phone.SetEncryptIPInfo("10.0.0.1", key);
  Welm::CStringT encrypted, text;
  ASSERT_TRUE(core.crypto.HexToBin(info, encrypted));
  ASSERT_TRUE(core.crypto.AES256_Decode(encrypted, "0123456789abcdef0123456789abcdef", {}, text, 0,
                                        Welm::EncryptAlg::Gcm));
  EXPECT_TRUE(text.ends_with("-10.0.0.1")) << text;
  EXPECT_EQ(phone.SetEncryptIPInfo("10.0.0.1", "?"), "");
  EXPECT_EQ(phone.SetEncryptIPInfo("", key), "");
}

}  // namespace
