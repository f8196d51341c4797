// The phone through the loaded module, from a host's first request to the filled record.
#include <pbx.pb.h>
#include <response.pb.h>

#include <fstream>

#include "bus_messages.h"
#include "host/module_host.h"
#include "tests/phone/phones.h"
#include "web_service_api.h"

namespace {

struct LoadedPhone : StartedHost {
  LoadedPhone() {
    module.Send(kNotifyAfterInit);
    api.SetWebDomain(web.Url());
    phone.UpdatePbxDomain(web.Url());
    phone.AddListener(&listener);
    UserRecord_s user;
    user.webToken = "web";
    api.SetWebSessionID("s0", &user, {});
    phone.UpdateToken("T0");
    web.On("/user/getqak", [count = std::make_shared<std::atomic<int>>(0)](const ReceivedRequest&) {
      const std::string number = std::to_string(++*count);
      com::norvane::webapp::proto::Response reply;
      reply.set_result(0);
      for (const auto& [key, value] : {std::pair("qak", "s"), std::pair("pak", "T")}) {
        auto& option = *reply.mutable_profile()->add_keyvaloptions67();
        option.set_key(key);
        option.set_val(value + number);
      }
      return ScriptedReply{.body = reply.SerializeAsString()};
    });
  }
  ~LoadedPhone() override {
    phone.RemoveListener(&listener);
    module.Send(kNotifyBeforeTerm);
  }
  bool TickUntil(const std::function<bool()>& holds) {
    return module.TickUntil(holds, Welm::TimeDelta::FromSeconds(60));
  }

  WebService web;
  PhoneListener listener;
  ModuleHost module;
  INVWebServiceAPI& api = *module.Query<INVWebServiceAPI>(kWebServiceAPI);
  PBXWebServiceAPI& phone = api.GetPBXWebService();
};

TEST_F(LoadedPhone, SyncsCallsThoughItsKeyHasExpiredTwice) {
  const std::string path = "/api/v2/pbx/client/pb/callLog/resolved";
  web.On(path, [](const ReceivedRequest& request) {
    ResponseEx reply;
    reply.set_result(request.Header("Authorization") == "Bearer T2" ? 0 : 206);
    reply.mutable_pbxresolvedsyncresponse()->add_callloglist1()->set_id("call");
    return PhoneReply(reply);
  });
  Told<PBXSyncCallLogRequest> sync;
  ASSERT_EQ(phone.ProcessPBXBaseRequest(&sync, 1).result, Outcome::kSent);
  ASSERT_TRUE(TickUntil([&] { return sync.done == 1; }));
  EXPECT_EQ(sync.m_result, 0);
  ASSERT_EQ(sync.syncResponse.callHistoryItems.size(), 1u);
  EXPECT_EQ(sync.syncResponse.callHistoryItems[0]->id, "call");
  EXPECT_EQ(web.Requests(path).size(), 3u);
}

TEST_F(LoadedPhone, SendsATextAndFetchesAVoicemail) {
  ResponseEx sent;
  sent.set_result(0);
  sent.mutable_phonemsgex()->set_msgid("m1");
  web.On("/api/v2/pbx/client/pb/messages", PhoneReply(sent));
  Told<PBXSendMessageRequest> text;
  text.message.toNumbers = {"+12"};
  text.message.msgText = "Hello";
  ASSERT_EQ(phone.ProcessPBXBaseRequest(&text, 1).result, Outcome::kSent);
  ASSERT_TRUE(TickUntil([&] { return text.done == 1; }));
  EXPECT_EQ(text.sentMessage.msgId, "m1");

  const std::string sound(3'000'000, 's'), file = m_folder / "voicemail";
  web.On("/vm", {.body = sound});
  web.On("/play", {.status = 302, .headers = {"Location: https://cdn.example/a"}});
  Welm::CStringT id;
  ASSERT_TRUE(phone.ProcessFileRequest({.url = web.Url("/vm"), .localPath = file}, id, 0));
  ASSERT_TRUE(TickUntil([&] { return listener.Notes().size() == 1; }));
  ASSERT_TRUE(phone.ProcessPlayFileURLRequest({.url = web.Url("/play")}, id));
  ASSERT_TRUE(TickUntil([&] { return listener.Notes().size() == 2; }));
  EXPECT_THAT(listener.TakeNotes(), ElementsAre("OnDownloadFileResult(voicemail, 0, -1)",
                                                "OnPlayFileURLResult(https://cdn.example/a, 0)"));
  std::string bytes;
  std::getline(std::ifstream(file), bytes);
  EXPECT_EQ(bytes, sound);
}

}  // namespace
