// Requests to mailboxes and to the services beside them.
#include "tests/calendar_mail/written_requests.h"

namespace {

TEST_F(WrittenRequests, MailboxesOfTwoProvidersLookAlike) {
  const auto label = [](MailLabelRequest& r) {
    r.m_labelId = "a/b c";
    r.m_body = "{}";
  };
  EXPECT_EQ(Sent<MailLabelRequest>(12010, label),
            "PATCH https://google.example/gmail/v1/users/me/labels/a%2Fb%20c?prettyPrint=false {} "
            "<Content-Type: application/json; charset=UTF-8>");
  EXPECT_EQ(request->GetRequestInfo().bearer, "token");
  EXPECT_EQ(request->GetRequestInfo().userAgent, "(KHTML, like Gecko)");
  EXPECT_EQ(Sent<MailLabelRequest>(12009, label), "") << "only the own service has it";
  EXPECT_EQ(Sent<MailLabelRequest>(12009,
                                   [](auto& r) {
                                     AtOwnService(r);
                                     r.m_labelId = "a%40x";
                                   }),
            "PUT https://mail.example/quromail/v1/users/u1/labels/a%40x?reqId=t1 "
            "<Content-Type: application/json; charset=UTF-8> <x-qm-trackingid: t1>");
  EXPECT_EQ(Sent<MailMessageRequest>(12024, [](auto& r) { r.m_messageId = ".."; }), "");
  EXPECT_EQ(Sent<MailMessageRequest>(12024), "") << "it would delete something else";
  EXPECT_EQ(Sent<MailMessageRequest>(12024,
                                     [](auto& r) {
                                       r.m_messageId = "m";
                                       r.m_accessToken.Clear();
                                     }),
            "");
  EXPECT_EQ(Sent<MailMessageRequest>(12013), "") << "nobody knows this code";
}

TEST_F(WrittenRequests, GraphAlwaysGetsIdsThatStay) {
  EXPECT_EQ(Sent<MailMessageRequest>(12326, [](auto& r) { r.m_messageId = "m="; }),
            "POST https://graph.example/v1.0/me/messages/m=/send "
            "<Prefer: IdType=\"ImmutableId\">");
  EXPECT_EQ(request->GetRequestInfo().bearer, "token");
}

/// Others could read it there.
TEST_F(WrittenRequests, NoLoginLeavesInTheClear) {
  CalendarIdRequest calendar(9620);
  MailUploadRequest piece(12031);
  MailPushRequest binding(12099);
  calendar.m_calendarId = "c";
  calendar.m_useAccessToken = true;
  calendar.m_accessToken = piece.m_accessToken = binding.m_accessToken = "token";
  MailGenericParams params;
  params.m_cidCookie = "cid";
  MailGenericRequest worded;
  worded.m_params = &params;
  worded.customRequestFunc = [](MailGenericParams&) { return true; };
  worded.responseFunc = [](MailGenericRequest&) {};

  for (const std::string server : {"https://x.example", "http://x.example"}) {
    calendar.m_baseUrl = piece.m_uploadUrl = binding.m_serviceUrl = params.url = server;
    for (BaseRequest* const record :
         std::initializer_list<BaseRequest*>{&calendar, &piece, &binding, &worded}) {
      const RequestPtr sent = core.typedRequests.Build(*record);
      ASSERT_TRUE(sent) << record->m_typedRequestId;
      const auto& info = sent->GetRequestInfo();
      const bool tellsWhoAsks = !info.bearer.IsEmpty() || !info.cookies.empty();
      EXPECT_EQ(tellsWhoAsks, server.starts_with("https")) << info.url;
    }
  }
}

/// Hosts may use a record again.
TEST_F(WrittenRequests, TheOutcomeIsNotedAnewEachTime) {
  struct Lenient : MailMessageRequest {
    using MailMessageRequest::MailMessageRequest;
    bool IsSuccessStatus(int32_t status) const override { return status < 400; }
  };
  struct Case {
    int32_t status, curlCode;
    const char* header;
    const char* noted;
  };
  const Case cases[] = {
      {204, 0, "A: b", "good [A: b]"},
      {308, 0, "A: c", "good [A: c]"},
      {200, 56, "A: b", "cut off"},
      {401, 0, "Retry-After: 5", "unauthorized 5"},
      {429, 0, "Retry-After: 30", "refused 30"},
      {0, 28, "A: b", "late"},
      {0, 60, "A: b", "untrusted"},
      {200, 0, "A: b", "good [A: b]"},
  };
  Lenient record(12024);
  for (const Case& c : cases) {
    Answer(record, {.status = c.status,
                    .curlCode = c.curlCode,
                    .headerLines = {c.header},
                    .body = " \r\nbody\t "});
    std::string noted = record.m_success ? "good" : "";
    if (record.m_unauthorized) noted += "unauthorized";
    if (record.m_clientError) noted += "refused";
    if (record.m_timedOut) noted += "late";
    if (record.m_receiveFailed) noted += "cut off";
    if (record.m_tlsFailed) noted += "untrusted";
    if (record.m_retryAfter) noted += " " + std::to_string(record.m_retryAfter);
    for (const auto& line : record.m_responseHeaders) noted += " [" + line + "]";
    EXPECT_EQ(noted, c.noted);
    EXPECT_EQ(record.m_responseBody, "body");
  }
}

TEST_F(WrittenRequests, AFileKeepsItsBlanks) {
  MailGraphDownloadRequest record(12312);
  Answer(record, {.status = 200, .body = " \n\tbinary \n"});
  EXPECT_EQ(record.m_responseBody, " \n\tbinary \n");
}

}  // namespace
