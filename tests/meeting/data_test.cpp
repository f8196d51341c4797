// What hosts keep and pass on of meetings: launch parameters, past meetings and phone numbers.
#include <gmock/gmock.h>
#include <polling.pb.h>
#include <response.pb.h>

#include <random>

#include "areas/meeting/launch_parameters.h"
#include "areas/meeting/meeting_history.h"
#include "areas/meeting/polls.h"
#include "areas/meeting/tele_conference.h"
#include "core/hub_core.h"
#include "model/meeting_item.h"
#include "platform/deployment.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"

namespace {

using namespace com::norvane::webapp::proto;
using NV_webservice::CQuroLaunchConfParameter;
using testing::ElementsAre;
using Text = Welm::CStringT;

struct LaunchParameterTest : StartedHost {
  HubCore hub;
  CQuroLaunchConfParameter parameters{&hub};
  CQuroLaunchConfParameter other{&hub};
};

TEST_F(LaunchParameterTest, AreWrittenAsOtherProcessesExpectThem) {
  Text text;
  ASSERT_TRUE(parameters.SerializeToBase64(text));
  EXPECT_EQ(text, "CAAwZngBoAEAsAEA4AEA6AEA8AEA0AIA2AIAgAMAkAMAugMA0AMA2AMA4AMA0AQA+AQAigUCEAA=");
}

TEST_F(LaunchParameterTest, ReachAnotherProcessOnEveryWay) {
  auto item = std::make_shared<CNVMeetingItem>(&hub);
  item->SetTopic("Plans");
  parameters.SetMeetingItem(item);
  CNVUserProfile profile;
  profile.SetName("Ann");
  profile.SetFirstName("stays behind");
  parameters.SetUserProfile(&profile);
  parameters.SetBoAssignData(Text("a\0b", 3));
  parameters.SetProxyServers("h", {{1, "p", 2, "user", "pw"}});
  parameters.SetRecordValue("si.spotid", "spot", "lcp.record.section.pt");
  parameters.SetJoinMeetingPolicy({{"k", "cut \xC3"}});  // in the middle of a letter
  parameters.SetAvatarUrlDomainWhiteList({"a.example"});
  parameters.SetNotesInfo({.flag = true, .dasDomain = "das", .extraText = "stays behind"});
  ServerDomainInfo domains;
  domains.webDomain = "w";
  domains.qdmDomain = "stays behind";
  parameters.SetServerDomainInfo(domains);

  using Write = bool (CQuroLaunchConfParameter::*)(Text&) const;
  using Read = bool (CQuroLaunchConfParameter::*)(const Text&);
  const std::pair<Write, Read> kWays[] = {
      {&CQuroLaunchConfParameter::SerializeToBase64, &CQuroLaunchConfParameter::ParseFromBase64},
      {&CQuroLaunchConfParameter::SerializeToCompressedBase64,
       &CQuroLaunchConfParameter::ParseFromCompressedBase64},
  };
  for (const auto& [write, read] : kWays) {
    CQuroLaunchConfParameter there(&hub);
    Text text;
    ASSERT_TRUE((parameters.*write)(text));
    ASSERT_TRUE((there.*read)(text));
    ASSERT_TRUE((there.*read)(text));  // what is known already grows, or stays
    EXPECT_EQ(there.GetMeetingItem()->GetTopic() + there.GetMeetingItem()->GetSpotId(),
              "Plansspot");
    EXPECT_EQ(there.GetUserProfile()->GetName() + there.GetUserProfile()->GetFirstName(), "Ann");
    EXPECT_EQ(there.GetBoAssignData(), Text("a\0b", 3));
    EXPECT_EQ(there.GetProxyServerMap().at("h").size(), 1u);
    EXPECT_EQ(there.GetProxyServerMap().at("h")[0].password, "pw");
    EXPECT_EQ(there.GetJoinMeetingPolicy().size(), 1u);
    std::vector<Text> list;
    there.GetAvatarUrlDomainWhiteList(list);
    EXPECT_THAT(list, ElementsAre("a.example", "a.example"));
    EXPECT_EQ(there.GetNotesInfo().dasDomain + there.GetNotesInfo().extraText, "das");
    EXPECT_EQ(there.GetServerDomainInfo().webDomain + there.GetServerDomainInfo().qdmDomain, "w");
  }
  EXPECT_FALSE(other.ParseFromBase64(""));
  EXPECT_FALSE(other.ParseFromCompressedBase64("CAAw"));
  Text text;
  EXPECT_FALSE(CQuroLaunchConfParameter(nullptr).SerializeToCompressedBase64(text));
}

TEST_F(LaunchParameterTest, CannotFillTheMemoryWithAShortText) {
  Text text;
  parameters.SetBoAssignData(Text(65 << 20, 'x'));
  ASSERT_TRUE(parameters.SerializeToCompressedBase64(text));
  EXPECT_LT(text.size(), 100000u);
  EXPECT_FALSE(other.ParseFromCompressedBase64(text));
}

TEST_F(LaunchParameterTest, KnowWhenTheMeetingHasToBeFetchedAgain) {
  TestClock clock;
  auto item = std::make_shared<CNVMeetingItem>();  // good for 30 seconds
  EXPECT_FALSE(parameters.IsMeetingItemStale());
  parameters.SetMeetingItem(item);
  clock.Advance(Welm::TimeDelta::FromSeconds(30));
  EXPECT_FALSE(parameters.IsMeetingItemStale());
  clock.Advance(Welm::TimeDelta::FromSeconds(1));
  EXPECT_TRUE(parameters.IsMeetingItemStale());
  item->SetMeetingField9(int64_t(1) << 39);
  EXPECT_FALSE(parameters.IsMeetingItemStale());
}

TEST_F(LaunchParameterTest, KeepValuesByKeyAndFlagsInOneNumber) {
  parameters.SetRecordValue("k", "one", "s1");
  parameters.SetRecordValue("k", "two", "s2");
  parameters.SetRecordValue("k", "three", "s1");
  Text value;
  EXPECT_TRUE(parameters.GetRecordValue("k", value, "s1"));
  EXPECT_EQ(value, "three");
  EXPECT_TRUE(parameters.RemoveRecordValue("k", "s1"));
  EXPECT_FALSE(parameters.FindRecordValue("k", value, "s1"));
  EXPECT_TRUE(parameters.FindRecordValue("k", value, "s2"));

  int32_t second = 0;
  parameters.SetFlags1And2(1, 1);
  parameters.SetFlag6(5);
  parameters.SetFlag6(0);
  EXPECT_EQ(parameters.GetFlags1And2(second), 2);
  EXPECT_EQ(second, 4);
  EXPECT_EQ(parameters.GetFlag0() + parameters.GetFlag6(), 0);

  EXPECT_FALSE(parameters.SetProxyServers("", {}));
  EXPECT_TRUE(parameters.SetProxyServers("a", {}));
  EXPECT_TRUE(parameters.SetProxyServers("b", {}));
  EXPECT_FALSE(parameters.HasProxyServers("a"));
}

TEST_F(LaunchParameterTest, AskEachServiceForALargePictureInItsOwnWay) {
  Welm::SetDeploymentForTesting(R"({"domains": {"production": ["quro.example"]},
      "avatars": {"social_network": "social.example", "identity_provider": "identity.example"}})");
  const struct {
    const char *url, *large;
  } kCases[] = {
      {"", ""},
      {"https://p.quro.example/a", "https://p.quro.example/a?type=large"},
      {"https://xquro.example/a", "https://xquro.example/a"},
      {"http://quro.example/a", "http://quro.example/a"},
      {"https://social.example/a", "https://social.example/a?type=large"},
      {"https://identity.example/a?s=1", "https://identity.example/a"},
      {"https://identity.example/a?type=large", "https://identity.example/a"},
  };
  CNVUserProfile profile;
  profile.SetName("Ann");
  for (const auto& c : kCases) {
    profile.SetPicUrl(c.url);
    parameters.FillFromUserProfile(&profile);
    EXPECT_EQ(parameters.GetUserBigPicUrl(), "") << "without an id";
    profile.SetId("u");
    parameters.FillFromUserProfile(&profile);
    EXPECT_EQ(parameters.GetUserBigPicUrl(), c.large);
    parameters.SetUserBigPicUrl("");
    profile.SetId("");
  }
}

TEST_F(LaunchParameterTest, ShowTheNoticeOfAMeeting) {
  const auto show = [&](const char* json, int32_t postMeeting) {
    parameters.SetRecordValue("mktNoticeClient", json, "lcp.record.section.pt");
    const MarketingNotice n = parameters.GetMarketingNotice(postMeeting);
    return n.noticeId + "|" + n.header + "|" + n.ctaLink + "|" + (n.customCta ? "custom" : "");
  };
  auto item = std::make_shared<CNVMeetingItem>();
  item->SetId("a/b");
  parameters.SetMeetingItem(item);
  EXPECT_EQ(show(R"({"b":{}, "a":{"noticeId":"1","inMeeting":{"header":"H","customCta":"true",
                    "ctaLink":"qonemextp"},"postMeeting":{"customCta":true}}})",
                 0),
            "1|H|qonemextp&mid=a%2Fb|");
  EXPECT_EQ(show(R"({"a":{"noticeId":"1","postMeeting":{"customCta":true}}})", 1), "1|||custom");
  for (const char* json : {"", "<", "[]", "{}", "{\"a\":1}", R"({"a":{"noticeId":"1"}})"}) {
    EXPECT_EQ(show(json, 0), "|||") << json;
  }
}

TEST(PastMeetings, AreReadWithTheirRecordingsAndFirstChat) {
  HistoryMeetingProto message;
  message.set_meetingid("m");
  message.set_kind(3);
  message.set_starttime("17");
  message.add_recordmeetings()->set_topic("r");
  message.add_meetingchats()->add_items()->set_send("Ann");
  message.add_meetingchats()->add_items()->set_send("Bob");
  message.mutable_participants()->add_invitees()->set_displayname("Ann");
  QMMeetingHistoryItem item;
  item.FillFromProto(message);
  EXPECT_EQ(item.GetMeetingKind(), -1);
  EXPECT_EQ(item.GetStartTime(), 17);
  EXPECT_EQ(item.GetRecordings().at(0).meetingId, "m");
  ASSERT_EQ(item.GetChatItems().size(), 1u);
  EXPECT_EQ(item.GetChatItems()[0].send, "Ann");
  EXPECT_EQ(item.GetInvitees().size(), 1u);

  item.SetMeetingNumber(5);
  EXPECT_EQ(item.GetEffectiveNumber(), 5);
  item.SetAlternateNumber(6);
  item.SetMeetingKindFromCode(8);
  QMMeetingHistoryItem copy;
  EXPECT_TRUE(copy.CopyFrom(&item));
  EXPECT_EQ(copy.GetEffectiveNumber() + copy.GetMeetingKind(), 14);
  EXPECT_FALSE(copy.CopyFrom(nullptr));

  copy.SetLocalRecordings({{.storeEntryId = 1}, {.storeEntryId = 2}});
  EXPECT_EQ(copy.RemoveLocalRecording(1), 0);
  EXPECT_EQ(copy.RemoveLocalRecording(1), -1);
  EXPECT_EQ(copy.GetLocalRecordings().size(), 1u);
}

TEST(PastMeetings, GiveTheirListsAsBytes) {
  QMMeetingHistoryItem item;
  HistorySummaryInfo summary;
  summary.summaryItems = {{.summary = "s", .firstInt64 = 3}};
  summary.nextSteps = {{.id = "1", .username = "Ann"}};
  item.SetSummary(summary);
  item.SetInvitees({{"Ann", "u1", "ann@example.com"}});
  item.ParseSummaryItems(item.SerializeSummaryItems());
  item.ParseNextSteps(item.SerializeNextSteps());
  item.ParseSummaryItems("\xff");
  EXPECT_EQ(item.GetSummary().summaryItems.size(), 2u);
  EXPECT_EQ(item.GetSummary().summaryItems[1].firstInt64, 3);
  EXPECT_EQ(item.GetSummary().nextSteps.at(1).username, "Ann");

  item.ParseInvitees(item.SerializeInvitees());
  item.ParseInvitees("");
  ASSERT_EQ(item.GetInvitees().size(), 1u);
  EXPECT_EQ(item.GetInvitees()[0].displayName + item.GetInvitees()[0].email, "Ann");
  item.ParseInvitees("\xff");
  EXPECT_TRUE(item.GetInvitees().empty());
}

TEST(TeleConferences, KeepANumberWithoutTollUntilAnotherComes) {
  CQuroTeleConfResult result;
  CreateTeleConfResult message;
  const auto all = [&] {
    int32_t code;
    Text toll, free;
    result.GetResult(code, toll, free);
    return std::to_string(code) + "|" + toll + "|" + free;
  };
  EXPECT_EQ(all(), "-1||");
  message.set_tollcallinnumbers("1");
  message.set_tollfreecallinnumber("2");
  EXPECT_TRUE(result.ParseFromBuffer(message.SerializeAsString()));
  EXPECT_EQ(all(), "0|1|2");
  message.Clear();
  message.set_int32value1(4);
  EXPECT_TRUE(result.ParseFromBuffer(message.SerializeAsString()));
  EXPECT_EQ(all(), "4||2");
  EXPECT_FALSE(result.ParseFromBuffer(""));
  EXPECT_EQ(all(), "-1||2");

  CQuroTeleConfParams params;
  TeleConfParams bridges;
  bridges.add_bridges()->add_tollcallinnumbers("1");
  bridges.add_bridges()->set_address("a");
  std::vector<TeleConfBridgeEntry> entries;
  EXPECT_TRUE(params.ParseFromBuffer(bridges.SerializeAsString()));
  params.GetBridges(entries);
  ASSERT_EQ(entries.size(), 2u);
  EXPECT_EQ(entries[0].tollCallInNumbers.at(0) + entries[1].address, "1a");
  EXPECT_FALSE(params.ParseFromBuffer(""));
  params.GetBridges(entries);
  EXPECT_TRUE(entries.empty());
}

/// Bytes from elsewhere may be anything, and mostly they are nearly right.
TEST_F(LaunchParameterTest, WithstandDamagedBytesAsAllOthersDo) {
  auto item = std::make_shared<CNVMeetingItem>();
  item->SetTopic("Plans");
  parameters.SetMeetingItem(item);
  parameters.SetProxyServers("h", {{1, "p", 2, "user", "pw"}});
  std::string launch;
  ASSERT_TRUE(parameters.SerializeToBuffer(launch));
  SubmitPollingProto answers;
  answers.add_questions()->set_questionid("q");
  answers.mutable_questions(0)->add_subanswers()->add_optionid("a");
  PollingProto definition;
  definition.add_questions()->set_questionid("q");
  definition.mutable_questions(0)->add_subquestions()->set_questionid("q1");
  HistoryMeetingProto history;
  history.add_meetingchats()->add_items()->set_data("d");

  std::mt19937 random(1);
  const auto damaged = [&](std::string bytes) {
    for (int i = 0; i < 3 && !bytes.empty(); ++i) bytes[random() % bytes.size()] = char(random());
    return bytes.substr(0, random() % (bytes.size() + 1));
  };
  for (int i = 0; i < 3000; ++i) {
    CQuroLaunchConfParameter read(&hub);
    if (read.ParseFromBuffer(damaged(launch))) read.SerializeToBuffer(launch);
    launch.resize(std::min<size_t>(launch.size(), 2000));

    PollingProto poll;
    poll.ParsePartialFromString(damaged(definition.SerializeAsString()));
    CQuroPollingDoc document(poll);
    const std::string submission = damaged(answers.SerializeAsString());
    document.AddSubmission(submission);
    document.RestoreMyAnswers(submission);
    document.ApplyPollingResult(submission);
    std::string bytes;
    document.SerializeMyAnswers(bytes);

    HistoryMeetingProto past;
    past.ParsePartialFromString(damaged(history.SerializeAsString()));
    QMMeetingHistoryItem pastMeeting;
    pastMeeting.FillFromProto(past);
    pastMeeting.ParseNextSteps(submission);
    pastMeeting.ParseInvitees(submission);
  }
}

}  // namespace
