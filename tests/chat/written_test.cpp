// Every request of the chat as it leaves.
#include "tests/chat/chats.h"
#include "tests/support/written_request.h"

namespace {

struct Case {
  std::unique_ptr<BaseRequest> typed;
  std::string written;  // path and body; empty: nothing is sent
};

template <class Request>
Case When(void (*fill)(Request&), const std::string& written) {
  auto typed = std::make_unique<Request>();
  fill(*typed);
  return {std::move(typed), written};
}

struct WrittenChats : Chats {
  /// The path, the query unless it is the usual one, and the body without its line feed.
  std::string Short(BaseRequest& typed) {
    const RequestPtr request = core.typedRequests.Build(typed);
    if (!request) return "";
    const httprequest::HttpRequestInfo& info = request->GetRequestInfo();
    std::string text = info.url.substr(info.url.find('/', 8));
    if (text.ends_with("?cv=6.0.2.33403")) text.resize(text.find('?'));
    if (!info.postData) return text;
    text += " " + *info.postData;
    if (text.ends_with('\n')) text.pop_back();
    return text;
  }
  void Expect(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
      EXPECT_EQ(Short(*c.typed), c.written) << c.typed->m_typedRequestId;
    }
  }
  std::string Whole(BaseRequest& typed) {
    const RequestPtr request = core.typedRequests.Build(typed);
    return request ? Written(core.context, *request) : "";
  }
};

TEST_F(WrittenChats, AreSigned) {
  QueryMarkMessageRequest marked;
  EXPECT_EQ(Whole(marked),
            R"(POST https://xms.example/xms/marked-message?cv=6.0.2.33403 {"sessions":["all"]})"
            " <customEmoji:1> <XMS-Token: tok>"
            " <XMS-Hash: XrFjzDjp/UhmsokfhLZfO4n51EtUBXPKEZXn13SaMoc=>"
            " <XMS-Timestamp: 1700000000000> <XMS-Ver: 1.0> <x-qm-trackingid: {id}>");
  FetchAvailableAlertRequest alert;
  alert.jid = "alice";
  EXPECT_THAT(Whole(alert), testing::HasSubstr("{\"jid\":\"alice\"}\n"));
  EXPECT_THAT(Whole(alert), testing::HasSubstr("3luUxSV1X4wxCGiOA3/4o7nZR2xwpQiNt/XHtqPA3ZE="));
  EXPECT_EQ(alert.sentBody, "{\"jid\":\"alice\"}\n");
}

TEST_F(WrittenChats, NeedAHostAServerAndAToken) {
  QueryMarkMessageRequest marked;
  sink.token = "";
  EXPECT_EQ(Whole(marked), "");
  EXPECT_EQ(sink.tokenRenewals, 1);
  sink.token = "tok";
  core.useStoredServerURL = 1;
  EXPECT_EQ(Whole(marked), "");
  core.user.urls.microServiceEndpoint = "http://own.example";
  EXPECT_THAT(Whole(marked), testing::Not(testing::HasSubstr(" http://")));
  core.useStoredServerURL = 0;
  chat.SetXmppMicroServiceSink(nullptr);
  EXPECT_EQ(Whole(marked), "");
  struct Leaver : ChatSink {
    explicit Leaver(ChatServices& chat) : chat(chat) { chat.SetXmppMicroServiceSink(this); }
    void GetXmsToken(Secret&) override { chat.SetXmppMicroServiceSink(nullptr); }
    ChatServices& chat;
  } leaver(chat);
  EXPECT_EQ(Whole(marked), "");

  struct Other : XMSRequest<1040> {
  } other;  // under the id of another class
  chat.SetXmppMicroServiceSink(&sink);
  EXPECT_EQ(Whole(other), "");
}

TEST_F(WrittenChats, OfMeetingsGoToTheMeetingsOwnService) {
  chat.GetXmppMicroService()->SetMeetingChatContext("123", "ut", "mt", "meet.example");
  sink.token = "";
  QueryEmojiCountRequest counts;
  counts.isMeetingChat = true;
  EXPECT_THAT(Whole(counts),
              testing::StartsWith("POST https://meet.example/xms/emoji/count?cv=6.0.2.33403&mn=123 "
                                  "{\"sessions\":null}\n <utk: ut> <mtk: mt>"));
  EXPECT_TRUE(core.context.MayKnowUser("https://meet.example"));
  sink.token = "tok";
  QueryFollowThreadRequest follows;
  follows.isMeetingChat = true;
  follows.conversations = {"c"};
  EXPECT_THAT(Whole(follows), testing::StartsWith("POST https://xms.example/xms/thread/list"));
  EXPECT_THAT(Whole(follows), testing::Not(testing::HasSubstr("utk")));
}

TEST_F(WrittenChats, KeepTheirIdWhenTheyAreSentAgain) {
  QueryMarkMessageRequest marked;
  marked.m_requestId = "{kept}";
  marked.m_flags = BaseRequest::kRequestParked;
  EXPECT_EQ(core.typedRequests.Build(marked)->GetRequestID(), "{kept}");
  EXPECT_THAT(Whole(marked), testing::HasSubstr("x-qm-trackingid: {id}"));
  UCS_SyncBuddyGroup groups;
  groups.m_requestId = "{kept}";
  groups.m_flags = BaseRequest::kRequestParked;
  EXPECT_EQ(Short(groups), R"(/api/v1/ucs/diff {"limit":200,"requestId":"{kept}"})");
}

TEST_F(WrittenChats, OfHistory) {
  std::vector<Case> cases;
  cases.push_back(When<QueryMessagesRequest>(
      [](auto& r) {
        r.limit = 20;
        r.visibleFilter = true;
        r.entries = {{MessageFetchMode::kAround, "room@conference.x", 1000},
                     {MessageFetchMode::kForward, "ann@x", 5},
                     {MessageFetchMode::kWindow, "ann@x", 9, 3, true},
                     {MessageFetchMode::kWindow, "@x", 9, 3, false, true}};
      },
      R"(/history/fetch {"lastVisibleTime":0,"limit":20,"sessions":[{"room":{"timeframe":"0:1000","type":"groupchat"}},{"room":{"sort":"asc","timeframe":"1001:","type":"groupchat"}},{"ann":{"sort":"asc","timeframe":"5:"}},{"ann":{"mynote":"true","timeframe":"3:9","visible_filter":"true"}},{"@x":{"timeframe":"9:9","visible_filter":"true"}}]})"));
  cases.push_back(When<QueryMessagesRequest>(
      [](auto& r) {
        r.limit = 1;
        r.entries.resize(2);
      },
      R"(/history/fetch {"lastVisibleTime":0,"limit":1,"sessions":null})"));
  cases.push_back(When<QueryMessagesRequest>([](auto&) {}, "/history/fetch"));
  cases.push_back(When<QueryMessageBasicRequest>(
      [](auto& r) {
        r.limit = 3;
        r.entries = {{"room@conference.x", 7}, {"ann@x", 8}};
      },
      R"(/history/fetchwithcmtnum {"sessions":[{"limit":3,"session":"room","timeframe":"7:7","type":"groupchat"},{"limit":3,"session":"ann","timeframe":"8:8"}]})"));
  cases.push_back(When<QueryMessageBasicRequest>([](auto&) {}, "/history/fetchwithcmtnum"));
  cases.push_back(When<FecthHistoryMsgByIDRequest>(
      [](auto& r) {
        r.queries = {{"ann@x", false, {{"m1", 5}}}, {"r", true, {}}};
      },
      R"(/history/fetchbymsgid {"sessions":[{"msgids":[{"id":"m1","sendtime":5}],"session":"ann@x","type":"chat"},{"msgids":[],"session":"r","type":"groupchat"}]})"));
  cases.push_back(When<QueryTopPinMessagesRequest>(
      [](auto& r) { r.conversations.resize(10, "c"); },
      R"(/xms/pin/top [{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"},{"sessionId":"c"}])"));
  cases.push_back(
      When<QueryTopPinMessagesRequest>([](auto& r) { r.conversations.resize(11, "c"); }, ""));
  cases.push_back(When<QueryTopPinMessagesRequest>([](auto&) {}, ""));
  cases.push_back(When<QueryHistoryPinMessagesRequest>(
      [](auto& r) {
        r.conversationId = "c";
        r.limit = 100;
        r.windowStart = 5;
      },
      R"(/xms/pin/list {"limit":100,"scanForward":false,"sessionId":"c","timeframe":"5:"})"));
  cases.push_back(When<QueryHistoryPinMessagesRequest>(
      [](auto& r) {
        r.conversationId = "c";
        r.limit = 101;
      },
      ""));
  Expect(cases);
}

TEST_F(WrittenChats, OfThreads) {
  std::vector<Case> cases;
  cases.push_back(When<QueryThreadsRequest>(
      [](auto& r) {
        r.limit = 30;
        r.visibleFilter = r.needReactionList = r.needLatestComments = r.sortByTimestamp = true;
        r.messageTypes = {1, 2};
        r.entries = {{ThreadFetchDirection::kForward, "room@conference.x", 7, true},
                     {ThreadFetchDirection(3), "ann@x", 7},
                     {ThreadFetchDirection::kBackward, "ann@x", 8}};
      },
      R"(/history/fetch2 {"needEmojiList":true,"needLatestComments":true,"needMsgTypes":[1,2],"sessions":[{"lastVisibleTime":0,"limit":30,"mynote":true,"session":"room","sort":"asc","timeframe":"7:","type":"groupchat","visible_filter":"true"},{"lastVisibleTime":0,"limit":30,"session":"ann","timeframe":"0:8","visible_filter":"true"}],"sortByTimestamp":true})"));
  cases.push_back(When<QueryThreadsRequest>(
      [](auto& r) {
        r.limit = 30;
        r.entries.resize(1);
      },
      R"(/history/fetch2 {"needEmojiList":false,"sessions":null})"));
  cases.push_back(When<QueryThreadsRequest>([](auto& r) { r.limit = 30; }, "/history/fetch2"));
  cases.push_back(When<QueryThreadJumpRequest>(
      [](auto& r) {
        r.limit = 2;
        r.lastVisibleTime = 4;
        r.entries = {{ThreadFetchDirection::kForward, "ann@x", 7, "m"},
                     {ThreadFetchDirection::kBackward, "ann@x", 8, "n"}};
      },
      R"(/history/jump_fetch {"needEmojiList":false,"sessions":[{"lastVisibleTime":4,"limit":2,"msgid":"m","session":"ann","sort":"asc","timestamp":7},{"lastVisibleTime":4,"limit":2,"msgid":"n","session":"ann","timestamp":8}]})"));
  cases.push_back(When<QueryCommentsRequest>(
      [](auto& r) {
        r.conversationJid = "ann@x";
        r.threadList = {5, 7};
      },
      R"(/xms/thread/fetch {"noNeedEmoji":true,"noNeedLatestComments":true,"sessions":[{"main_msg":false,"need_total":true,"session":"ann","thread":5,"timeframe":"0:1700000000000"},{"main_msg":false,"need_total":true,"session":"ann","thread":7,"timeframe":"0:1700000000000"}]})"));
  cases.push_back(When<QueryCommentsRequest>(
      [](auto& r) {
        r.conversationJid = "room@conference.x";
        r.direction = ThreadFetchDirection::kForward;
        r.anchorTime = 9;
        r.lastVisibleTime = 2;
        r.withMainMessage = r.needTotal = r.needReactions = true;
      },
      R"(/xms/thread/fetch {"sessions":[{"lastVisibleTime":2,"limit":0,"main_msg":true,"need_total":true,"session":"room","sort":"asc","thread":0,"timeframe":"9:","type":"groupchat"}]})"));
  cases.push_back(When<QueryCommentsRequest>(
      [](auto&) {}, R"(/xms/thread/fetch {"noNeedEmoji":true,"sessions":null})"));
  cases.push_back(When<QueryFollowThreadRequest>(
      [](auto& r) { r.conversations = {"ann@x"}; },
      R"(/xms/thread/list {"sessions":[{"limit":0,"session":"ann@x","timeframe":"0:1700000000000"}]})"));
  cases.push_back(When<QueryFollowThreadRequest>([](auto&) {}, ""));
  cases.push_back(When<CommentEmojiRequest>(
      [](auto& r) {
        r.conversationJid = "room@conference.x";
        r.reaction = "👍";
      },
      R"(/xms/emoji/set {"action":"","emoji":"8J+RjQ==","msg_id":"","msg_timestamp":0,"session":"room","type":"chat"})"));
  cases.push_back(When<CommentEmojiRequest>([](auto&) {}, ""));
  cases.push_back(When<QueryThreadEmojiRequest>(
      [](auto& r) {
        r.entries.resize(2);
        r.entries[0].isCustom = true;
        r.entries[0].customFirstPart = "pack";
        r.entries[0].customSecondPart = "id7";
        r.entries[1].pageLimit = 5;
      },
      R"(/xms/emoji/listWithDisplayname {"sessions":[{"emoji":"v1:cGFjaw==:id7","msg_id":"","msg_timestamp":0,"session":"","type":"chat"},{"emoji":"","lastValue":"","limit":5,"msg_id":"","msg_timestamp":0,"session":"","type":"chat"}]})"));
  cases.push_back(When<QueryThreadEmojiRequest>(
      [](auto& r) {
        r.entries.resize(2);
        r.entries[1].isCustom = true;
      },
      ""));
  Expect(cases);
}

TEST_F(WrittenChats, OfChannelsAndMembers) {
  std::vector<Case> cases;
  const struct {
    std::vector<int32_t> kinds;
    const char* options;
  } kOptions[] = {{{4, 7, 8}, R"([["8"],["16"]])"},
                  {{4}, R"([["8","2"]])"},
                  {{7, 8}, R"([["8","-2"],["16"]])"},
                  {{5}, "[]"}};
  for (const auto& o : kOptions) {
    auto search = std::make_unique<SearchGroupRequest>();
    search->channelKinds = o.kinds;
    const Welm::CStringT written = Short(*search);
    EXPECT_GE(written.Find(Welm::CStringT("\"groupOptions\":") + o.options), 0) << written;
  }
  cases.push_back(When<SearchGroupRequest>(
      [](auto& r) { r.onlyMatchJoined = true; },
      R"(/xms/channel/search {"accountId":"","archivedSessionStatus":0,"eventId":"","eventSessionId":"","keyword":"","matchType":0,"onlyMatchJoined":1,"page":0,"size":0})"));
  cases.push_back(When<SearchChannelMemberRequest>(
      [](auto& r) { r.userName = "ann"; },
      R"(/xms/channel/search/member {"groupId":"","page":0,"size":0,"userName":"ann"})"));
  cases.push_back(When<QueryIfUsersInChannelRequest>(
      [](auto& r) { r.channelJid = "c"; },
      R"(/xms/channel/existMembers {"groupJid":"c","userIds":null})"));
  cases.push_back(When<QueryIfUsersInChannelRequest>([](auto&) {}, "/xms/channel/existMembers"));
  cases.push_back(When<FetchMentionGroupsRequest>([](auto& r) { r.channelId = "c"; },
                                                  R"(/xms/channel/mentionGroups {"groupId":"c"})"));
  cases.push_back(When<FetchMentionGroupMembersRequest>(
      [](auto& r) {
        r.size = 5;
        r.pageCursor = "p";
      },
      R"(/xms/channel/mentionGroup/members {"groupId":"","lastValue":"p","mgroupId":"","size":5})"));
  cases.push_back(When<FetchDecodeExternalInviteLinkRequest>(
      [](auto& r) { r.linkId = "l"; }, R"(/xms/channel/sharelink {"id":"l","type":0})"));
  cases.push_back(When<FetchGroupListRequest>(
      [](auto& r) {
        r.userJid = "u";
        r.pageCursor = "p";
      },
      R"(/xms/channel/userChannels {"lastValue":"p","needDetail":true,"page":0,"size":500,"userJid":"u"})"));
  cases.push_back(When<FetchGroupListRequest>([](auto&) {}, "/xms/channel/userChannels"));
  cases.push_back(When<FetchGroupMembersRequest>(
      [](auto& r) { r.groupJid = "g"; },
      R"(/xms/channel/members {"groupJid":"g","needGroupDetail":true,"needMemberDetail":true,"page":0,"size":200})"));
  cases.push_back(When<FetchGroupMembersPositionRequest>(
      [](auto& r) { r.groupJid = "g"; },
      R"(/xms/channel/members/huddleView {"groupJid":"g","page":0,"size":200})"));
  cases.push_back(When<FetchGroupPendingContactRequest>(
      [](auto& r) {
        r.sessionIds = {"a", "b"};
      },
      R"(/xms/user/externalInviters {"sessions":["a","b"]})"));
  cases.push_back(When<FetchGroupPendingContactRequest>([](auto&) {}, ""));
  Expect(cases);
}

TEST_F(WrittenChats, OfTheUserAndHisKeys) {
  std::vector<Case> cases;
  cases.push_back(When<FetchPersonalFolderRequest>(
      [](auto& r) {
        r.folders = {{"b", ""}, {"a", "3"}};
      },
      R"(/xms/user/folders [{"folderId":"a","version":3},{"folderId":"b","version":0}])"));
  cases.push_back(When<FetchPersonalFolderRequest>([](auto&) {}, "/xms/user/folders []"));
  cases.push_back(When<FetchReminderRequest>(
      [](auto& r) { r.pageCursor = "p"; },
      R"(/xms/reminder/fetch {"lastValue":"p","limit":0,"sessionId":""})"));
  cases.push_back(When<FetchDraftsRequest>([](auto& r) { r.userId = "u"; },
                                           R"(/xms/drafts/fetch/userid {"userId":"u"})"));
  cases.push_back(When<FetchVCardsRequest>(
      [](auto& r) {
        r.contacts = {{"ann@x", "5", true, false}, {"@x", "", false, true}};
      },
      R"(/xms/vcard/fetch {"jids":[{"isSameOrg":true,"jid":"ann","lastModify":"5"},{"isForce":true,"jid":"@x","lastModify":""}]})"));
  cases.push_back(When<FetchVCardsRequest>([](auto&) {}, "/xms/vcard/fetch"));
  cases.push_back(When<RegCertRequest>([](auto& r) { r.device = "d"; },
                                       R"(/e2e/cert/reg {"cert":"","device":"d","pcsn":"0"})"));
  cases.push_back(When<QueryDevicesRequest>([](auto&) {}, "/e2e/cert/fetch null"));
  cases.push_back(When<QueryDevicesRequest>(
      [](auto& r) {
        r.isPeerToPeer = true;
        r.devices = {{"a", "1", {"c"}, true}, {"b"}};
      },
      R"(/e2e/cert/fetch [{"csn":["c"],"isP2P":true,"isSameOrg":true,"jid":"a","ttl":0},{"isP2P":true,"jid":"b","ttl":0,"ver":"0"}])"));
  cases.push_back(When<BindCertsWithKeyRequest>(
      [](auto& r) {
        r.devices = {{"a", "", {{"c", "k"}}, true}, {"b", "2"}};
      },
      R"(/e2e/ck/update {"data":[{"cks":[{"c":"k"}],"isSameOrg":true,"jid":"a","ver":"0"},{"cks":[],"jid":"b","ver":"2"}],"kid":"","scsn":"","session":""})"));
  cases.push_back(When<QueryKeyCipherRequest>(
      [](auto& r) {
        r.keyId = "k";
        r.optionalCsns = {"k", "o"};
      },
      R"(/e2e/ck/fetch {"csn":"","device":"","kid":"k","optCsns":["o"]})"));
  cases.push_back(When<CreateSessionKeyRequest>(
      [](auto& r) {
        r.firstUserId = "b";
        r.secondUserId = "a";
      },
      "/genkey?session=a%3Ab&cv=6.0.2.33403"));
  cases.push_back(When<FetchSessionKeyRequest>(
      [](auto& r) {
        r.firstUserId = "b";
        r.secondUserId = "a";
        r.keyId = "abc_kms_42";
      },
      R"(/getkey {"kid":"kms_42","session":"a:b"})"));
  Expect(cases);
}

TEST_F(WrittenChats, OfSessionKeysProveWhoAsks) {
  FetchSessionKeyRequest key;
  key.isSessionGiven = true;
  key.session = "s";
  key.email = "a@x";
  key.timestamp = 1700000000;
  key.alias = "al";
  EXPECT_THAT(Whole(key), testing::StartsWith("POST https://kms.example/getkey?cv=6.0.2.33403 "));
  EXPECT_THAT(
      Whole(key),
      testing::HasSubstr(R"("xms_body":"{\"email\":\"a@x\",\"session\":\"s\",\"uid\":\"\"}")"));
  EXPECT_THAT(Whole(key), testing::HasSubstr(" <kms-timestamp: 1700000000000> <kms_alias: al>"));
  core.user.keyService.token = "kt";
  EXPECT_THAT(Whole(key), testing::HasSubstr(" <kms-token: Bearer kt>"));
  core.user.keyService.url = "";
  EXPECT_EQ(Whole(key), "");
}

TEST_F(WrittenChats, ForContacts) {
  std::vector<Case> cases;
  cases.push_back(When<UCS_SyncBuddyGroupAccurateCount>(
      [](auto& r) { r.groupId = "g"; }, R"(/api/v1/ucs/diff/count {"groupId":"g"})"));
  cases.push_back(When<UCS_SyncBuddyGroupMoreMember>(
      [](auto& r) { r.groupId = "g"; },
      R"(/api/v1/ucs/diff/members {"group":{"groupId":"g","localVersion":""},"lastUserId":""})"));
  cases.push_back(When<UCS_RequestUCSGroupId>(
      [](auto&) {}, R"(/api/v1/ucs/currectuser/groups {"groupType":null,"userId":""})"));
  cases.push_back(When<UCS_RequestVipGroupAddItems>(
      [](auto& r) {
        r.member.phones = {{"l", "n"}};
      },
      R"(/api/v1/ucs/vipgroup/member/add {"groupId":"","member":{"fname":"","lname":"","name":"","phones":[{"label":"l","number":"n"}],"userJid":"","userType":0}})"));
  cases.push_back(When<UCS_RequestVipGroupRemoveItems>(
      [](auto& r) {
        r.removals = {{"g", {}}};
      },
      R"(/api/v1/ucs/vipgroup/member/delete [{"groupId":"g","members":null}])"));
  cases.push_back(When<UCS_RequestVipGroupUpdateItems>(
      [](auto& r) { r.updates.resize(1); },
      R"(/api/v1/ucs/vipgroup/member/update [{"groupId":"","member":null}])"));
  cases.push_back(
      When<UCS_RequestVipGroupUpdateItems>([](auto&) {}, "/api/v1/ucs/vipgroup/member/update []"));
  cases.push_back(When<UCS_RequestAADContactProfile>(
      [](auto& r) { r.userJid = "u"; },
      R"(/rcs/api/v1/aad/client/profile {"phoneNumber":"","userJid":"u"})"));
  cases.push_back(When<UCS_RequestBuddiesByJids>(
      [](auto&) {}, R"(/api/v1/ucs/contact/batch/profile/jids {"userJids":[]})"));
  cases.push_back(When<UCS_SwitchVcardTrafficToUCS>(
      [](auto& r) {
        r.jids = {"a", "b"};
      },
      R"(/api/v1/ucs/contact/vcard/batch {"userJids":["a","b"]})"));
  cases.push_back(When<UCS_RequestSpeedDialContacts>([](auto&) {},
                                                     "/api/v1/ucs/assistant/speed/dial/contacts"));
  cases.push_back(When<UCS_SyncRecentDialContacts>(
      [](auto& r) { r.contacts.resize(2); },
      R"(/api/v1/ucs/assistant/recent/dial/contacts [{"email":"","jid":"","name":"","numbers":[],"order":0,"phone":"","type":0},{"email":"","jid":"","name":"","numbers":[],"order":1,"phone":"","type":0}])"));
  cases.push_back(When<UCS_SearchAssignedGroupMember>(
      [](auto& r) { r.searchKey = "k"; },
      R"(/rcs/api/v1/assigned/group/members/search {"key":"k"})"));
  cases.push_back(
      When<UCS_RequestOrgChartByUserId>([](auto& r) { r.inSecondRange = true; },
                                        R"(/api/v1/ucs/org/charts {"range":["2"],"userId":""})"));
  cases.push_back(When<UCS_LPPSearch>([](auto& r) { r.body = " {\"a\" :1}"; },
                                      "/api/v1/lpp/search/lookup  {\"a\" :1}"));
  cases.push_back(When<UCS_LPPSettingsFetch>([](auto&) {}, "/api/v1/lpp/setting/lookup"));
  Expect(cases);

  UCS_SyncBuddyGroup groups;
  groups.cursor = groups.limit = 50;
  groups.option = 7;
  groups.groups = {{"g", "1", "2", "", 18, 3}, {}};
  const std::string written = Short(groups);
  EXPECT_EQ(written, R"(/api/v1/ucs/diff {"cursor":50,"groups":[{"groupId":"g","groupType":1,)"
                     R"("localSize":3,"localVersion":"1","targetVersion":"2"}],"limit":50,)"
                     R"("option":7,"requestId":")" +
                         groups.ucsRequestId + "\"}");
}

TEST_F(WrittenChats, ForPictures) {
  GetGiphyInfoByGiphyIDListRequest lookup;
  EXPECT_EQ(Whole(lookup), "");
  lookup.ids = {"a", "b", "c"};
  EXPECT_EQ(Whole(lookup), "GET https://g.example/v1/gifs?&ids=a,b,c");
  lookup.ids = {"a&x=1,b"};
  EXPECT_EQ(Whole(lookup), "GET https://g.example/v1/gifs?&ids=a%26x%3D1%2Cb");

  GetGIFByStrRequest search;
  search.searchText = "a cat";
  EXPECT_EQ(Whole(search), "GET https://g.example/v1/gifs/search?q=a%20cat");
  search.limit = "5&x";
  search.rating = "pg-13";
  search.baseUrl = "https://other.example";
  EXPECT_EQ(Whole(search),
            "GET https://other.example/v1/gifs/search?q=a%20cat&limit=5%26x&rating=pg-13");
  search.hasCommonHeaders = true;
  search.cookieName = "none";
  EXPECT_EQ(Whole(search), "");
}

}  // namespace
