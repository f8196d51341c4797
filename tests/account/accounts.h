// The account area between a host that writes down what it hears and a scripted web server.
#pragma once

#include <gmock/gmock.h>
#include <response.pb.h>

#include "areas/account/account_api.h"
#include "qWebService/request_client_side.h"
#include "tests/support/recording_host.h"
#include "tests/support/session_key_pair.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"

using com::norvane::webapp::proto::Response;
using testing::ElementsAre;
using testing::IsEmpty;

struct AccountHost : RecordingHost {
  void OnAccessKeyChanged(int32_t code, const Welm::CSensitiveStringT& qsak,
                          int32_t seconds) override {
    Note("OnAccessKeyChanged", code, qsak.Reveal(), seconds);
  }
  void OnAccessKeyResult(int32_t code) override { Note("OnAccessKeyResult", code); }
  void OnLoginReplyHandled() override { Note("OnLoginReplyHandled"); }
  void OnLoginResult(const LoginResult_s& r) override {
    Note("OnLoginResult", r.result);
    result = r;
  }
  void OnLogout(const Welm::CStringT&, int32_t code) override { Note("OnLogout", code); }
  void OnMFACode(const Welm::CStringT&, int32_t code) override { Note("OnMFACode", code); }
  void OnQuerySSOVanityURL(const Welm::CStringT& id, int32_t code,
                           const Welm::CStringT& url) override {
    Note("OnQuerySSOVanityURL", code, url);
    lastId = id;
  }
  void OnReplyFlag(int32_t value) override { Note("OnReplyFlag", value); }
  void OnRequestCheckOtpNotifyRespond(const Welm::CStringT&, int32_t code) override {
    Note("OnRequestCheckOtpNotifyRespond", code);
  }
  void OnRequestIssue(const Welm::CStringT&, int32_t issue, uint32_t code) override {
    Note("OnRequestIssue", issue, code);
  }
  void OnRequestOAuthTokenWithCode(const Welm::CStringT&, int32_t code,
                                   const OAuthTokenInfo_s& info) override {
    Note("OnRequestOAuthTokenWithCode", code, info.accessToken.Reveal(), info.isNewUser);
  }
  void OnSignup(const Welm::CStringT&, int32_t code) override { Note("OnSignup", code); }
  void OnUserInfoRecordChanged(const Welm::CStringT&, int32_t, const FrenloAuthInfo&) override {
    Note("OnUserInfoRecordChanged");
  }
  void OnWebSessionTokens(int32_t code, const SessionTokenSet_s& tokens,
                          const Welm::CSensitiveStringT&) override {
    Note("OnWebSessionTokens", code, tokens.qak.Reveal());
  }
  void OnWebTokenChanged(const Welm::CSensitiveStringT& token) override {
    Note("OnWebTokenChanged", token.Reveal());
  }

  void NotifyLocalAddressChanged(const Welm::CStringT&, const Welm::CStringT&) override {}
  void OnRecaptchaFilesResult(const RecaptchaFilesResult_s& result) override {
    Note("OnRecaptchaFilesResult", !result.imagePath.empty(), !result.audioPath.empty(),
         result.challengeAgain, result.refreshDone, result.isRefresh);
    files = result;
  }
  void OnDownloadFileForAppDone(const DownloadFileForAppResult_s& result) override {
    Note("OnDownloadFileForAppDone", result.succeeded);
  }

  LoginResult_s result;
  RecaptchaFilesResult_s files;
  Welm::CStringT lastId;
};

class Accounts : public StartedHost {
 protected:
  Accounts() {
    Welm::SetDeploymentForTesting(keys.AddTo(R"({"hosts": {"government_web": "gov.example"},
        "domains": {"government": ["gov.example"]}})"));
    core.services = {&side, &core.session};
    core.sinks.Add(&host);
    core.worker = std::make_unique<Welm::Worker>();
    core.context.m_pAppInstance = &host;
    core.SetWebDomain(web.Url());
    side.AfterInit();
    web.On("/logout", ScriptedReply{});
  }
  ~Accounts() override { side.BeforeTerm(); }

  void Tick() {
    for (HubService* service : core.services) service->OnIdle(Welm::Time::Now());
  }
  bool TickUntil(const std::function<bool()>& holds) {
    const auto end = std::chrono::steady_clock::now() + std::chrono::minutes(2);
    while (!holds()) {
      if (std::chrono::steady_clock::now() > end) return false;
      Tick();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return true;
  }
  bool HasHeard(const std::string& note) {
    return std::ranges::any_of(host.Notes(),
                               [&](const std::string& n) { return n.starts_with(note); });
  }
  /// All notes up to that one.
  std::vector<std::string> HearUntil(const std::string& note) {
    EXPECT_TRUE(TickUntil([&] { return HasHeard(note); })) << "no " << note;
    return host.TakeNotes();
  }

  /// Nothing is under way any more.
  bool TickUntilQuiet() {
    return TickUntil([this] {
      bool isRunning = false;
      core.client->VisitRunningRequests([&](auto&) { return isRunning = true; });
      return !isRunning;
    });
  }

  int Login() {
    Welm::CStringT id;
    return api.Login("Ann.Lee@Example.com", "pw", "", "", 0, id);
  }

  /// What a server answers when it lets somebody in.
  static Response Welcome(const std::string& sessionId) {
    Response reply;
    reply.set_result(0);
    reply.set_qurotoken("web-" + sessionId);
    auto& profile = *reply.mutable_profile();
    profile.set_id("user-" + sessionId);
    for (const auto& [key, value] : std::map<std::string, std::string>{
             {"qak", sessionId}, {"qakt", "600"}, {"qsak", "s-" + sessionId}}) {
      auto& option = *profile.add_keyvaloptions67();
      option.set_key(key);
      option.set_val(value);
    }
    return reply;
  }
  static ScriptedReply Result(int32_t code) {
    Response reply;
    reply.set_result(code);
    return {.body = reply.SerializeAsString()};
  }

  static inline const SessionKeyPair keys;
  WebService web;
  AccountHost host;
  HubCore core;
  RequestClientSide side{core};
  AccountApi api{core};
};

inline std::string FromHex(std::string_view digits) {
  std::string bytes;
  for (size_t i = 0; i + 1 < digits.size(); i += 2) {
    bytes += char(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}
