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

TEST_F(WrittenRequests, TheOutcomeIsNoted) {
  struct Lenient : MailMessageRequest {
    using MailMessageRequest::MailMessageRequest;
    bool IsSuccessStatus(int32_t status) const override { return status < 400; }
  };
  struct Case {
    int32_t status, curlCode;
    const char* headers;
    const char* noted;
  };
  const Case cases[] = {
      {204, 0, "", "good"},
      {308, 0, "", "good"},
      {200, 56, "", "cut off"},
      {401, 0, "Retry-After: 5", "unauthorized"},
      {429, 0, "Retry-After: 30", "refused 30"},
      {0, 28, "", "late"},
      {0, 60, "", "untrusted"},
  };
  for (const Case& c : cases) {
    Lenient record(12024);
    NV_webservice::httprequest::CHttpRequest sent(888, "https://x.example", 0);
    NV_webservice::httprequest::HttpReply told;
    told.status = c.status;
    told.curlCode = c.curlCode;
    told.body = " \r\nbody\t ";
    if (*c.headers) told.headerLines = {c.headers};
    sent.EnableResponseHeaders();
    sent.SetReply(std::move(told));
    Reply reply(sent, false);
    core.typedRequests.Read(record, reply);
    const auto noted = record.m_success         ? "good"
                       : record.m_unauthorized  ? "unauthorized"
                       : record.m_clientError   ? "refused " + std::to_string(record.m_retryAfter)
                       : record.m_timedOut      ? "late"
                       : record.m_receiveFailed ? "cut off"
                       : record.m_tlsFailed     ? "untrusted"
                                                : "";
    EXPECT_EQ(noted, c.noted);
    EXPECT_EQ(record.m_responseBody, "body");
  }
}

}  // namespace
