// Each call of the account: what the server gets, and what the host hears of the reply, of a bad
// status and of what is no reply.
#include "tests/account/calls.h"

namespace {

enum When { kNever, kBefore, kAfter };

struct Call {
  std::function<int(Welm::CStringT& id)> send;
  std::string sent;
  ScriptedReply reply;
  std::string heard;

  // What comes of failures: the sink's operation with the code in place of "#", and when the host
  // is told of the request itself.
  std::string failed;
  When badStatus = kAfter;
  When unreadable = kAfter;
  int32_t unreadableCode = 100;
  std::string unreadableDetail = "200";
};

struct CallTable : Calls {
  static std::string Compose(const Call& call, const std::string& code, When when,
                             const std::string& issue) {
    std::string told = call.failed;
    told.replace(told.find('#'), 1, code);
    const std::string notice = "OnRequestIssue(" + issue + ")";
    return when == kNever ? told : when == kBefore ? notice + "; " + told : told + "; " + notice;
  }

  void Expect(const std::vector<Call>& calls) {
    for (const Call& call : calls) {
      SCOPED_TRACE(call.sent);
      const std::string path = call.sent.substr(0, call.sent.find_first_of("? "));
      web.On(path, call.reply);
      ASSERT_TRUE(call.send(id));
      EXPECT_EQ(Heard(), call.heard);
      EXPECT_EQ(Written(web.Requests(path).back()), call.sent);

      web.On(path, {.status = 404});
      ASSERT_TRUE(call.send(id));
      EXPECT_EQ(Heard(), Compose(call, "100000404", call.badStatus, "4, 404"));

      web.On(path, {.body = "\xff"});
      ASSERT_TRUE(call.send(id));
      EXPECT_EQ(Heard(), Compose(call, std::to_string(call.unreadableCode), call.unreadable,
                                 "5, " + call.unreadableDetail));
    }
  }
};

void BeAnn(Response& reply) {
  reply.mutable_profile()->set_name("Ann");
}

}  // namespace

TEST_F(CallTable, OfTheProfile) {
  const Text picture = m_folder / "me.png";
  std::ofstream(picture) << "png";
  const auto refused = [](int32_t code) {
    return Reply([code](Response& reply) {
      BeAnn(reply);
      reply.set_result(code);
      reply.set_errormessage("why");
      reply.set_int32value8(1);
    });
  };
  Expect({
      {[&](Text& id) { return api.GetAccountInfo(id); }, "/acc/r", refused(300),
       "OnRequestIssue(4, 300); OnGetAccountInfo(300, Ann)", "OnGetAccountInfo(#, -)"},
      {[&](Text& id) { return api.GetUserProfile(id); }, "/profile/get?cv=6.1%20%282%29",
       refused(300), "OnGetUserProfile(300, Ann); OnRequestIssue(4, 300); OnReplyFlag(0)",
       "OnGetUserProfile(#, -)"},
      {[&](Text& id) { return api.UserUpdateProfile("Ann", "", "A", "web", id); },
       "/profile/update displayName=A firstName=Ann <QM-SRC: web>", Reply(BeAnn),
       "OnUserUpdateProfile(0, Ann)", "OnUserUpdateProfile(#, -)"},
      {[&](Text& id) { return api.UpdateMmzRegion("eu", id); }, "/profile/update mmzRegion=eu",
       Reply(BeAnn), "OnUserUpdateProfile(0, Ann)", "OnUserUpdateProfile(#, -)"},
      {[&](Text& id) { return api.ModifyCountryCode("US", id); },
       "/profile/editcic callInCountry=US", refused(3001), "OnModifyProfileField(3001, 1, why)",
       "OnModifyProfileField(#, 1, )", kNever, kBefore},
      {[&](Text& id) { return api.ModifyVanityURL("ann", id); }, "/profile/editpvu vanityName=ann",
       Reply([](Response& reply) { reply.mutable_profile()->set_vanityurl("ann.quro"); }),
       "OnModifyProfileField(0, 2, ann.quro)", "OnModifyProfileField(#, 2, )", kNever, kBefore},
      {[&](Text& id) { return api.ModifyPassword("old", "new", id); },
       "/profile/editpwd newPassword=new oldPassword=old",
       Reply([](Response& reply) { reply.set_qurotoken("t"); }), "OnModifyProfileField(0, 3, t)",
       "OnModifyProfileField(#, 3, )", kNever, kBefore},
      {[&](Text& id) { return api.ModifyPMI(0, UINT64_MAX - 1, id); },
       "/conf/change_pmi new_pmi=-2 old_pmi=0",
       Reply([](Response& reply) { reply.mutable_meeting(); }), "OnModifyPMI(0, true)",
       "OnModifyPMI(#, false)", kNever, kBefore},
      {[&](Text& id) { return api.ModifyPMI(1, 2, id); }, "/conf/change_pmi new_pmi=2 old_pmi=1",
       Result(0), "OnRequestIssue(5, 0); OnModifyPMI(0, false)", "OnModifyPMI(#, false)", kNever,
       kBefore},
  });

  web.InTurn("/profile/picture/upload", {refused(0), {.status = 413}});
  for (const char* expected : {"OnUserUploadPicture(path, 0, Ann); OnReplyFlag(0)",
                               "OnUserUploadPicture(-, 100000413, -); OnRequestIssue(4, 413)"}) {
    ASSERT_TRUE(api.UserUploadPicture(picture, id));
    EXPECT_EQ(Heard(), expected);
  }
  const ReceivedRequest upload = web.Requests("/profile/picture/upload").front();
  ASSERT_EQ(upload.Fields().size(), 1u);
  EXPECT_EQ(upload.Fields()[0].name + upload.Fields()[0].file_name, "fileme.png");
  EXPECT_EQ(upload.Field("file"), "png");

  EXPECT_FALSE(api.UserUploadPicture("", id));
  EXPECT_FALSE(api.UserUpdateProfile("", "", "A", "", id));
  EXPECT_FALSE(api.ModifyPMI(123, 0, id));
  EXPECT_FALSE(api.ModifyPMI(123, UINT64_MAX, id));
  EXPECT_FALSE(api.ModifyPassword("old", "", id));
}

TEST_F(CallTable, OfPhonesAndChat) {
  const auto withToken = [](Response& reply) {
    reply.set_xmpptoken("t");
    reply.set_jid("j");
  };
  Expect({
      {[&](Text& id) { return api.PhoneRegister("55", "+1", "d", "", id); },
       "/phone/bind_v3 countryCode=+1 deviceId=d phoneNumber=55", Reply([&](Response& reply) {
         withToken(reply);
         reply.mutable_phone()->set_phonenumber("55");
         reply.mutable_phone()->set_int32value3(3);
       }),
       "OnPhoneRegister(0, 3, 55tj)", "OnPhoneRegister(#, 0, )"},
      {[&](Text& id) { return api.PhoneRegister("55", "", "d", "7k", id); },
       "/phone/bind_v3 captchaCode=7k deviceId=d phoneNumber=55", Reply(withToken),
       "OnPhoneRegister(0, 0, )", "OnPhoneRegister(#, 0, )"},
      {[&](Text& id) { return api.PhoneVerifyCode("55", "d", "9", id); },
       "/phone/verify_v3 authCode=9 deviceId=d phoneNumber=55", Reply(withToken),
       "OnPhoneVerifyCode(0, tj)", "OnPhoneVerifyCode(#, )"},
      {[&](Text& id) { return api.PhoneUnregister("55", "d", id); },
       "/phone/unbind_v3 deviceId=d phoneNumber=55", Result(7),
       "OnRequestIssue(4, 7); OnPhoneUnregister(7)", "OnPhoneUnregister(#)"},
      {[&](Text& id) {
         return api.PhoneQueryContact({"1", "", "2"}, "5 5", "d", id);
       },
       "/phone/query_v3?cv=6.1%20%282%29&phoneNumber=5%205&deviceId=d 3a060a01310a0132",
       Reply([](Response& reply) {
         reply.mutable_phonecontacts()->add_photocontacts()->set_firstname("Bo");
       }),
       "OnPhoneQueryContact(0, 1, Bo)", "OnPhoneQueryContact(#, 0, )"},

      {[&](Text& id) { return api.RefreshQpnsToken("old", id); },
       "/xmpp/token token=old withurl=true", Reply(withToken), "OnRefreshQpnsToken(0, t)",
       "OnRefreshQpnsToken(#, )"},
      {[&](Text& id) { return api.MM_RevokeXmppToken("old", id); }, "/xmpp/revokeToken token=old",
       Result(1001), "OnRequestIssue(4, 1001); OnMMRevokeXmppToken(1001)",
       "OnMMRevokeXmppToken(#)"},
      {[&](Text& id) { return api.MM_RefreshXmppToken("old", id); },
       "/xmpp/token token=old withurl=true", Reply([&](Response& reply) {
         withToken(reply);
         reply.set_qpnsnotifyurl("url");
         reply.mutable_profile()->set_option(31);
         reply.mutable_profile()->set_option2(47);
       }),
       "OnXmppTokenProfileValues(31, 47); OnQpnsNotifyUrl(url, 0); OnMMRefreshXmppToken(0, t)",
       "OnMMRefreshXmppToken(#, )"},
      {[&](Text& id) { return api.AddBuddyByEmail("bo@b.example", id); },
       "/xmpp/inviteBuddy to=bo@b.example", Reply([](Response& reply) { reply.set_buddyjid("b"); }),
       "OnAddBuddyByEmail(0, b)", "OnAddBuddyByEmail(#, )", kNever, kBefore},
      {[&](Text& id) { return api.GetUserPACInfo(id); }, "/oi/pac", Result(0),
       "OnGetUserPACInfo(0, CAA=)", "OnGetUserPACInfo(#, )", kNever, kNever},
      {[&](Text& id) { return api.MSGSignCert("\x01", id); }, "/e2e/handleCSR csr=AQ==",
       Reply([](Response& reply) { reply.set_encryptedsignature("cert"); }),
       "OnMSGSignCert(0, cert)", "OnMSGSignCert(#, )", kNever},
      {[&](Text& id) { return api.GetAdditionalContactGroup(id); },
       "/im/contact/contactGroup <groupOption: 3>", Reply([](Response& reply) {
         auto& group = *reply.add_contactgroups();
         group.set_name("all");
         group.set_firstnumber(-5);
       }),
       "OnGetAdditionalContactGroup(0, all:-5)", "OnGetAdditionalContactGroup(#, )"},
  });
  EXPECT_FALSE(api.PhoneRegister("55", "", "", "", id));
  EXPECT_FALSE(api.PhoneVerifyCode("55", "d", "", id));
  EXPECT_FALSE(api.PhoneQueryContact({}, "55", "d", id));
  EXPECT_FALSE(api.RefreshQpnsToken("", id));
  EXPECT_FALSE(api.MSGSignCert("", id));
}

TEST_F(CallTable, OfPasswordsPlacesAndCodes) {
  const auto withData = [](Response& reply) {
    for (const char* value : {"1", "2"}) {
      auto& option = *reply.add_keyvaloptions54();
      option.set_key("k");
      option.set_val(value);
    }
  };
  const auto flagged = [](Response& reply) { reply.set_int32value8(1); };
  Expect({
      {[&](Text& id) { return api.SendActivationEmail("Ann", "", "a@b.example", id); },
       "/user/send_activation email=a@b.example firstName=Ann", Reply(flagged),
       "OnSendActivationEmail(0); OnReplyFlag(0)", "OnSendActivationEmail(#)"},
      {[&](Text& id) { return api.ForgotPassword("a@b.example", id); },
       "/user/forgotpwd email=a@b.example", Result(201), "OnForgotPassword(201)",
       "OnForgotPassword(#)"},
      {[&](Text& id) { return api.SetPassword(0, "e", "p", "c", "", "", id); },
       "/user/setpwd code=c email=e password=p type=set", Result(5),
       "OnSetPassword(5); OnRequestIssue(4, 5)", "OnSetPassword(#)"},
      {[&](Text& id) { return api.SetPassword(2, "e", "p", "c", "", "", id); },
       "/user/setpwd code=c email=e password=p type=reset",
       {.body = Welcome("k1").SerializeAsString()},
       "OnSetPassword(0); OnAccessKeyResult(0); OnWebSessionIDChanged(k1); OnLoginResult(0)",
       "OnSetPassword(#)"},

      {[&](Text& id) { return api.QueryIPLocation(id); }, "/getipinfo",
       Reply([](Response& reply) { reply.mutable_ipinfo()->set_country("FR"); }),
       "OnQueryIPLocation(0, FR)", "OnQueryIPLocation(#, )", kNever},
      {[&](Text& id) { return api.GetUserCMRStorageInfo(id); }, "/cmr/storage",
       Reply([](Response& reply) { reply.mutable_cmrstroage()->set_primaryamount(8); }),
       "OnGetUserCMRStorageInfo(0, 8, 0, 0, 0)", "OnGetUserCMRStorageInfo(#, 0, 0, 0, 1)", kNever,
       kAfter, 100, "100000200"},

      {[&](Text& id) { return api.GetQrData("x", "y", id); }, "/nws/qh/1.0/qr/data ein=y t=x",
       Reply(withData), "OnGetQrData(0, k=2)", "OnGetQrData(#, )", kNever, kNever, 100000200},
      {[&](Text& id) { return api.PostQrAction("x", "y", id); }, "/nws/qh/1.0/qr ein=y t=x",
       Result(3), "OnPostQrAction(3)", "OnPostQrAction(#)", kNever, kNever, 100000200},
  });
  EXPECT_EQ(core.session.GetMemo(kWebSessionMemo).m_value.View(), "k1");
  EXPECT_FALSE(api.GetQrData("x", "", id));
}

TEST_F(Calls, ReadTheirJson) {
  const struct {
    ScriptedReply reply;
    const char *encrypted, *decrypted;
  } kCases[] = {
      {{.body = R"({"code":0,"data":"d"})"}, "OnEncyrptQrInfo(0, d)", "OnDecryptQrInfo(0, d)"},
      {{.body = R"({"code":"0","data":"d"})"}, "OnEncyrptQrInfo(-1, d)", "OnDecryptQrInfo(-1, d)"},
      {{.body = "no"}, "OnEncyrptQrInfo(-1, )", "OnDecryptQrInfo(-1, )"},
      {{.status = 500}, "OnEncyrptQrInfo(5000, )", "OnDecryptQrInfo(5000, )"},
  };
  for (const auto& c : kCases) {
    web.On("", c.reply);
    ASSERT_TRUE(api.EncyrptQrInfo("1", "o", id));
    EXPECT_EQ(Heard(), c.encrypted);
    ASSERT_TRUE(api.DecryptQrInfo("1", "e", id));
    EXPECT_EQ(Heard(), c.decrypted);
  }
  EXPECT_EQ(Written(web.Requests()[0]), "/nws/qh/1.0/qr/ein/get oriInfo=o type=1");
  EXPECT_EQ(Written(web.Requests()[1]), "/nws/qh/1.0/qr/oin/get encInfo=e type=1");
}

TEST_F(Calls, HaveRulesOfTheirOwn) {
  const auto twoCountries = Reply([](Response& reply) {
    reply.mutable_countrycodes()->add_countrycodes()->set_code("+1");
    auto& second = *reply.mutable_countrycodes()->add_countrycodes();
    second.set_id("FR");
    second.set_number("9");
  });
  web.InTurn("/callout/countrycodes", {{.status = 500, .body = twoCountries.body},
                                       {.status = 500, .body = "<html>"},
                                       {.status = 302, .headers = {"Location: /elsewhere"}}});
  web.On("/elsewhere", {.status = 302});
  for (const char* expected :
       {"OnGetCountryCode(0, +1 FR)", "OnRequestIssue(5, 500); OnGetCountryCode(100, )"}) {
    ASSERT_TRUE(api.GetCountryCode(id));
    EXPECT_EQ(Heard(), expected);
  }

  web.InTurn("/user/navigation_customize",
             {Reply([](Response& reply) { reply.set_errormessage("fine"); }),
              {.status = 500},
              {.body = "\xff"}});
  EXPECT_FALSE(api.SubmitNavIconList("", 0));
  for (const char* expected :
       {"OnSubmitNavIconList(0, fine)", "OnSubmitNavIconList(100000500, http status error)",
        "OnSubmitNavIconList(100000200, response error)"}) {
    ASSERT_TRUE(api.SubmitNavIconList("", 1));
    EXPECT_EQ(Heard(), expected);
  }
  EXPECT_EQ(web.Requests("/user/navigation_customize")[0].Field("cm_nav"), "null");

  core.localAddress.clear();
  web.On("/tns/report/submit", ScriptedReply{.status = 500});
  EXPECT_FALSE(api.SubmitTNSReport("a@b.example", ""));
  ASSERT_TRUE(api.SubmitTNSReport("a@b.example", "Ann"));
  EXPECT_EQ(Heard(), "");
  const std::string report = web.Requests("/tns/report/submit")[0].body;
  EXPECT_NE(report.find(R"("eventType":"1132")"), report.npos) << report;
  EXPECT_NE(report.find(R"("reporterName":"Ann")"), report.npos) << report;
}
