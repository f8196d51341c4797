// The people around the user: whom he searches, who is there, and in whose name he schedules.
#include <future>

#include "tests/account/calls.h"

namespace {

constexpr char kJid[] = "ann@chat.example/pc";

}  // namespace

TEST_F(Calls, SearchForContacts) {
  web.On("/im/contact/query", Reply([](Response& reply) {
           auto& contact = *reply.mutable_contacts()->add_contacts();
           contact.set_displayname("Bo");
           contact.add_phones()->set_phonenumber("55");
         }));
  const struct {
    ContactSearchParams_s params;
    const char* sent;
  } kCases[] = {
      {{.email = "b@b.example", .key = "bo"},
       "/im/contact/query clientTrackingParams=null email=b@b.example"},
      {{.key = "bob", .jmt = 1, .clientEventId = "e"},
       R"(/im/contact/query clientTrackingParams={"clientEventId":"e"} jmt=true key=bob)"},
      {{.phoneNumber = "555", .contactType = "1", .externalFlag = 1},
       "/im/contact/query clientTrackingParams=null contactType=1 externalFlag=true "
       "phoneNumber=555"},
  };
  for (const auto& c : kCases) {
    if (c.params.email.empty()) {
      ASSERT_TRUE(api.MSGSearchContactsEx(c.params, id)) << c.sent;
    } else {
      EXPECT_FALSE(api.MSGSearchContactsEx(c.params, id)) << "the key is too short";
      ASSERT_TRUE(api.MSGSearchContacts(c.params.email, "", "", id));
    }
    EXPECT_EQ(Heard(), "OnMSGSearchContacts(0, Bo:-1+55)");
    EXPECT_EQ(Written(web.Requests().back()), c.sent);
  }
}

TEST_F(Calls, TakeSearchesOfTheLengthsThatTheServerAllows) {
  const auto isTaken = [&](size_t length) {
    return api.MSGSearchContacts("", std::string(length, 'x'), "", id);
  };
  EXPECT_FALSE(api.MSGSearchContacts("", "", "", id));
  EXPECT_FALSE(isTaken(2));
  EXPECT_TRUE(isTaken(3));
  EXPECT_TRUE(isTaken(63));
  EXPECT_FALSE(isTaken(64));

  Response welcome = Welcome("k1");
  auto& options = *welcome.mutable_profile()->mutable_messengeroptions();
  options.set_int32value11(1);
  options.set_int32value12(100);
  web.On("/login", {.body = welcome.SerializeAsString()});
  ASSERT_TRUE(Login());
  Heard();
  EXPECT_TRUE(isTaken(1));
  EXPECT_TRUE(isTaken(100));
  EXPECT_FALSE(isTaken(101));
  ASSERT_TRUE(api.Logout("", id, nullptr));
  EXPECT_FALSE(isTaken(1));
}

TEST_F(Calls, TellWhoIsThere) {
  const PresenceSubscribeParams_s people{.jids = {"bo@a", "bo@b", "nobody", "cy@a"},
                                         .expireBaseSeconds = 1,
                                         .jidExpireTimes = {{"bo@b", "7"}}};
  EXPECT_TRUE(api.SubscribePresenceToQpns({}, web.Url(), "pc", "no address"));
  EXPECT_FALSE(api.SubscribePresenceToQpns(people, web.Url(), "pc", "no address"));
  EXPECT_THAT(web.Requests(), IsEmpty());

  web.InTurn("/presence/sub", {{.body = R"({"presence":[
      {"uid":"bo","device":1,"pres":{"show":"away","priority":-3}}, 5, {"mobile":2},
      {"userpres":{"show":"dnd"},"huddle":{"status":"in","data":{"spotId":"s"}}}]})"},
                               {.body = R"({"presence":{}})"},
                               {.status = 500}});
  for (const char* expected : {"OnSubscribePresenceToQpns(0, bo//away/1//15/ //available//2/15/ "
                               "/QuroChat_pc_999999/dnd///15/spotId=s status=in)",
                               "", "OnRequestIssue(4, 500)"}) {
    ASSERT_TRUE(api.SubscribePresenceToQpns(people, web.Url(), "pc", kJid));
    EXPECT_EQ(Heard(), expected);
  }
  EXPECT_EQ(Written(web.Requests()[0]),
            R"(/presence/sub {"bo":{"expire_time":7},"cy":{"expire_time":301000}} <user: ann>)");
  EXPECT_NE(web.Requests()[0].Header("x-qm-trackingid"), "");
}

TEST_F(Calls, KeepTheUserUndisturbed) {
  const struct {
    PresPolicy_s policy;
    const char* sent;
  } kCases[] = {
      {{.type = 1, .from = "a", .to = "b", .duration = "c"},
       R"({"action":"set","prespolicy":{"snooze":{"duration":"c","snooze_from":"a",)"
       R"("snooze_to":"b"}},"res":"pc","scope":"snooze","uid":"ann"})"},
      {{.type = 2, .isDelete = 1},
       R"({"action":"del","prespolicy":{"dnd":null},"res":"pc","scope":"dnd","uid":"ann"})"},
      {{.type = 7, .isDelete = 1}, R"({"action":"set","res":"pc","uid":"ann"})"},
  };
  web.On("/presence/policy", ScriptedReply{.body = "unread"});
  for (const auto& c : kCases) {
    ASSERT_TRUE(api.SendPresPolicyToQpns(c.policy, web.Url(), "pc", kJid, id));
    EXPECT_EQ(Heard(), "OnSendPresPolicyToQpns(0)");
    EXPECT_EQ(web.Requests().back().body, c.sent);
  }
  web.InTurn("/presence/policy",
             {{.status = 500},
              {.body = R"({"prespolicy":[{"dnd":{"from":"1","to":"2"}}, {"ooo":{"from":"9"}},
                          {"snooze":{"snooze_to":"3","duration":"4"}}]})"}});
  ASSERT_TRUE(api.SendPresPolicyToQpns({.type = 3}, web.Url(), "pc", kJid, id));
  EXPECT_EQ(Heard(), "OnSendPresPolicyToQpns(100000500); OnRequestIssue(4, 500)");
  ASSERT_TRUE(api.GetPresPolicyFromQpns(web.Url(), "pc", kJid, id));
  EXPECT_EQ(Heard(), "OnGetPresPolicyFromQpns(0, 1, 3, 4)");

  web.InTurn("/unregister", {{.body = "unread"}, {.status = 404}});
  for (const char* expected :
       {"OnUnregisterQpnsMobile(0)", "OnUnregisterQpnsMobile(100000404); OnRequestIssue(4, 404)"}) {
    ASSERT_TRUE(api.UnregisterQpnsMobile(web.Url(), "pc 1%2B", "ann", id));
    EXPECT_EQ(Heard(), expected);
  }
  EXPECT_EQ(Written(web.Requests().back()), "/unregister?res=pc%201%2B <user: ann>");
}

TEST_F(Calls, ReadOptionsOfTheProfile) {
  const auto reply = [](const char* name, const char* lengthRule) {
    return Reply([=](Response& r) {
      auto& boss = *r.add_althosts();
      boss.set_id("b");
      boss.set_firstname("Zoe");
      if (name) boss.mutable_bossprofile()->set_firstname(name);
      auto& rule = *boss.mutable_bossprofile()->add_keyvaloptions105();
      rule.set_key("LENGTHRULE");
      rule.set_val(lengthRule);
      r.add_althosts()->set_firstname("Bo");
      r.mutable_bookmarklist()->set_hash("h2");
    });
  };
  const auto bossOf = [&] {
    return std::static_pointer_cast<CNVUserProfile>(heard.options.altHosts.at(1).bossProfile);
  };
  web.InTurn("/profile/get", {reply("Zoe", "10"), reply(nullptr, "11")});
  api.SetStoredText("h1");
  core.localAddress = "10.0.0.1";
  ASSERT_TRUE(api.GetProfileOptionKeysWithLocalAddress(id, {"UserBookmarks"}));
  EXPECT_EQ(Heard(), "OnGetUserProfileAsOptionKeys(0, -, , UserBookmarks)");
  EXPECT_EQ(Written(web.Requests().back()),
            "/profile/get?cv=6.1%20%282%29&localIP=10.0.0.1 "
            "9a010d55736572426f6f6b6d61726b73ba01040a026831");
  EXPECT_EQ(heard.options.bookmarkHash, "h2");
  EXPECT_EQ(heard.options.altHosts[0].firstName, "Bo");
  const auto boss = bossOf();
  EXPECT_EQ(boss->ruleBits, 2);

  ASSERT_TRUE(api.GetScheduleForUsers({"u"}, id));
  EXPECT_EQ(Heard(), "OnGetUserProfileAsOptionKeys(0, -, u, ScheduleFor)");
  EXPECT_EQ(bossOf(), boss) << "a later reply adds to what is known";
  EXPECT_EQ(boss->GetFirstName(), "Zoe");
  EXPECT_EQ(boss->ruleBits, 0);

  const auto keys = Reply([](Response& r) {
    for (const char* key : {"p1", "p2"}) {
      auto& option = *r.mutable_profile()->add_keyvaloptions67();
      option.set_key("pak");
      option.set_val(key);
    }
  });
  web.InTurn("/profile/get", {keys, Result(5), {.status = 404}, {.body = "\xff"}});
  for (const char* expected :
       {"OnAccessKeyResult(0); OnGetUserProfileAsOptionKeys(0, , , join_meeting_policy)",
        "OnGetUserProfileAsOptionKeys(5, -, , join_meeting_policy); OnRequestIssue(4, 5)",
        "OnGetUserProfileAsOptionKeys(100000404, -, , join_meeting_policy); "
        "OnRequestIssue(4, 404)",
        "OnGetUserProfileAsOptionKeys(100, -, , join_meeting_policy); OnRequestIssue(5, 200)"}) {
    ASSERT_TRUE(api.GetJoinMeetingPolicy(id));
    EXPECT_EQ(Heard(), expected);
  }
  web.On("/profile/get", Result(0));
  ASSERT_TRUE(api.GetProfileOptionKey(id, ""));
  EXPECT_EQ(Heard(), "OnGetUserProfile(0, -)");
}

TEST_F(Calls, GoOnInTheBrowser) {
  Text nonce, url;
  ASSERT_TRUE(api.BuildWebLaunchUrl("chat", "https://a.example/x/%s/%s", nonce, url));
  EXPECT_EQ(nonce.size(), 44u);
  EXPECT_EQ(nonce.find_first_of("+/="), nonce.npos);
  EXPECT_EQ(url, "https://a.example/x/chat/" + nonce);
  ASSERT_TRUE(api.BuildWebLaunchUrl("chat", "https://a.example/?to=%s/%s&or=%s/%s", nonce, url));
  EXPECT_EQ(url, "https://a.example/?to=chat/" + nonce + "&or=chat/" + nonce);
  for (const char* bad : {"a.example/%s/%s", "https://a.example/%s/%s/"}) {
    EXPECT_FALSE(api.BuildWebLaunchUrl("chat", bad, nonce, url)) << bad;
  }

  web.InTurn("/launch/once", {{.body = R"( {"a":"b, c","n":1} )"}, {.body = "{}"}, {.body = "[]"}});
  ASSERT_TRUE(api.LaunchChatOnWeb("https://foreign.example", "n1"));
  EXPECT_EQ(Heard(), "OnLaunchChatResult(0, a=b, c n=1)");
  ASSERT_TRUE(api.LaunchShareOnWeb("127.0.0.1:" + std::to_string(web.Port()), "n2"));
  EXPECT_EQ(Heard(), "OnLaunchShareResult(0, )");
  ASSERT_TRUE(api.LaunchShareOnWeb("", "n3"));
  EXPECT_EQ(Heard(), "OnLaunchShareResult(100000200, )");
  EXPECT_EQ(Written(web.Requests()[0]), "/launch/once nonce=n1 <cmd: chat>");
  EXPECT_FALSE(api.LaunchChatOnWeb("", ""));

  // The host may take its sinks back as it hears of the failure.
  struct Leaver : INVWebServiceSink {
    explicit Leaver(HubCore& core) : core(core) { core.sinks.Add(this); }
    void OnRequestIssue(const Welm::CStringT&, int32_t, uint32_t) override {
      core.launchSink = nullptr;
      core.sinks.Remove(this);
    }
    HubCore& core;
  } leaver(core);
  web.On("/launch/once", {.status = 302});
  ASSERT_TRUE(api.LaunchChatOnWeb("", "n4"));
  EXPECT_EQ(Heard(), "OnRequestIssue(2, 100000302)");
  ASSERT_TRUE(api.LaunchChatOnWeb("", "n5"));
  EXPECT_EQ(Heard(), "");
}

TEST_F(Calls, TakeTheHostsCookies) {
  api.SetCookies("a=1; b = 2 ;c;a=3");
  EXPECT_EQ(api.GetCookieString(), "a=1;b=2;");
}

TEST_F(Calls, BringNoKeysToTheNextUser) {
  std::promise<void> opened;
  const auto gate = opened.get_future().share();
  for (const char* path : {"/user/setpwd", "/profile/get"}) {
    web.On(path, [gate](const ReceivedRequest&) {
      gate.wait();
      return ScriptedReply{.body = Welcome("k1").SerializeAsString()};
    });
  }
  ASSERT_TRUE(api.SetPassword(0, "e", "p", "c", "", "", id));
  ASSERT_TRUE(api.GetJoinMeetingPolicy(id));
  ASSERT_TRUE(TickUntil([&] { return web.Requests().size() == 2; }));
  ASSERT_TRUE(api.Logout("", id, nullptr));
  opened.set_value();
  const std::string told = Heard();
  for (const char* const call : {"OnSetPassword(0)", "OnGetUserProfileAsOptionKeys(0, "}) {
    EXPECT_NE(told.find(call), told.npos) << told;
  }
  for (const char* const call : {"OnLoginResult", "OnAccessKeyResult", "k1"}) {
    EXPECT_EQ(told.find(call), told.npos) << told;
  }
  EXPECT_TRUE(core.session.GetMemo(kWebSessionMemo).m_value.IsEmpty());
}

/// The host signs out as soon as it hears of the user's platform.
TEST_F(Calls, BringNoKeysWhenTheHostSignsOutBetweenThem) {
  struct Leaver : INVWebServiceSink {
    void OnUserInfoRecordChanged(const Calls::Text&, int32_t, const FrenloAuthInfo&) override {
      leave();
    }
    std::function<void()> leave;
  } leaver;
  leaver.leave = [&] { api.Logout("", id, nullptr); };
  core.sinks.Add(&leaver);
  Response reply = Welcome("k1");
  reply.mutable_frenloauthinfo();
  web.On("/profile/get", {.body = reply.SerializeAsString()});
  ASSERT_TRUE(api.GetJoinMeetingPolicy(id));
  const std::string told = Heard();
  EXPECT_NE(told.find("OnGetUserProfileAsOptionKeys"), told.npos) << told;
  EXPECT_EQ(told.find("OnAccessKeyResult"), told.npos) << told;
  core.sinks.Remove(&leaver);
}

TEST_F(Calls, MoveTheNextUserToNoOtherServers) {
  com::norvane::webapp::proto::Response moved = Welcome("k1");
  moved.mutable_serverdomain()->set_webdomain("old.example");
  web.On("/xmpp/token", {.body = moved.SerializeAsString(), .delay_ms = 50});
  ASSERT_TRUE(api.MM_RefreshXmppToken("t", id));
  ASSERT_TRUE(api.Logout("", id, nullptr));
  const std::string told = Heard();
  EXPECT_NE(told.find("OnMMRefreshXmppToken"), told.npos) << told;
  EXPECT_TRUE(core.context.GetDomainRecord(0).webDomain.empty());
}
