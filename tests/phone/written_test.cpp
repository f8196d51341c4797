// Requests as they leave.
#include "tests/phone/phones.h"
#include "tests/support/written_request.h"

namespace {

struct WrittenPhone : Phones {
  WrittenPhone() { phone.UpdatePbxDomain("phone.example"); }

  std::string Write(PBXWebRequestBase& request) {
    const RequestPtr http = core.typedRequests.Build(request);
    return http ? Written(core.context, *http) : "";
  }
  /// Without what all phone requests have in common.
  std::string Short(PBXWebRequestBase& request) {
    std::string text = Write(request);
    for (const char* part :
         {"https://phone.example/api/v2/pbx/client/", " <QP-CAP: 719>",
          " <x-qm-client-version: mac 6.1 (2)>", "cv=mac 6.1 (2)&", " [cv=mac 6.1 (2)]"}) {
      const size_t at = text.find(part);
      if (at != text.npos) text.erase(at, strlen(part));
    }
    return text;
  }
};

template <class Request, class Fill>
std::unique_ptr<PBXWebRequestBase> Make(Fill fill) {
  auto request = std::make_unique<Request>();
  fill(*request);
  return request;
}

TEST_F(WrittenPhone, BringsItsKeyAndSaysWhy) {
  PBXUpdateMessagesStatusRequest r;
  r.msgIds = {"1", "", "3"};
  r.status = 2;
  r.invokeReason = r.kManyPushed;
  EXPECT_EQ(Write(r),
            "POST https://phone.example/api/v2/pbx/client/pb/messages/status "
            "[cv=mac 6.1 (2)&msgIds=1,3&status=mark-unread] <invoke-reason: after-qpns-threshold> "
            "<QP-CAP: 719> <x-qm-client-version: mac 6.1 (2)>");
  const RequestPtr http = core.typedRequests.Build(r);
  EXPECT_EQ(http->GetRequestInfo().bearer.View(), "T1");
  EXPECT_EQ(http->GetRequestID(), r.m_requestId);

  phone.SetPhoneCapabilities(16);
  core.context.m_memos = nullptr;  // nobody can be named, and yet it leaves
  r.invokeReason = 21;
  EXPECT_NE(Write(r).find("[cv=mac 6.1 (2)&msgIds=1,3&status=mark-unread] <QP-CAP: 735>"),
            std::string::npos);
}

TEST_F(WrittenPhone, CarriesWhatItsRecordHolds) {
  const struct {
    std::unique_ptr<PBXWebRequestBase> request;
    const char* written;
  } kCases[] = {
      {std::make_unique<PBXWebRequestBase>(6001), "POST pb/getUserSipInfo"},
      {std::make_unique<PBXQueryCallForwardingConfig>(), "GET pb/call-forwarding"},
      {Make<PBXUpdateMessagesStatusRequest>([](auto& r) { r.status = 3; }),
       "POST pb/messages/status"},
      {Make<PBXSyncCallLogRequest>([](auto& r) { r.syncToken = "t", r.recordCount = "5"; }),
       "POST pb/callLog/resolved [recordCount=5&syncToken=t]"},
      {Make<PBXConfirmLocationRequest>([](auto& r) { r.ip = "::1"; }),
       "POST pb/location/confirm [addressType=0&ip=::1]"},
      {Make<PBXSessionMutePushNotificationRequest>([](auto& r) { r.status = 1; }),
       "POST pb/messages/session/notification [status =1]"},
      {Make<PBXQuroPhoneCallResetBinding>([](auto& r) { r.body = R"({"a":1})"; }),
       R"(POST pb/reset/resourceInfo {"a":1})"},
      {std::make_unique<PBXUpdateCallForwardingConfig>(),
       R"(POST pb/call-forwarding {"activeTime":0,"clientData":"{}","level":-1,)"
       R"("playVoicemailGreeting":false,"requirePress1":false,"target":"","targetId":"",)"
       R"("targetType":-1,"timeLimit":0})"},
      {std::make_unique<PBXSendeFaxRequest>(), R"(POST pb/fax/send/notify {"fileId":""})"},
      {Make<PBXSendMessageRequest>([](PBXSendMessageRequest& r) {
         r.message.fromNumber = "1";
         r.message.toNumbers = {"2"};
         r.message.messageId = "m";
         r.message.flag10 = 7;
         r.message.forward.Fill().id = "7";
         r.message.forward.value.level = 2;
         r.message.networkInfo.Fill().bssid = "b";
       }),
       "POST pb/messages "
       "121a1201311a013220002a0032016d42090a013710021a002200500142031a0162"},
      {Make<PBXSyncMessageRequest>([](PBXSyncMessageRequest& r) {
         r.sessionId = "s";
         r.value1 = 7;
         r.value2 = 9;
         r.params = {{"m", "t"}};
       }),
       "POST pb/messages/sync 22110a017312001809200732060a016d120174"},
      {Make<PBXBlockPhoneNumberRequest>([](PBXBlockPhoneNumberRequest& r) {
         r.items = {{.reason = "r", .id = "v", .number = "n", .kind = 1}};
       }),
       "POST pb/blockPhoneNumbers 1a081201722201762a00"},
  };
  for (const auto& c : kCases) {
    EXPECT_EQ(Short(*c.request), c.written);
  }
}

TEST_F(WrittenPhone, IsNothingWithoutWhatItNeeds) {
  PBXDeleteVoicemailRequest nobody;
  nobody.ids = {"", ""};
  EXPECT_EQ(Write(nobody), "");
  for (const int32_t type : {5999, 6000, 6015, 6018, 6038, 6039, 6104, 7000, 7001, 6002}) {
    PBXWebRequestBase request(type);  // 6002 is of another class
    EXPECT_EQ(Write(request), "") << type;
  }
  phone.UpdatePbxDomain("");
  PBXWebRequestBase request(6001);
  EXPECT_EQ(Write(request), "");
}

TEST_F(WrittenPhone, RenewsOnlyAPhoneKey) {
  using httprequest::CHttpRequest;
  CHttpRequest ofPhone(315, "https://phone.example/f", httprequest::kGet);
  CHttpRequest ofOther(888, "https://other.example/", httprequest::kGet);
  core.context.AddPBXToken(ofPhone, "pak");
  ofOther.AddBearerAuthorization("other");
  phone.UpdateToken("T2");
  core.context.RenewCommonHeaders(ofPhone);
  core.context.RenewCommonHeaders(ofOther);
  EXPECT_NE(Written(core.context, ofPhone).find("<pak: Bearer T2>"), std::string::npos);
  EXPECT_EQ(ofOther.GetRequestInfo().bearer.View(), "other");
}

}  // namespace
