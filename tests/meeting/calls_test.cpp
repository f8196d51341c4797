// Every call about meetings: what leaves, and what the host hears of the answer.
#include <gmock/gmock.h>
#include <polling.pb.h>
#include <response.pb.h>

#include <regex>

#include "biz/meeting_time.h"
#include "platform/capabilities.h"
#include "platform/machine.h"
#include "platform/stores.h"
#include "qWebService/request_client_side.h"
#include "tests/meeting/meeting_host.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"
#include "tests/support/written_request.h"

namespace {

using com::norvane::webapp::proto::PollingResponse;
using com::norvane::webapp::proto::Response;
using testing::ElementsAreArray;
using Text = Welm::CStringT;

template <class Message = Response, class Fill>
std::string Body(Fill fill) {
  Message message;
  message.set_result(0);
  fill(message);
  return message.SerializeAsString();
}

std::string WithMeeting(const char* topic) {
  return Body([&](Response& r) {
    r.mutable_meeting()->set_topic(topic);
    r.mutable_meeting()->set_meetingnumber(201);
  });
}

struct Recording : IRecording {
  void SetFirstValue(int64_t value) override { first = value; }
  int64_t GetFirstValue() const override { return first; }
  void SetTopic(const Text& text) override { topic = text; }
  Text GetTopic() const override { return topic; }
  void SetSecondValue(int64_t value) override { second = value; }
  int64_t GetSecondValue() const override { return second; }
  void SetNumber(int32_t) override {}
  Text GetLocation() const override { return location; }
  void SetRecordingUrl(const Text& value) override { url = value; }
  void SetShareSettingUrl(const Text&) override {}
  void SetShareLinkUrl(const Text&) override {}
  void SetPassCode(const Text&) override {}
  void SetFlag(bool) override {}
  void SetInCloud(bool on) override { isInCloud = on; }
  bool IsInCloud() const override { return isInCloud; }
  void SetClientFrameUrl(const Text&) override {}
  void SetThumbnailUrl(const Text& value) override { thumbnail = value; }
  void SetThumbnailValue(int64_t) override {}
  void SetId(const Text& value) override { id = value; }
  Text GetId() const override { return id; }
  int32_t GetState() const override { return state; }
  void SetPendingRequestId(const Text& value) override { pending = value; }
  Text GetPendingRequestId() const override { return pending; }

  int64_t first = 0, second = 0;
  int32_t state = 0;
  bool isInCloud = false;
  Text topic, location, url, thumbnail, id, pending;
};

struct RecordingStore : IRecordingStore {
  IRecording* Create() override {
    return recordings.emplace_back(std::make_unique<Recording>()).get();
  }
  uint32_t GetCount() const override { return uint32_t(recordings.size()); }
  IRecording* GetAt(uint32_t index) override { return recordings[index].get(); }
  IRecording* FindByKey(int64_t key) override {
    return key < int64_t(recordings.size()) ? recordings[key].get() : nullptr;
  }
  int64_t FindKey(int64_t, int64_t) override { return 0; }
  std::vector<std::unique_ptr<Recording>> recordings;
};

class MeetingCalls : public StartedHost {
 protected:
  using Call = std::function<bool(Text& id)>;

  MeetingCalls() {
    core.sinks.Add(&host);
    core.meetingAppSink = &host;
    core.context.m_pAppInstance = &host;
    core.context.SetWebServer(web.Url());
    core.user.pollingServer = web.Url();
    Welm::SetQuroAppPropData(IRecordingStore::kClientDataKind, &store);
    side.AfterInit();
  }
  ~MeetingCalls() override {
    side.BeforeTerm();
    Welm::SetQuroAppPropData(IRecordingStore::kClientDataKind, nullptr);
  }

  /// What is under way, without the server's address and without signatures.
  std::string Sent() {
    std::string text;
    core.client->VisitRunningRequests([&](auto& request) {
      text = Written(core.context, request);
      return true;
    });
    if (const size_t at = text.find(web.Url()); at != text.npos) text.erase(at, web.Url().size());
    return std::regex_replace(text, std::regex("<(QM-IM[SP]): [^>]*>"), "<$1>");
  }

  std::vector<std::string> HearResult() {
    const auto isResult = [](const std::string& note) {
      return note.find("Done(") != note.npos || note.find("Result(") != note.npos;
    };
    const auto end = std::chrono::steady_clock::now() + std::chrono::seconds(60);
    while (std::ranges::none_of(host.Notes(), isResult)) {
      if (std::chrono::steady_clock::now() > end) return {"nothing"};
      side.OnIdle(Welm::Time::Now());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    return host.TakeNotes();
  }

  struct Case {
    Call call;
    std::string written;
    std::string reply;
    std::vector<std::string> heard;
  };
  void Expect(const std::vector<Case>& cases) {
    for (const Case& c : cases) {
      SCOPED_TRACE(c.written);
      web.On("", {.body = c.reply});
      Text id;
      ASSERT_TRUE(c.call(id));
      EXPECT_EQ(Sent(), c.written);
      EXPECT_THAT(HearResult(), ElementsAreArray(c.heard));
    }
  }

  WebService web;
  RecordingStore store;
  MeetingHost host;
  HubCore core;
  RequestClientSide side{core};
  MeetingFaces api{core};
};

TEST_F(MeetingCalls, ListScheduleChangeAndEndMeetings) {
  CNVMeetingItem item;
  item.SetMeetingField20(3);
  item.SetMeetingField173(1);
  item.SetOccurrence({1700000000});
  item.SetClientSource("cs");
  item.SetRequestSource("OutlookPlugin");
  item.SetRequestContextString("de");
  core.context.m_opV = "2";
  const std::string list = Body([](Response& r) {
    for (const char* topic : {"a", "b"}) r.mutable_meetings()->add_meetings()->set_topic(topic);
  });
  const std::string series = Body([](Response& r) {
    r.mutable_meeting()->set_topic("a");
    r.mutable_meeting()->set_int32value20(3);
    r.mutable_meetings()->add_meetings()->set_topic("a1");
    r.mutable_profile()->set_id("u1");
    r.mutable_profile()->set_vanityurl("v");
  });
  const std::string joinable = Body([](Response& r) {
    r.mutable_meetings()->add_meetings()->set_topic("incomplete");
    auto& meeting = *r.mutable_meetings()->add_meetings();
    meeting.set_topic("a");
    meeting.set_id("i");
    meeting.set_meetingnumber(1);
    meeting.set_pingserver("p");
    meeting.set_token("t");
  });
  const DeleteMeetingParams_s deletion{.meetingNumber = 77,
                                       .occurrence = 5,
                                       .meetingMasterEventId = "e",
                                       .originTag = "uidelete",
                                       .clientSource = "cs",
                                       .requestSource = "OutlookPlugin"};

  Expect({
      {[&](Text& id) { return api.ListMeeting(1000, 2000, id, 0, kOnlyFixedTime, "t", "s"); },
       "POST /conf/list "
       "[cv=6.1 (2)&endTime=2000&onlyFixTime=true&pageSize=500&startTime=1000] <QM-SRC: s>",
       list,
       {"OnListMeetingDone(0, ['a' 'b'], 2, 1, t)"}},
      {[&](Text& id) { return api.ListMeeting(1000, 1000, id, 1, 3, "", ""); },
       "POST /conf/list [cv=6.1 (2)&pageSize=500&startTime=1000]",
       Body([](Response& r) {
         r.set_result(7);
         r.mutable_meetings()->set_meetingcount(9);
       }),
       {"OnRequestIssue(4, 7)", "OnListMeetingDone(7, [], 9, 0, )"}},
      {[&](Text& id) {
         return api.ListChannelMeeting(-1, id, "c", 5, "u", 0, kOnlyWithoutTime, "");
       },
       "POST /conf/cm "
       "[channelId=c&channelType=1&cv=6.1 (2)&onlyNoFixTime=true&pageSize=500&userId=u]",
       list,
       {"OnListChannelMeetingDone(0, ['a' 'b'], 2, 2)"}},
      {[&](Text& id) { return api.PreSchedule(2, id); },
       "POST /conf/pre [cnt=2&cv=6.1 (2)]",
       joinable,
       {"OnPreScheduleDone(0, ['a'])"}},
      {[&](Text& id) { return api.EndMeeting("1,2", id); },
       "POST /conf/end [cv=6.1 (2)&ids=1,2]",
       Body([](Response&) {}),
       {"OnEndMeetingDone(0)"}},
      {[&](Text& id) {
         const bool isSent = api.DeleteMeeting(id, deletion);
         EXPECT_TRUE(api.IsUIDeleteMeetingReqPending(77, 5));
         EXPECT_FALSE(api.IsUIDeleteMeetingReqPending(77, 0));
         return isSent;
       },
       "POST /conf/d "
       "[cv=6.1 (2)&id=77&meetingMasterEventId=e&occurrence=5&op_v=2] "
       "<x-qm-client-src: cs> <QM-SRC: OutlookPlugin>",
       WithMeeting("a"),
       {"OnDeleteMeetingDone(0, 201, uidelete, 5)", "OnDeleteMeetingRecordDone(0, 201, 5)"}},
      {[&](Text& id) { return api.DeleteMeetingByNumber(id, {.meetingNumber = 77}); },
       "POST /conf/pd [cv=6.1 (2)&mn=77]",
       Body([](Response&) {}),
       {"OnRequestIssue(4, 0)", "OnDeleteMeetingDone(0, 0, , 0)",
        "OnDeleteMeetingRecordDone(0, 77, 0)"}},
  });
  EXPECT_FALSE(api.IsUIDeleteMeetingReqPending(77, 5));

  // The meeting itself is the body.
  const auto address = [&] {
    const std::string sent = Sent();
    return std::regex_replace(sent, std::regex(" [0-9a-f]{20,}"), " …");
  };
  Text id;
  web.On("", {.body = series});
  ASSERT_TRUE(api.ScheduleMeeting(&item, "Europe/Paris", id));
  EXPECT_EQ(item.GetTimezone(), "Europe/Paris");
  EXPECT_EQ(address(),
            "POST /conf/c?cv=6.1%20%282%29&tz=Europe%2FParis … <QM-SRC: OutlookPlugin> "
            "<x-qm-client-src: cs> <Accept-Language: de>");
  EXPECT_THAT(HearResult(), testing::ElementsAre("OnUserInfoRecordChanged(u1, 1, v)",
                                                 "OnScheduleMeetingDone(0, 'a', 1, 0, )"));
  item.SetTimezone("");
  ASSERT_TRUE(api.EditMeeting(&item, "Europe/Paris", id));
  EXPECT_EQ(item.GetTimezone(), "Europe/Paris");
  EXPECT_EQ(address(),
            "POST /conf/u?cv=6.1%20%282%29&tz=Europe%2FParis&responseToSingleOccurrence=true&"
            "occurrence=1700000000 … <QM-SRC: OutlookPlugin> <x-qm-client-src: cs> "
            "<Accept-Language: de>");
  EXPECT_THAT(HearResult(), testing::ElementsAre("OnUserInfoRecordChanged(u1, 1, v)",
                                                 "OnEditMeetingDone(0, 'a', 1, 0, )"));

  web.On("", {.body = std::string("\x08\0\x12\x01x", 5)});
  ASSERT_TRUE(api.ScheduleMeeting(&item, "", id));
  EXPECT_THAT(HearResult(),
              testing::ElementsAre("OnRequestIssue(5, 0)",
                                   "OnScheduleMeetingDone(5002, no meeting, 0, 1, x)"));
  ASSERT_TRUE(api.EditMeeting(&item, "", id));
  EXPECT_THAT(HearResult(), testing::ElementsAre("OnRequestIssue(5, 0)",
                                                 "OnEditMeetingDone(0, no meeting, 0, 1, x)"));

  EXPECT_FALSE(api.ListMeeting(-1, 5, id, 0, 0, "", ""));
  EXPECT_FALSE(api.ScheduleMeeting(nullptr, "", id));
  EXPECT_FALSE(api.EditMeeting(nullptr, "", id));
  EXPECT_FALSE(api.EndMeeting("", id));
  EXPECT_FALSE(api.DeleteMeeting(id, {}));
}

TEST_F(MeetingCalls, ADeletionIsPendingAlsoWhileItWaitsForASession) {
  core.session.SetMemo(kWebSessionMemo, "old");
  core.EmitRequestToRefreshSessionID = [] { return true; };
  web.On("", {.body = Body([](Response& r) { r.set_result(201); })});
  Text id;
  ASSERT_TRUE(api.DeleteMeeting(id, {.meetingNumber = 77, .originTag = "UIDelete"}));
  while (!Sent().empty()) side.OnIdle(Welm::Time::Now());
  EXPECT_TRUE(api.IsUIDeleteMeetingReqPending(77, 0));
  EXPECT_TRUE(api.IsUIDeleteMeetingReqPending(77, 0)) << "it goes on waiting";
  EXPECT_FALSE(api.IsUIDeleteMeetingReqPending(78, 0));
}

TEST_F(MeetingCalls, ServersOfTheOlderWayDontSeeANewCapability) {
  CNVMeetingItem item;
  Text id;
  const auto capabilities = [&] {
    Text value;
    core.client->VisitRunningRequests([&](auto& request) {
      for (const auto& header : request.GetRequestInfo().headers) {
        if (header.name == "QM-CAP") value += header.value + ";";
      }
      return true;
    });
    HearResult();
    return value;
  };
  qNetUtils_InitClientCapCurrent(0x12B);
  ASSERT_TRUE(api.ScheduleMeeting(&item, "", id));
  EXPECT_EQ(capabilities(), "12B;");
  item.SetClientCapBit8(0);
  ASSERT_TRUE(api.ScheduleMeeting(&item, "", id));
  EXPECT_EQ(capabilities(), "02B;");
  qNetUtils_UnitDefaultClientCap();
}

TEST_F(MeetingCalls, AskAboutAMeetingAndThoseInIt) {
  JoinMeetingParams_s byNumber, bySpot;
  byNumber.meetingId = "m1";
  byNumber.meetingNumber = 5;
  byNumber.password = "p";
  byNumber.trackingId = "t/1";
  byNumber.gatewayMode = "1";
  byNumber.rf = 3;
  bySpot = byNumber;
  bySpot.spotId = "s";
  bySpot.dspc = "d";
  bySpot.gatewayMode = "true";
  bySpot.needWebCheckDLP = bySpot.differsFromWebUser = bySpot.finalJoin = 1;
  bySpot.cfm = 2;
  bySpot.rf = 0;
  Expect({
      {[&](Text& id) { return api.GetMeetingObject("i", "5", id); },
       "POST /conf/r [cv=6.1 (2)&id=i]",
       WithMeeting("a"),
       {"OnGetMeetingObjectDone(0, 'a', 10)"}},
      {[&](Text& id) { return api.MeetingStatusCheck("m-1", id) && id == "m-1"; },
       "POST /conf/sc [cv=6.1 (2)&deviceId=guid-1&id={id}]",
       WithMeeting("a"),
       {"OnMeetingStatusCheckDone(0, m-1, m-1)"}},
      {[&](Text& id) { return api.StartMeeting("i", id); },
       "POST /conf/s [cv=6.1 (2)&id=i]",
       WithMeeting("a"),
       {"OnStartMeetingDone(0, 'a')"}},
      {[&](Text& id) { return api.GetUserInfo("u", id); },
       "POST /profile/r [cv=6.1 (2)&id=u]",
       Body([](Response& r) { r.mutable_profile()->set_name("Ann"); }),
       {"OnGetUserInfoDone(0, Ann)"}},
      {[&](Text& id) { return api.GetMeetingStatus(byNumber, id); },
       "POST /conf/gw/vsdk [clientUserSameAsWebUser=1&cv=6.1 (2)&deviceId=guid-1&id=m1&mn=5&"
       "needWebCheckDLP=0&pwd=p] <QM-RF: 3>",
       WithMeeting("a"),
       {"OnGetMeetingStatusDone(0, 'a')"}},
      {[&](Text& id) { return api.GetMeetingStatus(bySpot, id); },
       "POST /conf/rs [clientUserSameAsWebUser=0&cv=6.1 (2)&deviceId=guid-1&joinType=finalType&"
       "needWebCheckDLP=1&qm_cfm=2&si=s]",
       Body([](Response& r) { r.set_result(8); }),
       {"OnGetMeetingStatusDone(8, no meeting)"}},
  });
  EXPECT_NE(web.Requests("/conf/rs").at(0).Header("Cookie").find("_QM_MTG_TRACK_ID=t%2F1"),
            std::string::npos);
}

TEST_F(MeetingCalls, ReadWhatStandsInTheWayOfAMeeting) {
  web.On("", {.body = Body([](Response& r) {
                r.set_result(3);
                const std::pair<const char*, const char*> kOptions[] = {
                    {"tw_name", "tw_en"},
                    {"show_privacy_window", "1"},
                    {"external_url", "https://e.example"},
                    {"minimum_version", "6"}};
                for (const auto& [key, value] : kOptions) {
                  r.add_keyvaloptions54()->set_key(key);
                  r.mutable_keyvaloptions54()->rbegin()->set_val(value);
                }
                r.add_keyvaloptions63()->set_key("without the rest");
                r.mutable_ipinfo()->set_country("NL");
                r.mutable_readableerrorresp()->set_title("No");
                r.mutable_readableerrorresp()->set_link("https://elsewhere.example/");
              })});
  Text id;
  ASSERT_TRUE(api.GetMeetingStatus({.meetingId = "i"}, id));
  HearResult();
  const MeetingStatusInfo_s& info = host.status;
  EXPECT_EQ(info.country + info.minimumVersion + info.externalUrl + info.errorTitle,
            "NL6https://e.exampleNo");
  EXPECT_EQ(info.showPrivacyWindow, 1);
  EXPECT_EQ(info.twFlag, 0);
  EXPECT_EQ(info.errorLink, "");
  EXPECT_TRUE(info.extraOptions.empty());
  EXPECT_EQ(info.connectionInfo.valid, 1);
}

TEST_F(MeetingCalls, ShowASealedIdToServersThatWantOneAndGiveUpAfterFourReplies) {
  constexpr int32_t kSealedIdWanted = 210;
  web.On("", {.body = Body([](Response& r) {
                r.set_result(kSealedIdWanted);
                r.set_cid2pubkey("no key");
              })});
  Text id;
  ASSERT_TRUE(api.GetMeetingStatus({.meetingId = "i"}, id));
  EXPECT_THAT(HearResult(), testing::ElementsAre("OnGetMeetingStatusDone(5006, no meeting)"));
  EXPECT_EQ(web.Requests("/conf/rs").size(), 4u);
  EXPECT_EQ(core.context.m_tnsPublicKey, "no key");
}

TEST_F(MeetingCalls, KeepRecordingsInStep) {
  store.Create();
  Recording& local = *store.recordings[0];
  local.first = 7;
  local.second = 5;
  local.topic = "T";
  local.location = "a%20b";
  local.id = "r1";
  const std::string body = "621a0a180a016d1202706318072088272a015432036120624a027231";
  Expect({
      {[&](Text& id) { return api.SyncLocalRec2Web(id) && local.pending == id; },
       "POST /proto/recording/local/add " + body,
       Body([](Response&) {}),
       {"OnSyncLocalRecordingsDone(0)"}},
  });
  Text id;
  EXPECT_FALSE(api.SyncLocalRec2Web(id));
  EXPECT_FALSE(api.DelLocalRecFrmWeb(id, 0));
  EXPECT_FALSE(api.DelLocalRecFrmWeb(id, 9));
  local.pending.clear();
  Expect({
      {[&](Text& id) { return api.DelLocalRecFrmWeb(id, 0); },
       "POST /proto/recording/local/del " + body,
       Body([](Response&) {}),
       {"OnDeleteLocalRecordingDone(0)"}},
      {[&](Text& id) { return api.ListRecording(id, "s"); },
       "POST /recording/list [cv=6.1 (2)&needThumbnail=true] <QM-SRC: s>",
       Body([](Response& r) {
         auto& recording = *r.mutable_recordings()->add_meetings();
         recording.set_topic("cloud");
         recording.mutable_thumbnail()->set_url("t");
       }),
       {"OnListRecordingDone(0, 1)"}},
  });
  EXPECT_EQ(store.recordings[1]->topic + store.recordings[1]->thumbnail, "cloudt");
  EXPECT_TRUE(store.recordings[1]->isInCloud);

  // The host may leave while it is asked, and tells no more of the machine then.
  host.asked = [&] { core.context.m_pAppInstance = nullptr; };
  local.pending.clear();
  Expect({{[&](Text& id) { return api.SyncLocalRec2Web(id); },
           "POST /proto/recording/local/add "
           "62190a170a001202706318072088272a015432036120624a027231",
           Body([](Response&) {}),
           {"OnSyncLocalRecordingsDone(0)"}}});

  // One request carries 50, and one that doesn't leave marks none.
  for (int i = 0; i < 60; ++i) store.Create();
  const auto countPending = [&] {
    return std::ranges::count_if(store.recordings, [](auto& r) { return !r->pending.empty(); });
  };
  local.state = 1;
  local.pending.clear();
  const auto client = std::exchange(core.client, nullptr);
  EXPECT_FALSE(api.SyncLocalRec2Web(id));
  EXPECT_EQ(countPending(), 0);
  core.client = client;
  EXPECT_TRUE(api.SyncLocalRec2Web(id));
  EXPECT_EQ(countPending(), 50);
  EXPECT_TRUE(api.SyncLocalRec2Web(id));
  EXPECT_EQ(countPending(), 60);
}

TEST_F(MeetingCalls, ShareToRoomsAndPairWithMeetings) {
  const std::string key = Body([](Response& r) {
    r.set_qhkey("k");
    r.set_qhkeychars("kc");
    r.set_servertime(9);
    r.mutable_profile()->mutable_qhencfordirectshare()->set_aeskey("a");
    r.mutable_profile()->set_roomlimitedtoken("t");
  });
  const auto room = [](bool isEncrypted) {
    return Body([&](Response& r) {
      auto& profile = *r.mutable_profile();
      profile.set_roomaddr("10.0.0.1");
      profile.set_boolvalue91(isEncrypted);
      profile.mutable_qhencfordirectshare()->set_aeskey("a");
      profile.mutable_qhencfordirectshare()->set_aesiv("i");
      for (const char* jid : {"j1", "j2"}) {
        profile.add_keyvaloptions67()->set_key("room_jid");
        profile.mutable_keyvaloptions67()->rbegin()->set_val(jid);
      }
    });
  };
  const std::string breakoutRooms = Body([](Response& r) {
    r.set_result(6);
    auto& rooms = *r.mutable_preassignbolist();
    rooms.add_preassignboitems()->set_boname("one");
    rooms.add_preassignboitems()->add_email("ann@example.com");
  });
  Expect({
      {[&](Text& id) { return api.QuroPresence_GetRoomAddr("1234", id, 1); },
       "POST /qp/share/getip?cv=6.1%20%282%29 520c080312004204313233344801",
       room(true),
       {"OnGetRoomAddrDone(0, 10.0.0.1, a, j2)"}},
      {[&](Text& id) { return api.QuroPresence_GetRoomAddr("1234", id, 0); },
       "POST /qp/share/getip?cv=6.1%20%282%29 520c080312004204313233344800",
       room(false),
       {"OnGetRoomAddrDone(0, 10.0.0.1, , j2)"}},
      {[&](Text& id) { return api.QuroPresence_GetSecurityKey(id, 0); },
       "POST /qp/share/getskey?isSupport8BitShareKey=false [cv=6.1 (2)]",
       key,
       {"OnGetSecurityKeyDone(0, k, kc, a, t, 9)"}},
      {[&](Text& id) { return api.DirectShare_DeleteParingCode(id); },
       "POST /qp/share/delskey [cv=6.1 (2)]",
       Body([](Response&) {}),
       {"OnDeletePairingCodeDone(0)"}},
      {[&](Text& id) { return api.DirectShare_BindParingCodeWithMeeting("12", 5, id); },
       "POST /qp/share/skey2num?cv=6.1%20%282%29 520a08031200180542023132",
       Body([](Response&) {}),
       {"OnBindPairingCodeDone(0)"}},
      {[&](Text& id) {
         QHInfosData info;
         info.field1 = 4;
         return api.QuroPresence_UpdateInfo(info, id);
       },
       "POST /qp/info/update?cv=6.1%20%282%29 5a020804",
       Body([](Response&) {}),
       {"OnUpdateRoomInfoDone(0)"}},
      {[&](Text& id) { return api.PairingCode(5, "c", "", id); },
       "POST /conf/pairing [cv=6.1 (2)&id=5&pairing_code=c]",
       Body([](Response&) {}),
       {"OnPairingCodeDone(0)"}},
      {[&](Text& id) { return api.VerifyHostKey(5, "h", id, "im"); },
       "POST /conf/hk [cv=6.1 (2)&hk=h&id=5] <QM-IMK: 5> <QM-IMS> <QM-IMP>",
       WithMeeting("a"),
       {"OnVerifyHostKeyDone(0, 'a')"}},
      {[&](Text& id) { return api.ServiceAccountGetAccessToken("t", "r@example.com", id); },
       "POST /quropresence/token?cv=6.1%20%282%29 [roomEmail=r@example.com&tk=t]",
       Body([](Response&) {}),
       {"OnServiceAccountTokenDone(0, , 3300)"}},
      {[&](Text&) { return api.BoPreAssignInfo(web.Url("/rooms"), "5", "u"); },
       "POST /rooms [mn=5&utk=u]",
       breakoutRooms,
       {"OnRequestIssue(4, 6)", "OnBoPreAssignInfoDone(6, one:0 :1 )"}},
  });
  Text id;
  EXPECT_FALSE(api.QuroPresence_GetRoomAddr("", id, 1));
  EXPECT_FALSE(api.PairingCode(0, "c", "", id));
  EXPECT_FALSE(api.VerifyHostKey(5, "", id, ""));
  ASSERT_TRUE(api.RequestVersionFile());
  EXPECT_EQ(Sent().substr(0, 16), "GET /version.txt");
}

TEST_F(MeetingCalls, TellServersWhatHappensInAMeeting) {
  ConfNotifyParams_s notice{.mn = "5", .imKey = "im", .trackId = "t", .imak = "k", .cams = 2};
  const SMSCodeParams_s code{.mn = "5", .pn = "555", .imKey = "im", .scode = "1"};
  Text system;
  bool is64Bit;
  Welm::GetOSVersion(system, is64Bit);
  Expect({
      {[&](Text& id) { return api.ConfNotify(notice, id); },
       "POST /conf/notify [cams=2&cv=6.1 (2)&deviceType=Mac&mics=0&mn=5&nets=0&osVersion=" +
           system + "&spks=0] <imak: k> <QM-IMK: 5> <QM-IMS> <QM-IMP>",
       Body([](Response&) {}),
       {"OnConfNotifyDone(0)"}},
      {[&](Text& id) {
         return api.UpdateMeetingTopic({.mn = "5", .imKey = "im", .topic = "New"}, id);
       },
       "POST /conf/uim [cv=6.1 (2)&mn=5&topic=New] <QM-IMK: 5> <QM-IMS> <QM-IMP>",
       Body([](Response&) {}),
       {"OnUpdateMeetingTopicDone(0)"}},
      {[&](Text& id) { return api.ReqSMSVerifyCode(code, id); },
       "POST /conf/sendsms [cv=6.1 (2)&mn=5&pn=555] <QM-IMK: 5> <QM-IMS> <QM-IMP>",
       Body([](Response& r) { r.set_result(9); }),
       {"OnReqSMSVerifyCodeDone(9, no meeting)"}},
      {[&](Text& id) { return api.VerifySMSCode(code, id); },
       "POST /conf/verifysms [cv=6.1 (2)&mn=5&pn=555&scode=1] "
       "<QM-IMK: 5> <QM-IMS> <QM-IMP>",
       WithMeeting("a"),
       {"OnVerifySMSCodeDone(0, 'a')"}},
  });
}

TEST_F(MeetingCalls, RunPollsAndPanels) {
  CQuroMeetAppWebAPI& app = static_cast<CQuroMeetAppWebAPI&>(*api.GetMeetAppWebAPI());
  const std::string done = Body<PollingResponse>([](PollingResponse& r) {
    r.set_pollingid("p1");
    r.set_errormessage("unused");
    r.mutable_pollingresult()->set_livepollingreporturl("report");
  });
  const std::string polls = Body<PollingResponse>([](PollingResponse& r) {
    r.add_pollings()->set_pollingname("Lunch");
    r.set_secondint(4);
  });
  const std::string jid = Body([](Response& r) { r.set_jid("j"); });
  const auto poll = app.CreatePollingDoc();
  using Action = bool (CQuroMeetAppWebAPI::*)(const Text&, const Welm::CSensitiveStringT&,
                                              const Welm::CSensitiveStringT&, Text&);
  const struct {
    Action action;
    const char *path, *heard;
  } kActions[] = {
      {&CQuroMeetAppWebAPI::StartPoll, "start", "0, 0, p1, , "},
      {&CQuroMeetAppWebAPI::EndPoll, "end", "0, 1, p1, report, "},
      {&CQuroMeetAppWebAPI::SharePoll, "share", "0, 3, p1, , "},
      {&CQuroMeetAppWebAPI::StopSharePoll, "stopshare", "0, 4, p1, , "},
      {&CQuroMeetAppWebAPI::ReopenPoll, "reopen", "0, 5, p1, , "},
  };
  for (const auto& c : kActions) {
    Expect({{[&](Text& id) { return (app.*c.action)("p1", "t", "u", id); },
             "POST /polling/" + std::string(c.path) + " [cv=6.1 (2)&pid=p1&tk=t&utk=u]",
             done,
             {"OnPollActionResult(" + std::string(c.heard) + ")"}}});
  }
  Expect({
      {[&](Text& id) { return app.FetchPoll({.tk = "t", .secret = "s"}, id); },
       "POST /polling/fetch [cv=6.1 (2)&mmrSupportQuiz=0&secret=s&tk=t]",
       polls,
       {"OnFetchPollResult(0, Lunch , 50, 4, 10, 0)"}},
      {[&](Text& id) { return app.PollGetSecret({.tk = "t", .secret = "unused"}, id); },
       "POST /polling/getSecret [cv=6.1 (2)&tk=t]",
       Body<PollingResponse>([](PollingResponse& r) { r.set_pollingsecret("s"); }),
       {"OnGetPollSecretResult(0, s)"}},
      {[&](Text& id) { return app.SubmitPoll("", "t&", "u", poll.get(), id); },
       "POST /polling/submit?tk=t%26&cuuid=guid-1",
       done,
       {"OnPollActionResult(0, 2, p1, , )"}},
      {[&](Text& id) { return app.DuplicatePoll("a/b", "c%2B", "t", "u", 1, id); },
       "POST /client/rest/poll/duplicate_poll/a%2Fb/c%2B?addToLibrary=true [cv=6.1 (2)&tk=t&utk=u]",
       R"({"status":true})",
       {"OnPollActionResult(0, 6, , , )"}},
      {[&](Text& id) { return app.DeletePoll("a%2B", "c", "t", "u", 0, id); },
       "POST /client/rest/poll/delete_poll/a%2B/c?isSavedPoll=false [cv=6.1 (2)&tk=t&utk=u]",
       R"({"status":false})",
       {"OnPollActionResult(-1, 7, , , )"}},
      {[&](Text& id) { return app.PracticeSession(5, "a@b", id); },
       "POST /conf/practice?cv=6.1%20%282%29&id=5&email=a%40b",
       WithMeeting("a"),
       {"OnPracticeSessionResult(0, 201)"}},
      {[&](Text& id) { return app.ExpelAttendee("w", "t", id); },
       "POST /conf/expel [cv=6.1 (2)&tk=t&wjid=w]",
       jid,
       {"OnExpelAttendeeResult(0, j)"}},
      {[&](Text& id) { return app.PromotePanelist("w", "t", "m", id, 2); },
       "POST /conf/promote [bksg=1&cv=6.1 (2)&mtk=m&tk=t&wjid=w]",
       jid,
       {"OnPromotePanelistResult(0, j)"}},
      {[&](Text& id) { return app.DePromotePanelist("w", "t", "m", id); },
       "POST /conf/depromote [cv=6.1 (2)&mtk=m&tk=t&wjid=w]",
       jid,
       {"OnDePromotePanelistResult(0, j)"}},
      {[&](Text& id) { return app.BindConfKeyValue("", 5, "k", "v", id); },
       "POST /conf/uext [cv=6.1 (2)&ikey=k&ivalue=v&mn=5]",
       Body([](Response&) {}),
       {"OnBindConfKeyValueResult(0)"}},
  });

  Text id;
  EXPECT_FALSE(app.BindConfKeyValue("", 0, "k", "", id));
  EXPECT_FALSE(app.PracticeSession(0, "", id));
  EXPECT_FALSE(app.SubmitPoll("p", "t", "", nullptr, id));
  core.user.pollingServer = "http://127.0.0.1:1";
  ASSERT_TRUE(app.SubmitPoll("p", "secret", "", poll.get(), id));
  core.client->VisitRunningRequests([](const auto& request) {
    EXPECT_EQ(request.GetURL(), "http://127.0.0.1:1/polling/submit?pid=p&cuuid=guid-1");
    return false;
  });
  EXPECT_FALSE(app.DeletePoll("..", "c", "t", "u", 0, id));
  api.SetMeetAppSink(nullptr);
  EXPECT_EQ(api.GetMeetAppWebAPI(), nullptr);
  EXPECT_FALSE(app.StartPoll("p", "t", "u", id));
}

TEST_F(MeetingCalls, StarPollsThroughTheBusinessServices) {
  const struct {
    bool status, result;
    int32_t transfer;
    int64_t error;
    const char* heard;
  } kCases[] = {
      {true, false, 0, 0, "0"},   {false, true, 200, 0, "0"},      {false, false, 0, 7, "7"},
      {false, false, 0, 0, "-1"}, {false, false, 5003, 0, "5003"},
  };
  Text id;
  EXPECT_FALSE(api.GetMeetAppWebAPI()->StarPoll("x", "t", "u", "s", 1, id));
  for (const auto& c : kCases) {
    core.SendBizCall = [&](BizOperation, std::shared_ptr<NV_webservice::CallbackableEntity> call) {
      auto& star = dynamic_cast<qStarPollRequestHandler&>(*call);
      EXPECT_EQ(star.m_pollPathId + star.m_surveyId + star.m_tk.Reveal(), "xst");
      star.m_requestId = "r";
      star.m_status = c.status;
      star.m_result = c.result;
      star.m_resultCode = c.transfer;
      star.m_errorCodeValue = c.error;
      call->Invoke(nullptr);
      return true;
    };
    EXPECT_TRUE(api.GetMeetAppWebAPI()->UnStarPoll("x", "t", "u", "s", 1, id));
    EXPECT_EQ(id, "r");
    EXPECT_THAT(host.TakeNotes(),
                testing::ElementsAre("OnPollActionResult(" + std::string(c.heard) + ", 9, , , )"));
  }
}

}  // namespace
