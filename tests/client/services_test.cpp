// Each service as its server sees it, and each reply as the host hears of it, with the notices in
// their order.
#include <response.pb.h>

#include <filesystem>

#include "areas/client/client_services.h"
#include "generic_message_sink.h"
#include "platform/files.h"
#include "tests/support/served_hub.h"

using com::norvane::webapp::proto::Response;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::Not;

namespace {

struct ClientHost : RecordingHost, IGenericMessageSink {
  using Text = Welm::CStringT;
  void NotifyLocalAddressChanged(const Text&, const Text&) override {}
  void OnRequestIssue(const Text&, int32_t issue, uint32_t code) override {
    Note("OnRequestIssue", issue, code);
  }
  void OnKeepAliveFailed() override { Note("OnKeepAliveFailed", ""); }
  void OnRawUrlRequestDone(const Text&, int32_t code, const std::string& body) override {
    Note("OnRawUrlRequestDone", code, body);
  }
  void OnDownloadFileDone(const Text&, const Text& path, int32_t code) override {
    Note("OnDownloadFileDone", path.substr(path.rfind('/') + 1), code);
  }
  void OnDownloadFileResult(const Text&, const DownloadFileResult& r) override {
    Note("OnDownloadFileResult", r.resultCode, r.transferText.substr(0, 4), r.fileSha256);
  }
  void OnDownloadByUrlDone(const Text&, const Text&, int32_t code,
                           const std::vector<Text>& lines) override {
    Note("OnDownloadByUrlDone", code, !lines.empty());
  }
  void OnSendEmailInvitationDone(const Text&, int32_t code) override {
    Note("OnSendEmailInvitationDone", code);
  }
  void OnCheckUpgradeDone(const Text& version, const Text& autoUpdate, const Text& notes,
                          const Text&, int32_t code) override {
    Note("OnCheckUpgradeDone", version, autoUpdate, notes, code);
  }
  void OnGetQCListDone(const Text&, int32_t code, const Text& body) override {
    Note("OnGetQCListDone", code, body);
  }
  void OnFetchNOSCredentialDone(const Text&, int32_t code,
                                const Welm::CSensitiveStringT& token) override {
    Note("OnFetchNOSCredentialDone", code, token.Reveal());
  }
  void OnGetMeetingInviteUrlDone(const Text&, int32_t isGood, const Text& body) override {
    Note("OnGetMeetingInviteUrlDone", isGood, body);
  }
  void OnGetReleaseNoteDone(const Text&, int32_t isGood, const ReleaseNoteResult& r) override {
    Note("OnGetReleaseNoteDone", isGood, r.clientVersion, r.billingValue, r.manual);
  }
  void OnGetMessageDone(const Text&, int32_t result) override { Note("OnGetMessageDone", result); }
  void OnPostMessageDone(const Text&, int32_t result) override {
    Note("OnPostMessageDone", result);
  }
};

struct Services : ServedHub<ClientHost> {
  Services() {
    Welm::SetDeploymentForTesting(R"({"programs": {"names": ["one", "mail", "chat"]}})");
    core.messageSink = &host;
  }
  ClientServices services{core};
  const std::string target = m_folder / "file";
};

std::string Message(const std::function<void(Response&)>& fill) {
  Response message;
  message.set_result(0);
  fill(message);
  return message.SerializeAsString();
}

struct Case {
  std::function<bool(ClientServices&, Welm::CStringT&)> ask;
  std::string path, reply, good;
  std::vector<std::string> refused, moved, unreadable;  // status 500 and 302, and no message
};

}  // namespace

TEST_F(Services, EveryCallTellsHowItEnded) {
  using Text = Welm::CStringT;
  const std::string issue = "OnRequestIssue(4, 500)", moved = "OnRequestIssue(2, 100000302)";
  const std::string version = Message([](Response& m) {
    m.set_result(9);
    m.set_clientversion("7");
    m.set_releasenotes("new");
  });
  const std::vector<Case> cases = {
      {[&](auto& s, Text& id) { return s.RawUrlRequest(web.Url("/raw"), id); },
       "/raw",
       "x",
       "OnRawUrlRequestDone(0, x)",
       {"OnRawUrlRequestDone(100000500, )"},
       {moved, "OnRawUrlRequestDone(112, )"},
       {"OnRawUrlRequestDone(0, \xff)"}},
      {[&](auto& s, Text& id) { return s.SendGetHttpMessage(web.Url("/get"), id); },
       "/get",
       "x",
       "OnGetMessageDone(0)",
       {"OnGetMessageDone(100000500)"},
       {moved, "OnGetMessageDone(100000302)"},
       {"OnGetMessageDone(0)"}},
      {[&](auto& s, Text& id) {
         return s.SendPostHttpMessage(web.Url("/post"), {{"k", "v"}}, id);
       },
       "/post",
       "x",
       "OnPostMessageDone(0)",
       {"OnPostMessageDone(100000500)"},
       {moved, "OnPostMessageDone(100000302)"},
       {"OnPostMessageDone(0)"}},
      {[](auto& s, Text& id) { return s.SendEmailInvitation("m", "u", "a", id); },
       "/conf/invite",
       Message([](Response&) {}),
       "OnSendEmailInvitationDone(0)",
       {"OnRequestIssue(5, 500)", "OnSendEmailInvitationDone(100000500)"},
       {moved, "OnSendEmailInvitationDone(112)"},
       {"OnRequestIssue(5, 200)", "OnSendEmailInvitationDone(100000200)"}},
      {[](auto& s, Text& id) { return s.GetMeetingInviteUrl("t", "i", "", id); },
       "/conf/invite_url",
       "link",
       "OnGetMeetingInviteUrlDone(1, link)",
       {issue, "OnGetMeetingInviteUrlDone(0, )"},
       {moved, "OnRequestIssue(4, 302)", "OnGetMeetingInviteUrlDone(0, )"},
       {"OnGetMeetingInviteUrlDone(1, \xff)"}},
      {[](auto& s, Text& id) { return s.GetQCList(id, 1); },
       "/ping",
       "qc",
       "OnGetQCListDone(0, qc)",
       {issue, "OnGetQCListDone(100000500, )"},
       {moved, "OnGetQCListDone(112, )"},
       {"OnGetQCListDone(0, \xff)"}},
      {[](auto& s, Text& id) { return s.FetchNOSCredential(id); },
       "/nostoken",
       Message([](Response& m) { m.set_nostoken("t"); }),
       "OnFetchNOSCredentialDone(0, t)",
       {issue, "OnFetchNOSCredentialDone(100000500, )"},
       {moved, "OnFetchNOSCredentialDone(112, )"},
       {"OnRequestIssue(4, 200)", "OnFetchNOSCredentialDone(100000200, )"}},
      {[](auto& s, Text& id) { return s.CheckUpgrade(2, id); },
       "/product/version",
       version,
       "OnCheckUpgradeDone(7, , new, 0)",
       {issue, "OnCheckUpgradeDone(, , , 100000500)"},
       {moved, "OnRequestIssue(4, 302)", "OnCheckUpgradeDone(, , , 100000302)"},
       {"OnRequestIssue(5, 200)", "OnCheckUpgradeDone(, , , 100000200)"}},
      {[](auto& s, Text& id) { return s.GetReleaseNote(id, 3); },
       "/releasenotes",
       version,
       "OnGetReleaseNoteDone(1, 7, 100, 3)",
       {issue, "OnGetReleaseNoteDone(0, , 100, 3)"},
       {moved, "OnRequestIssue(4, 302)", "OnGetReleaseNoteDone(0, , 100, 3)"},
       {"OnRequestIssue(5, 200)", "OnGetReleaseNoteDone(0, , 100, 3)"}},
  };
  for (const Case& c : cases) {
    const auto answer = [&](ScriptedReply reply, const std::vector<std::string>& notes) {
      web.On(c.path, reply);
      ASSERT_TRUE(c.ask(services, id)) << c.path;
      EXPECT_EQ(Hear(notes.size()), notes) << c.path;
    };
    answer({.body = c.reply}, {c.good});
    answer({.status = 500}, c.refused);
    answer({.status = 302}, c.moved);
    answer({.body = "\xff"}, c.unreadable);
  }
  for (const char* path : {"/raw", "/get", "/post"}) {
    EXPECT_EQ(web.Requests(path)[0].Header("QM-CID"), "") << path;
  }
  const ReceivedRequest upgrade = web.Requests("/product/version")[0];
  EXPECT_EQ(upgrade.Field("productName"), "mail");
  EXPECT_NE(upgrade.Header("cpu-arch"), "");
  EXPECT_EQ(upgrade.Header("isApplyAllPlatform"), "");
  Welm::GetAppContext()->Write("OutlookPluginArchitecture", "of the plug-in");
  ASSERT_TRUE(services.CheckUpgrade(2, id));
  Hear();
  EXPECT_EQ(web.Requests("/product/version").back().Header("cpu-arch"), "of the plug-in");
}

TEST_F(Services, AKeepAliveTellsOnlyThatItFailed) {
  NV_webservice::httprequest::CHttpRequest request(18, web.Url(), 1);
  for (const auto& [status, failed, notes] :
       {std::tuple(200, false, 0u), {500, false, 1u}, {0, true, 1u}}) {
    request.SetReply({.status = status});
    EXPECT_TRUE(core.completions.Call(request, failed));
    EXPECT_EQ(host.TakeNotes().size(), notes) << status;  // a failed transfer is noticed as such
  }
}

TEST_F(Services, WhatLacksItsTextsIsNotSent) {
  EXPECT_FALSE(services.SendEmailInvitation("m", "u", "", id));
  EXPECT_FALSE(services.GetMeetingInviteUrl("", "i", "e", id));
  EXPECT_FALSE(services.RawUrlRequest("", id));
  EXPECT_FALSE(services.DownloadByUrl("", target, id, {}));
  HubCore stopped;
  ClientServices none(stopped);
  EXPECT_FALSE(none.GetQCList(id, 0));
  Welm::CSensitiveStringT parameter;
  EXPECT_FALSE(services.GetQakQueryParam(parameter, 1));
  EXPECT_EQ(parameter.Reveal(), "qak=");
  core.session.SetMemo(kWebSessionMemo, "key");
  EXPECT_TRUE(services.GetQakQueryParam(parameter, 1));
  EXPECT_EQ(parameter.Reveal(), "qak=key");
  UserRecord_s user;
  user.accessToken = "meeting";
  core.context.SetUserRecord(user);
  EXPECT_TRUE(services.GetQakQueryParam(parameter, 1));
  EXPECT_EQ(parameter.Reveal(), "qak=meeting");
  EXPECT_TRUE(services.GetQakQueryParam(parameter, 0));
  EXPECT_EQ(parameter.Reveal(), "qak=key");
}

TEST_F(Services, DetailsOfADownloadComeLastWhenItIsGood) {
  web.InTurn("/f", {{.headers = {"Quro-File-SHA256: s"}, .body = "abc"}, {.status = 404}});
  DownloadOptions_s options;
  options.reportDetails = 1;
  options.qak = "q";
  options.qmk = "m k";
  options.preSignature = "p";
  ASSERT_TRUE(services.DownloadingFile(web.Url("/f"), target, id, options));
  EXPECT_THAT(Hear(2),
              ElementsAre("OnDownloadFileDone(file, 0)", "OnDownloadFileResult(0, ba78, s)"));
  ASSERT_TRUE(services.DownloadingFile("f", target, id, options));
  EXPECT_THAT(Hear(2), ElementsAre("OnDownloadFileResult(100000404, , )",
                                   "OnDownloadFileDone(file, 100000404)"));
  const ReceivedRequest sent = web.Requests("/f")[0];
  EXPECT_EQ(sent.Header("qak"), "q");
  EXPECT_EQ(sent.Header("x-qm-presig"), "p");
  EXPECT_THAT(sent.Header("Cookie"), HasSubstr("qmk=m%20k"));
}

TEST_F(Services, KeysNeverLeaveInTheClear) {
  const std::string clear = "http://127.0.0.1:" + std::to_string(web.Port());
  core.context.SetWebServer(clear);
  DownloadOptions_s options;
  options.qak = options.qmk = "k";
  options.preSignature = "p";
  ASSERT_TRUE(services.DownloadByUrl(clear + "/f", target, id, options));
  EXPECT_THAT(Hear(), testing::SizeIs(1));
  const ReceivedRequest sent = web.Requests("/f").back();
  EXPECT_EQ(sent.Header("qak") + sent.Header("x-qm-presig") + sent.Header("Cookie"), "");
}

TEST_F(Services, ARelativeAddressStaysAtHome) {
  ASSERT_TRUE(services.DownloadByUrl("@evil.test/x", target, id, {}));
  EXPECT_THAT(Hear(), ElementsAre("OnDownloadByUrlDone(100000404, false)"));
  EXPECT_EQ(web.Requests()[0].target, "/@evil.test/x");
}

TEST_F(Services, AWatchedDownloadTellsItsHeadersOrItsProgress) {
  struct Progress : IQPAdvDownloadingProgress {
    int32_t OnProgress(const Welm::CStringT&, double, double) override { return ++calls; }
    int32_t calls = 0;
  } progress;
  web.On("/f", {.body = std::string(3'000'000, 'x')});
  DownloadOptions_s options;
  options.collectHeaders = 1;
  ASSERT_TRUE(services.DownloadByUrl(web.Url("/f"), target, id, options));
  EXPECT_THAT(Hear(), ElementsAre("OnDownloadByUrlDone(0, true)"));
  ASSERT_TRUE(services.AdvDownloadingFile(web.Url("/f"), target, &progress, id));
  EXPECT_THAT(Hear(), ElementsAre("OnDownloadFileDone(file, 0)"));
  EXPECT_GT(progress.calls, 0);
  EXPECT_EQ(web.Requests().back().Header("QM-CID"), "");
  EXPECT_NE(web.Requests().back().Header("QM-LOCALE"), "");
}

TEST_F(Services, NoReplyHurtsItsReader) {
  GiveRandomReplies({15, 17, 18, 19, 20, 24, 28, 30, 35, 36, 96, 250, 251});
}
