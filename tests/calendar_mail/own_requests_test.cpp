// Requests to the product's own servers, and those that the host has worded.
#include "calendar_mail/contact_centre_requests.h"
#include "tests/calendar_mail/written_requests.h"
#include "tests/support/test_clock.h"

namespace {

TEST_F(WrittenRequests, WatchesNeedAValidSession) {
  const auto watch = [](CalendarStartStopWatchRequest& r) {
    r.m_calendarType = 1;
    r.m_watchCalendarIds = {"a", "b"};
  };
  EXPECT_EQ(Sent<CalendarStartStopWatchRequest>(9802, watch), "");
  core.session.SetMemo(kWebSessionMemo, "session");
  EXPECT_EQ(Sent<CalendarStartStopWatchRequest>(9802, watch),
            "POST https://web.example/nws/calendar/1.0/watch/start "
            R"({"calendarIds":["a","b"],"calendarType":1} <qak: session>)");
  EXPECT_EQ(Sent<CalendarStartStopWatchRequest>(9803, [](auto& r) { r.m_calendarType = 1; }), "");
  EXPECT_EQ(Sent<CalendarStartStopWatchRequest>(9803,
                                                [](auto& r) {
                                                  r.m_calendarType = 2;
                                                  r.m_watchCalendarIds = {"a"};
                                                }),
            "");
  core.session.SetMemo(kWebSessionMemo, "session", -1);
  EXPECT_EQ(Sent<CalendarStartStopWatchRequest>(9802, watch), "");
}

TEST_F(WrittenRequests, TheProductHelpsWithWriting) {
  EXPECT_EQ(Sent<MailRequest>(12400, [](auto& r) { r.m_body = "{}"; }),
            "POST https://mail.example/v1/email-compose-v2/invoke {} "
            "<Content-Type: application/json>");
  EXPECT_EQ(Sent<MailSmartComposeRequest>(12402,
                                          [](auto& r) {
                                            r.m_accountId = "a";
                                            r.m_requesterId = "r";
                                            r.m_requesterName = "Ann Lee";
                                          }),
            "POST https://web.example/conf/request_email_compose?feature=emailCompose&accountId=a&"
            "requesterId=r&requesterName=Ann%20Lee [cv=6.1 (2)]");
  EXPECT_EQ(Sent<MailProviderRequest>(12403,
                                      [](auto& r) {
                                        r.m_providerToken = "p";
                                        r.m_body = "{}";
                                      }),
            "PUT https://web.example/nws/calendar/1.0/user/calendar_type {} "
            "<x-qm-trackingid: {id}> <Content-Type: application/json>");
  EXPECT_EQ(request->GetRequestInfo().bearer, "p");

  core.session.SetMemo(kWebSessionMemo, "session");
  EXPECT_EQ(Sent<MailTranslationRequest>(12501,
                                         [](auto& r) {
                                           r.m_sourceLanguage = "en";
                                           r.m_targetLanguage = "de";
                                           r.m_texts = {{1, "Hi"}, {10, "\""}};
                                           r.m_flags = r.kRequestGzip;
                                         }),
            "POST https://texts.example/api/1.0/texts?app=mail "
            R"({"dst":"de","src":"en","texts":{"01":"Hi","10":"\""}} <x-qm-trackingid: {id}> )"
            "<Content-Type: application/json; charset=UTF-8> <X-Quro-App: mail> <X-Quro-Session;>");
  EXPECT_EQ(request->GetRequestInfo().bearer, "session");
  EXPECT_TRUE(request->GetResponseOptions().gzip);
}

TEST_F(WrittenRequests, AgentsAcceptCalls) {
  const TestClock clock;
  EXPECT_EQ(Sent<CCIRequest>(14002), "");
  EXPECT_EQ(Sent<CCIRequest>(14001,
                             [](auto& r) {
                               r.m_serviceUrl = "https://cci.example//";
                               r.m_accessToken = "t";
                             }),
            "GET https://cci.example/v1/user/sign-out");
  EXPECT_EQ(Sent<CCIRequest>(14002,
                             [](auto& r) {
                               r.m_serviceUrl = "https://cci.example";
                               r.m_accessToken = "t";
                               r.m_requestBody = "{}";
                             }),
            "POST https://cci.example/v1/call/transfer/acceptCall {} "
            "<x-qm-client-ts: 1800000000000> <Content-Type: application/json>");
}

TEST_F(WrittenRequests, TheHostWordsItsOwn) {
  MailGenericParams params;
  MailGenericRequest record;
  EXPECT_FALSE(core.typedRequests.Build(record));
  record.customRequestFunc = [](MailGenericParams& p) {
    p.url = "https://x.example/a";
    p.method = 3;
    p.headers = {{"a", "b"}};
    p.body = "{}";
    p.m_providerKind = p.kOwnService;
    p.m_trackingId = "t";
    p.m_successStatuses = {207};
    return true;
  };
  record.responseFunc = [](MailGenericRequest&) {};
  EXPECT_FALSE(core.typedRequests.Build(record)) << "without parameters";
  record.m_params = &params;
  RequestPtr sent = core.typedRequests.Build(record);
  ASSERT_TRUE(sent);
  EXPECT_EQ(Written(core.context, *sent), "PATCH https://x.example/a?reqId=t {} <a: b>");

  struct Case {
    int32_t status, curlCode, errorKind;
  };
  for (const Case& c : {Case{207, 0, 0}, Case{200, 0, 0}, Case{401, 0, 3}, Case{404, 0, 6},
                        Case{207, 28, 2}, Case{401, 56, 4}, Case{0, 60, 5}}) {
    record.m_errorKind = 0;
    Answer(record, {.status = c.status, .curlCode = c.curlCode});
    EXPECT_EQ(record.m_success, c.status == 207 && !c.curlCode);
    EXPECT_EQ(record.m_errorKind, c.errorKind) << c.status << " " << c.curlCode;
  }
  record.m_composeKind = record.kDownload;
  EXPECT_FALSE(core.typedRequests.Build(record)) << "without a file";
}

}  // namespace
