// Replies as the host finds them in its records.
#include "platform/json.h"
#include "tests/chat/chats.h"

namespace {

struct ReadChats : Chats {};

TEST_F(ReadChats, AreJudgedByTheirBody) {
  struct Case {
    std::unique_ptr<BaseRequest> typed;
    int status;
    std::string body;
    int32_t result, xmsResult;
  };
  const auto made = [](auto* typed) { return std::unique_ptr<BaseRequest>(typed); };
  const auto unwanted = [] {
    auto typed = std::make_unique<QueryMessagesRequest>();
    typed->wantsReply = false;
    return typed;
  };
  Case cases[] = {
      {made(new QueryMessagesRequest), 200, " {\"result\":7}\r\n", 0, 7},
      {made(new QueryMessagesRequest), 200, "{\"result\":-1}", 0, 0},
      {made(new QueryMessagesRequest), 200, "[1]", 0, 0},
      {made(new QueryMessagesRequest), 200, "<html>", 5002, 0},
      {made(new QueryMessagesRequest), 200, std::string(5000, '['), 5002, 0},
      {made(new QueryMessagesRequest), 500, "{\"result\":7}", 100000500, 0},
      {made(new QueryMessagesRequest), 0, "", 5003, 0},
      {made(new CommentEmojiRequest), 200, "ok", 0, 0},
      {made(new CommentEmojiRequest), 200, "{\"result\":7}", 0, 7},
      {unwanted(), 200, "ok", 0, 0},
  };
  for (const Case& c : cases) {
    EXPECT_EQ(Read(*c.typed, c.body, c.status), c.result) << c.status << " " << c.body;
    EXPECT_EQ(static_cast<XMSBaseRequest&>(*c.typed).xmsResult, c.xmsResult) << c.body;
  }
  UCS_RequestBuddiesByJids buddies;
  EXPECT_EQ(Read(buddies, "<html>"), 5002);
  UCS_SyncSpeedDialContacts dials;
  EXPECT_EQ(Read(dials, "<html>"), 0);
}

TEST_F(ReadChats, GiveTheHostTheTextItself) {
  FetchGroupListRequest groups;
  Read(groups, "\n {\"a\": 1}\t");
  EXPECT_EQ(groups.replyText, "{\"a\": 1}");
  Read(groups, "<html>");
  EXPECT_EQ(groups.replyText, "{\"a\": 1}");
  Read(groups, "{}", 500);
  EXPECT_EQ(groups.replyText, "");
  UCS_RequestSpeedDialContacts dials;
  Read(dials, "[1] ");
  EXPECT_EQ(dials.replyText, "[1]");
}

TEST_F(ReadChats, OfHistory) {
  QueryMessagesRequest messages;
  const std::string page =
      R"({"data":[{"session":"c","unreadCount":3,"messages":["<a/>","<b/>"]},
                  {"session":"d","unreadCount":-1},{"messages":["lost"]},7]})";
  Read(messages, page);
  Read(messages, page);
  EXPECT_EQ(messages.messages["c"].size(), 4u);
  EXPECT_EQ(messages.messages.size(), 1u);
  EXPECT_EQ(messages.unreadCounts, (std::map<Text, uint32_t>{{"c", 3}}));

  QueryMarkMessageRequest marked;
  Read(marked, R"({"data":[{"c":[{"t":"1234","mask":7,"thread":"T","thread_t":5},{"t":1234},
      {"mask":"7"}]},{"d":[{}]},{"d":5}]})");
  ASSERT_EQ(marked.markedMessages["c"].size(), 3u);
  const XmsMarkedMessage& first = marked.markedMessages["c"][0];
  EXPECT_EQ(first.conversation + first.thread, "cT");
  EXPECT_EQ(first.messageTime + first.mask + first.threadTime, 1234 + 6 + 5);
  EXPECT_EQ(marked.markedMessages["c"][1].messageTime, 0);
  EXPECT_EQ(marked.markedMessages["c"][1].mask, 1);
  EXPECT_EQ(marked.markedMessages["c"][2].mask, 0);
  EXPECT_THAT(marked.markedMessages["d"], IsEmpty());

  QueryMessageBasicRequest basics;
  Read(basics, R"({"data":[{"session":"c","messages":[{"message":"m","comment_total":2}]}]})");
  ASSERT_EQ(basics.messages["c"].size(), 1u);
  EXPECT_EQ(basics.messages["c"][0].commentTotal, 2);

  FecthHistoryMsgByIDRequest byId;
  Read(byId, R"({"data":[{"session":"c","messages":[
      {"msgid":"m","t":"5","last_comment_t":"6","stanza":"s"},
      {"msgid":"m","t":5,"last_comment_t":"6","stanza":"s"}]},{}]})");
  ASSERT_EQ(byId.sessions.size(), 2u);
  ASSERT_EQ(byId.sessions[0].messages.size(), 1u);
  EXPECT_EQ(byId.sessions[0].messages[0].lastCommentTime, 6);

  QueryTopPinMessagesRequest pins;
  Read(pins, R"({"result":1,"data":[{"sessionId":"c","pin_t":5,"version":9,"msg":"m"}]})");
  ASSERT_EQ(pins.pins.size(), 1u);
  EXPECT_EQ(pins.result + pins.pins[0].pinTime + pins.pins[0].version, 15);
  QueryHistoryPinMessagesRequest pinHistory;
  Read(pinHistory, R"({"result":1,"data":[],"haveMore":true})");
  EXPECT_TRUE(pinHistory.haveMore);
}

constexpr char kReactions[] = R"({"last_emoji_t":9,"list":{
    "YWJj":{"count":2,"firstEmojiTime":3,"haveIEmojied":true},
    "v1:YWJj:x1":{"count":4},"a:b:c":{},"v1:YWJj:":{},"%":{}}})";

TEST_F(ReadChats, OfThreads) {
  QueryThreadsRequest threads;
  Read(threads, R"({"fetchEmojiTimeout":true,"data":[{"session":"c","messages":[{"message":"m",
      "comments":["1","2"],"isFollowed":false,"emoji":)" +
                    std::string(kReactions) + R"(},{"comments":"none","isFollowed":true}]},
      {"session":"empty","messages":[]},{"session":"none"}]})");
  EXPECT_TRUE(threads.reactionTimeout);
  ASSERT_EQ(threads.messages.size(), 1u);
  ASSERT_EQ(threads.messages["c"].size(), 2u);
  XmsThreadMessage& message = threads.messages["c"][0];
  EXPECT_THAT(message.comments, ElementsAre("1", "2"));
  EXPECT_EQ(message.followState, FollowState::kNotFollowed);
  EXPECT_EQ(threads.messages["c"][1].followState, FollowState::kFollowed);
  EXPECT_EQ(message.lastReactionTime, 9);
  ASSERT_EQ(message.reactions.size(), 3u);
  EXPECT_TRUE(message.reactions["abc"].isMine);
  EXPECT_EQ(message.reactions["x1"].customFirstPart, "abc");
  EXPECT_EQ(message.reactions["x1"].customSecondPart, "x1");
  EXPECT_EQ(message.reactions["c"].customFirstPart, "");

  Read(threads, R"({"data":null})");
  EXPECT_EQ(threads.xmsResult, 0);
  Read(threads, R"({"data":[]})");
  EXPECT_EQ(threads.xmsResult, 6);
  QueryThreadJumpRequest jump;
  Read(jump, R"({"data":[{"session":"c","messages":[{"message":5},{"message":"m"}]}]})");
  EXPECT_EQ(jump.messages["c"].size(), 2u);
}

TEST_F(ReadChats, OfCommentsAndReactions) {
  QueryCommentsRequest thread;
  const std::string one = R"({"session":"c","message":"m","total":5,"thread":7,"isFollowed":true,
      "comments":[{"msg":"1","emoji":)" +
                          std::string(kReactions) + "}]}";
  Read(thread, R"({"data":[)" + one + "," + one + "]}");
  Read(thread, R"({"data":[{"session":"","message":"m"}]})");
  EXPECT_EQ(thread.mainMessage, "");
  Read(thread, R"({"data":[)" + one + "]}");
  EXPECT_EQ(thread.total + thread.replyThread, 12);
  ASSERT_EQ(thread.comments.size(), 1u);
  EXPECT_EQ(thread.comments[0].reactions["x1"].key, "v1:YWJj:x1");

  QueryCommentsRequest counts;
  counts.threadList = {5};
  Read(counts, R"({"data":[{"thread":5,"total":2,"thread_id":"t"},{"total":2,"thread_id":"u"}]})");
  ASSERT_EQ(counts.commentCounts.size(), 1u);
  EXPECT_EQ(counts.commentCounts["t"].total, 2);

  QueryFollowThreadRequest follows;
  Read(follows, R"({"data":[{"session":"c","follows":[{"msg_id":"m","timestamp":5}]},
      {"session":"d","follows":[]},{"session":"e","follows":5}]})");
  EXPECT_EQ(follows.messages.size(), 2u);
  EXPECT_EQ(follows.messages["c"][0].timestamp, 5);

  QueryThreadEmojiRequest reactors;
  Read(reactors, R"({"data":[{"session":"c","haveMore":true,"emojis":{"YWJj":[
      {"jid":"u","displayName":"old"},{"jid":"u","displayName":"new"}],"x":{}}},{}]})");
  ASSERT_EQ(reactors.results.size(), 2u);
  ASSERT_EQ(reactors.results[0].reactors.size(), 1u);
  EXPECT_EQ(reactors.results[0].reactors["abc"].users["u"].displayName, "new");

  QueryEmojiCountRequest emojis;
  Read(emojis, R"({"data":[{"session":"c","msg_id":"m","last_emoji_t":5,"emojis":{"%":{"count":1}}},
      {"session":"c","msg_id":5}]})");
  ASSERT_EQ(emojis.messages["c"].size(), 1u);
  EXPECT_EQ(emojis.messages["c"]["m"].reactions[""].count, 1);
}

TEST_F(ReadChats, OfChannelsAndMembers) {
  FetchMentionGroupsRequest groups;
  groups.channelId = "c";
  Read(groups, R"({"result":3000,"data":{"groupId":"other","mentionGroups":[{}]}})");
  EXPECT_EQ(groups.result, 3000);
  EXPECT_THAT(groups.mentionGroups, IsEmpty());
  Read(groups, R"({"data":{"groupId":"c","mentionGroups":[{"name":"n"},5]}})");
  EXPECT_EQ(groups.result, -1);
  ASSERT_EQ(groups.mentionGroups.size(), 1u);
  EXPECT_EQ(groups.mentionGroups[0].version, -1);

  FetchMentionGroupMembersRequest members;
  members.mentionGroupId = "g";
  Read(members,
       R"({"haveMore":true,"lastValue":"p","data":{"members":[{"mgroupId":"g","username":"a"},
      {"mgroupId":5,"username":"b"},{"username":"c"},5]}})");
  EXPECT_THAT(members.userNames, ElementsAre("a", "c"));
  EXPECT_EQ(members.nextCursor, "p");

  FetchDecodeExternalInviteLinkRequest link;
  for (const char* option : {"12", "\"12\"", "\"\"", "[]"}) {
    Read(link, R"({"result":0,"ttl":5,"option":)" + std::string(option) + "}");
    EXPECT_EQ(link.option, 12) << option;
  }

  FetchGroupMembersPositionRequest positions;
  Read(positions, R"({"result":0,"lastValue":"p","data":{"positionVersion":8,"members":[
      {"userJid":"a"},{"userJid":"b","move_t":5},{"userJid":"c"}]}})");
  std::vector<int64_t> times;
  for (const XmsMemberPosition& position : positions.positions) times.push_back(position.moveTime);
  EXPECT_THAT(times, ElementsAre(1700000000000, 5, 1700000000001));

  FetchGroupPendingContactRequest pending;
  Read(pending, R"({"data":{"s":[{"invitee_email":"a"}],"t":[]}})");
  Read(pending, R"({"data":{"s":[{"invitee_email":"b"}]}})");
  ASSERT_EQ(pending.invitees.size(), 1u);
  EXPECT_EQ(pending.invitees["s"][0].email, "a");
}

TEST_F(ReadChats, OfTheUser) {
  FetchReminderRequest reminders;
  Read(reminders, R"({"result":0,"data":{"haveMore":true,"lastValue":"p","version":3,"items":[5,
      {"notificationT":500,"expireT":100,"reminderT":200},
      {"notificationT":0,"expireT":100,"reminderT":"200"}]}})");
  ASSERT_EQ(reminders.reminders.size(), 2u);
  EXPECT_EQ(reminders.reminders[0].expiryTime, 500);
  EXPECT_EQ(reminders.reminders[0].reminderTime, 0);
  EXPECT_EQ(reminders.reminders[1].expiryTime, 100);
  EXPECT_EQ(reminders.reminders[1].reminderTime, -1);

  FetchDraftsRequest drafts;
  drafts.result = 5;
  Read(drafts, R"({"result":0,"data":{}})");
  EXPECT_EQ(drafts.result, 5);
  Read(drafts, R"({"result":0,"haveMore":true,"data":[{"type":"7","stanza":["s"]},{"type":7}]})");
  ASSERT_EQ(drafts.drafts.size(), 2u);
  EXPECT_EQ(drafts.drafts[0].type, 7);
  EXPECT_EQ(drafts.drafts[1].type, 0);

  FetchAvailableAlertRequest alerts;
  Read(alerts, R"({"data":{"peerlist":[{"peer":"a","expire_time":5},{"expire_time":"5"}]}})");
  EXPECT_EQ(alerts.result, -1);
  ASSERT_EQ(alerts.peers.size(), 2u);
  EXPECT_EQ(alerts.peers[0].expireTime + alerts.peers[1].expireTime, "5");
}

TEST_F(ReadChats, OfCertificatesAndKeys) {
  RegCertRequest cert;
  Read(cert, R"({"csn":"5"})");
  EXPECT_EQ(cert.assignedCsn, "");
  Read(cert, R"({"csn":"5","ver":"1"})");
  EXPECT_EQ(cert.assignedCsn, "5");

  QueryDevicesRequest devices;
  Read(devices, R"({"data":[{"jid":"a","ver":"1","cert":[{"c1":"k1","c2":"k2"},{"c3":5},7]},{}],
      "bindData":[{"robotId":"r","csn":"5","cert":"k","userId":"u"},
                  {"robotId":"r","csn":"6","userId":"u"},{"robotId":"q","userId":"u"},{}]})");
  ASSERT_EQ(devices.deviceCertificates.size(), 3u);
  ASSERT_EQ(devices.deviceCertificates[0].certificates.size(), 1u);
  EXPECT_EQ(devices.deviceCertificates[0].certificates[0].certificate, "k1");
  EXPECT_EQ(devices.deviceCertificates[1].version, "5");
  EXPECT_EQ(devices.deviceCertificates[1].certificates.size(), 2u);
  EXPECT_EQ(devices.robotOfUser, (std::map<Text, Text>{{"u", "r"}}));

  QueryKeyCipherRequest cipher;
  cipher.keyId = "k";
  Read(cipher, R"({"kid":"other","csn":"c","scsn":"s","ck":"x","sjid":"j"})");
  EXPECT_EQ(cipher.cipherKey, "");
  Read(cipher, R"({"kid":"k","csn":"c","scsn":"s","sjid":"j","others":"o"})");
  EXPECT_EQ(cipher.others + cipher.replyCsn, "o");
  Read(cipher, R"({"kid":"k","csn":"c","scsn":"s","ck":"x","sjid":"j","update_t":17})");
  EXPECT_EQ(cipher.cipherKey + cipher.updateTime, "x17");

  CreateSessionKeyRequest create;
  Read(create, R"({"data":{"kid":"i","key":5}})");
  EXPECT_EQ(create.keyId, "");
  Read(create, R"({"data":{"kid":"i","key":"k"}})");
  EXPECT_EQ(create.keyId + create.key.Reveal(), "ik");
  FetchSessionKeyRequest fetch;
  fetch.keyId = "abc_kms_42";
  Read(fetch, R"({"data":{"kid":"kms_42","key":"k"}})");
  EXPECT_TRUE(fetch.key.IsEmpty());
  Read(fetch, R"({"data":{"kid":"abc_kms_42","key":"k"}})");
  EXPECT_EQ(fetch.keyCopy.Reveal() + fetch.creationTime, "k0");
}

TEST_F(ReadChats, OfBuddyGroups) {
  Json::Value items;
  for (int i = 0; i < 1500; ++i) items.append({});
  Json::Value reply;
  for (const char* name : {"Team A##76##g1", "Team A##076##g1", "##76##g1", "Team A##76##",
                           "a##18##g", "a##b##c##d"}) {
    Json::Value& group = reply["groups"].append({});
    group["name"] = name;
    group["type"] = 1;
    group["items"] = items;
    group["itemsAdded"] = items;
  }
  UCS_SyncBuddyGroup sync;
  Read(sync, Welm::WriteJson(reply));
  std::vector<std::pair<std::string, size_t>> read;
  for (const UcsGroupDiff& diff : sync.groupDiffs) {
    read.emplace_back(diff.groupKey, diff.members.size());
    EXPECT_THAT(diff.added, IsEmpty());
  }
  EXPECT_THAT(read,
              ElementsAre(std::pair("g1", 1001), std::pair("g1", 1500), std::pair("d", 1500)));

  UCS_SyncBuddyGroupMoreMember more;
  more.groupId = "g";
  Read(more, "", 500);
  EXPECT_EQ(more.resultGroupId, "g");
  Read(more, R"({"status":1,"items":[{"type":33,"phoneno":"[{\"label\":\"l\",\"number\":\"1 2\"}]",
      "cmd":"c"},{"type":10,"phoneno":"no list","cmd":"c"},{"type":-5,"blocked":"1"}]})");
  ASSERT_EQ(more.members.size(), 3u);
  EXPECT_EQ(more.members[0].phones[0].number + more.members[0].command, "12c");
  EXPECT_EQ(more.members[1].command, "");
  EXPECT_EQ(more.members[2].type, 0);
  EXPECT_FALSE(more.members[2].isBlocked);

  Read(
      sync,
      R"({"groups":[{"name":"a##1##g","type":0,"itemsRemoved":[{"blocked":"1","terminate":1}]}]})");
  EXPECT_TRUE(sync.groupDiffs.back().removed[0].isBlocked);
  EXPECT_FALSE(sync.groupDiffs.back().removed[0].isTerminated);
}

TEST_F(ReadChats, OfContacts) {
  UCS_SwitchVcardTrafficToUCS cards;
  Read(cards, R"({"vcardUsers":[{"organization":["A","","B",5],"directNumber":["1"],"pbxNumber":"x",
      "userType":3,"audit":true,"workLocation":"9","signature":{"text":"s"},
      "additionalNumbers":[{"label":"l"},{"code":"1"},5]},{"directNumber":[],"companyNumber":5}],
      "unknownUsers":["a",1,"b"]})");
  ASSERT_EQ(cards.cards.size(), 2u);
  const UcsContactCard& card = cards.cards[0];
  EXPECT_EQ(card.organization + card.userType + card.signatureText, "A;;B;3s");
  EXPECT_EQ(card.phoneNumbers, "{\"dn\":[\"1\"],\"ext\":\"0\"}\n");
  EXPECT_EQ(card.audit + card.workLocation, 10);
  EXPECT_THAT(card.additionalNumberCodes, ElementsAre("1"));
  EXPECT_EQ(cards.cards[1].phoneNumbers, "");
  EXPECT_EQ(
      cards.cards[1].profileExtras,
      "{\"aboutMe\":\"\",\"linkedInUrl\":\"\",\"namePronunciation\":\"\",\"timezoneid\":\"\"}\n");
  EXPECT_THAT(cards.unknownUsers, ElementsAre("a", "b"));

  UCS_RequestUCSGroupId ids;
  Read(ids, R"({"groups":[{"groupId":"a","type":5},{"groupId":"b"},{"groupId":"","type":5}]})");
  ASSERT_EQ(ids.groupIds.size(), 2u);
  EXPECT_EQ(ids.groupIds[1].type, -1);
  UCS_RequestVipGroupAddItems added;
  added.groupId = "g";
  Read(added, "", 500);
  EXPECT_EQ(added.replyGroupId, "g");
  UCS_RequestVipGroupUpdateItems updated;
  Read(updated, R"({"groups":[{"items":[{"jid":"j"}]},{}]})");
  EXPECT_EQ(updated.reply.groups.size(), 2u);
}

TEST_F(ReadChats, OfPictures) {
  GetGIFByStrRequest search;
  Read(search, R"({"meta":{"status":403},"data":[{}]})");
  EXPECT_THAT(search.results, IsEmpty());
  EXPECT_EQ(Read(search, "<html>"), 5002);
  Read(search, R"({"meta":{"status":200},"data":[{"id":"i","tags":["t"],"images":{
      "fixed_height":{"url":"u","size":5},"fixed_width_small":{"url":"","size":"5"},
      "fixed_height_small":{"url":"u"}}},5]})");
  ASSERT_EQ(search.results.size(), 1u);
  ASSERT_EQ(search.results[0].renditions.size(), 1u);
  EXPECT_EQ(search.results[0].renditions["fixed_height"].size, "5");
}

/// Replies that are cut or changed in one place, in every place.
TEST_F(ReadChats, NeverFailOnWhatTheyFind) {
  const std::string item = R"({"session":"c","sessionId":"c","msg_id":"m","msgid":"m","message":"m",
      "messages":["x",{"msgid":"m","t":"5","last_comment_t":"6","stanza":"s","message":"m","comments":["x"],
      "isFollowed":true,"emoji":{"last_emoji_t":9,"list":{"YWJj":{"count":2}}}}],"unreadCount":1,
      "emojis":{"YWJj":[{"jid":"u"}]},"comments":[{"msg":"1","emoji":{"list":{"a:b:c":{}}}}],
      "follows":[{"msg_id":"m"}],"thread":1,"total":2,"thread_id":"t","c":[{"t":"1","mask":3}],
      "jid":"j","cert":[{"c":"k"}],"type":1,"name":"a##1##g","items":[{"type":10,"phoneno":"[{}]"}],
      "itemsRemoved":[{}],"groupId":"g","images":{"fixed_height":{"url":"u","size":5}},"tags":["t"]})";
  const std::string whole =
      R"({"result":0,"haveMore":true,"lastValue":"p","data":[)" + item + R"(],"groups":[)" + item +
      R"(],"bindData":[{"robotId":"r","userId":"u"}],"vcardUsers":[{"organization":["A"],
      "signature":{"text":"s"},"additionalNumbers":[{"code":"1"}]}],"diffUsers":[)" +
      item + "]}";
  const std::string object =
      R"({"data":{"groupId":"","mentionGroups":[{"name":"n"}],"members":[{"username":"u"}],
      "items":[{"notificationT":5}],"peerlist":[{"peer":"p"}],"kid":"","key":"k","s":[{"update_t":5}]}})";

  const auto readAll = [&](const std::string& body) {
    const auto read = [&](auto... typed) { (Read(*typed, body), ...); };
    QueryMessagesRequest a;
    QueryMarkMessageRequest b;
    QueryMessageBasicRequest c;
    FecthHistoryMsgByIDRequest d;
    QueryTopPinMessagesRequest e;
    QueryThreadsRequest f;
    QueryCommentsRequest g, counts;
    counts.threadList = {1};
    QueryFollowThreadRequest h;
    QueryThreadEmojiRequest i;
    QueryEmojiCountRequest j;
    read(&a, &b, &c, &d, &e, &f, &g, &counts, &h, &i, &j);
    FetchMentionGroupsRequest k;
    FetchMentionGroupMembersRequest l;
    FetchDecodeExternalInviteLinkRequest m;
    FetchGroupMembersPositionRequest n;
    FetchGroupPendingContactRequest o;
    FetchReminderRequest p;
    FetchDraftsRequest q;
    FetchAvailableAlertRequest r;
    RegCertRequest s;
    QueryDevicesRequest t;
    BindCertsWithKeyRequest u;
    QueryKeyCipherRequest v;
    CreateSessionKeyRequest w;
    FetchSessionKeyRequest x;
    read(&k, &l, &m, &n, &o, &p, &q, &r, &s, &t, &u, &v, &w, &x);
    UCS_SyncBuddyGroup groups;
    UCS_SyncBuddyGroupMoreMember more;
    UCS_RequestUCSGroupId ids;
    UCS_RequestVipGroupUpdateItems vips;
    UCS_RequestBuddiesByJids buddies;
    UCS_SwitchVcardTrafficToUCS cards;
    GetGIFByStrRequest gifs;
    read(&groups, &more, &ids, &vips, &buddies, &cards, &gifs);
  };
  for (const std::string& text : {whole, object}) {
    Json::Value json;
    ASSERT_TRUE(Welm::ParseJson(text, json)) << text;
    for (size_t i = 0; i < text.size(); i += 41) readAll(text.substr(0, i));
    for (const char* other : {"5", "\"x\"", "{}", "[7,\"x\",[{}]]"}) {
      for (size_t at = text.find(':'); at != text.npos; at = text.find(':', at + 1)) {
        // Only some are values of members; the others give texts that are no JSON.
        const size_t end = text.find_first_of(",}", at);
        readAll(text.substr(0, at + 1) + other + text.substr(end));
        const char open = text[at + 1];
        if (open != '[' && open != '{') continue;
        int depth = 0;
        size_t close = at + 1;
        do {
          depth += text[close] == '[' || text[close] == '{';
          depth -= text[close] == ']' || text[close] == '}';
        } while (depth && ++close < text.size());
        readAll(text.substr(0, at + 1) + other + text.substr(close + 1));
      }
    }
  }
}

}  // namespace
