// Requests that a server answers only after the user has solved a captcha.
#include "areas/account/captcha.h"

#include <fstream>

#include "platform/files.h"
#include "tests/account/accounts.h"

namespace {

struct Captchas : Accounts {
  Captchas() {
    web.On("/image", {.body = "image"});
    web.On("/audio", {.body = "audio"});
    web.On("/user/mfa/sendsms", [this](const ReceivedRequest& request) {
      return request.Header("X-QM-RECAPTCHA") == "7k2m" ? Result(0) : Wanted(code);
    });
  }
  ScriptedReply Wanted(int32_t result) {
    Response reply;
    reply.set_result(result);
    reply.mutable_client_recapcha()->set_recapcha_image_url(image);
    reply.mutable_client_recapcha()->set_recapcha_audio_url(web.Url("/audio"));
    return {.body = reply.SerializeAsString()};
  }
  void Ask() {
    Welm::CStringT id;
    ASSERT_TRUE(api.MFACode("token", 2, id));
  }

  int32_t code = 7300;
  std::string image = web.Url("/image");
};

}  // namespace

TEST_F(Captchas, LetARequestGoOnWithTheAnswer) {
  Ask();
  EXPECT_THAT(HearUntil("OnRecaptchaFilesResult"),
              ElementsAre("OnRecaptchaFilesResult(true, true, 0, 0, 0)"));
  std::ifstream file(host.files.imagePath.c_str());
  EXPECT_EQ(std::string(std::istreambuf_iterator<char>(file), {}), "image");
  const std::filesystem::path folder = std::string(Welm::FolderOf(host.files.imagePath));
  EXPECT_EQ(std::filesystem::status(folder).permissions(), std::filesystem::perms::owner_all);

  code = 7303;
  api.ConfirmRecaptchaChallenge("wrong", 0);
  EXPECT_FALSE(std::filesystem::exists(std::string(host.files.imagePath)));
  EXPECT_THAT(HearUntil("OnRecaptchaFilesResult"),
              ElementsAre("OnRecaptchaFilesResult(true, true, 1, 0, 0)"));

  api.ConfirmRecaptchaChallenge("7k2m\r\n", 0);
  EXPECT_THAT(HearUntil("OnMFACode"), ElementsAre("OnMFACode(0)"));
  EXPECT_EQ(web.Requests("/user/mfa/sendsms").size(), 3u);
}

TEST_F(Captchas, AreLoadedOnceForAllWhoMeetThemTogether) {
  constexpr int kCallCount = 30;
  for (int i = 0; i < kCallCount; ++i) Ask();
  HearUntil("OnRecaptchaFilesResult");
  const std::string folder = Welm::FolderOf(host.files.imagePath);
  ASSERT_TRUE(TickUntilQuiet());  // a call that meets it after the answer would want another one
  api.ConfirmRecaptchaChallenge("7k2m", 0);
  ASSERT_TRUE(TickUntil([&] { return host.Notes().size() == kCallCount; }));
  EXPECT_EQ(web.Requests("/image").size(), 1u);
  EXPECT_TRUE(std::filesystem::is_empty(folder));

  const auto isAnswered = std::make_shared<std::atomic<bool>>(false);
  web.On("/image", {.body = "image", .after = isAnswered});
  Ask();
  ASSERT_TRUE(TickUntil([&] { return web.Requests("/image").size() == 2; }));
  api.ConfirmRecaptchaChallenge("7k2m", 0);
  *isAnswered = true;
  ASSERT_TRUE(TickUntilQuiet());
  EXPECT_TRUE(std::filesystem::is_empty(folder)) << "nobody waits for the image any more";
}

TEST_F(Captchas, EndWhatWaitsWhenTheyAreCancelledOrCannotBeShown) {
  Ask();
  HearUntil("OnRecaptchaFilesResult");
  api.ConfirmRecaptchaChallenge("", 1);
  EXPECT_THAT(HearUntil("OnMFACode"), ElementsAre("OnMFACode(100009000)"));

  web.On("/audio", {.status = 404});
  Ask();
  EXPECT_THAT(HearUntil("OnMFACode"), ElementsAre("OnMFACode(100009000)"));
  EXPECT_EQ(web.Requests("/audio").size(), 1u + 3u);

  image = "https://elsewhere.example/image";
  Ask();
  EXPECT_THAT(HearUntil("OnMFACode"), ElementsAre("OnMFACode(7300)"));

  image = web.Url("/image");
  core.context.m_pAppInstance = nullptr;
  Ask();
  EXPECT_THAT(HearUntil("OnMFACode"), ElementsAre("OnMFACode(7300)"));
}

TEST_F(Captchas, NothingWaitsForAnAnswerAfterSigningOut) {
  Ask();
  HearUntil("OnRecaptchaFilesResult");
  Welm::CStringT id;
  ASSERT_TRUE(api.Logout("", id, nullptr));
  EXPECT_THAT(HearUntil("OnMFACode"), testing::Contains("OnMFACode(100009000)"));
  api.ConfirmRecaptchaChallenge("7k2m", 0);
  HearUntil("OnLogout");
  EXPECT_EQ(web.Requests("/user/mfa/sendsms").size(), 1u);
}

TEST_F(Captchas, CanBeReplacedByOthers) {
  EXPECT_FALSE(api.RefreshRecaptchaFiles()) << "there is none yet";
  Ask();
  HearUntil("OnRecaptchaFilesResult");
  const auto first = host.files.imagePath;
  ASSERT_TRUE(api.RefreshRecaptchaFiles());
  EXPECT_THAT(HearUntil("OnRecaptchaFilesResult"),
              ElementsAre("OnRecaptchaFilesResult(true, true, 0, 1, 1)"));
  EXPECT_NE(host.files.imagePath, first);

  web.On("/image", {.status = 404});
  ASSERT_TRUE(api.RefreshRecaptchaFiles());
  EXPECT_THAT(HearUntil("OnRecaptchaFilesResult"),
              ElementsAre("OnRecaptchaFilesResult(false, false, 0, 0, 1)"));
  api.ConfirmRecaptchaChallenge("7k2m", 0);
  EXPECT_THAT(HearUntil("OnMFACode"), ElementsAre("OnMFACode(0)"));
}

TEST_F(Captchas, AndOtherFilesMayBeNamedByTheirPlaceOnTheWebServer) {
  Welm::CStringT id;
  web.On("/files/a.png", {.body = "a"});
  for (const char* url : {"/files/a.png", "files/a.png"}) {
    ASSERT_TRUE(api.DownloadFileForApp(url, m_folder / "a", id)) << url;
    EXPECT_THAT(HearUntil("OnDownloadFileForAppDone"), ElementsAre("OnDownloadFileForAppDone(1)"));
  }
  EXPECT_FALSE(api.DownloadFileForApp("", m_folder / "a", id));

  image = image.substr(std::string("https://").size());  // names its server all the same
  Ask();
  HearUntil("OnRecaptchaFilesResult(true, true");
  api.ConfirmRecaptchaChallenge("7k2m", 0);
  HearUntil("OnMFACode(0)");

  Response refusal;
  refusal.set_result(7300);
  refusal.mutable_client_recapcha()->set_recapcha_image_url("/image");
  refusal.mutable_client_recapcha()->set_recapcha_audio_url("/audio");
  web.On("/login", {.body = refusal.SerializeAsString()});
  ASSERT_TRUE(Login());
  HearUntil("OnLoginResult(7300)");
  ASSERT_TRUE(api.RestartRecaptchaDownloads());
  EXPECT_TRUE(TickUntilQuiet());
  EXPECT_THAT(host.TakeNotes(), testing::Contains("OnRecaptchaFilesResult(true, true, 0, 0, 0)"));
}

TEST(ResultCodes, AreFoundWithoutReadingTheRest) {
  Response reply;
  reply.set_result(7300);
  const std::string result = reply.SerializeAsString();
  reply.Clear();
  reply.mutable_profile()->set_name("Ann");
  const std::string profile = reply.SerializeAsString();
  EXPECT_EQ(PeekResultCode(result), 7300);
  EXPECT_EQ(PeekResultCode(profile + result), 7300);
  for (const std::string& other :
       {profile, std::string(), std::string("{\"a\": 1}"), profile.substr(0, 3),
        std::string("\x08"), std::string("\x08\xff")}) {
    EXPECT_EQ(PeekResultCode(other), 0);
  }
}
