// Requests to calendars, and what their replies mean.
#include "tests/calendar_mail/written_requests.h"

namespace {

TEST_F(WrittenRequests, EachProviderHasItsOwnWay) {
  const auto named = [](CalendarIdRequest& r) { r.m_calendarId = "a/b"; };
  EXPECT_EQ(Sent<CalendarIdRequest>(9418, named),
            "GET https://google.example/calendar/v3/calendars/a%2Fb");
  EXPECT_EQ(Sent<CalendarIdRequest>(9620, named),
            "GET https://own.example/qcalendar/v1/calendars/a%2Fb "
            "<Client-Version: mac-6.0.2.33403>");
  EXPECT_TRUE(request->GetResponseOptions().gzip);
  EXPECT_EQ(Sent<CalendarIdRequest>(9418), "");
  EXPECT_EQ(Sent<CalendarRequest>(9418), "") << "a record of another class";
  EXPECT_EQ(Sent<CalendarIdRequest>(9500, named), "") << "nobody knows this code";
}

TEST_F(WrittenRequests, ExchangeIsAskedWithALoginOrAToken) {
  const std::string written = Sent<CalendarExchangeItemRequest>(9204, [](auto& r) {
    r.m_itemId = "i&1";
    r.m_serverMajorVersion = 15;
    r.m_mailboxAddress = "a@x";
    r.m_userName = "u";
    r.m_password = "p";
    r.m_authScheme = 2;
  });
  EXPECT_TRUE(written.starts_with("POST https://ews.example/EWS/Exchange.asmx <?xml")) << written;
  EXPECT_TRUE(written.ends_with("</soap:Envelope> <X-AnchorMailbox: a@x>")) << written;
  EXPECT_NE(written.find("<t:FieldURI FieldURI='calendar:IsOrganizer'/>"), written.npos);
  EXPECT_NE(written.find("<ItemIds><t:ItemId Id='i&amp;1'/></ItemIds>"), written.npos);
  EXPECT_EQ(request->GetRequestInfo().userAndPassword, "u:p");
  EXPECT_EQ(request->GetRequestInfo().httpAuth, 8);

  Sent<CalendarExchangeItemRequest>(9205, [](auto& r) {
    r.m_itemId = "i";
    r.m_userName = r.m_password.Reveal() = "u";
    r.m_useAccessToken = true;
    r.m_accessToken = "t";
  });
  EXPECT_EQ(request->GetRequestInfo().bearer, "t");
  EXPECT_TRUE(request->GetRequestInfo().userAndPassword.IsEmpty());

  EXPECT_EQ(Sent<CalendarExchangeItemRequest>(9205,
                                              [](auto& r) {
                                                r.m_ewsUrl = "http://ews.example/";
                                                r.m_itemId = "i";
                                              }),
            "")
      << "in the clear";
}

std::string Error(const std::string& members) {
  return "{\"error\":{" + members + "}}";
}

TEST_F(WrittenRequests, CalendarResultsAreJudgedByTheProvidersOwnErrors) {
  struct Case {
    int32_t code, status;
    std::string body;
    int32_t result;
  };
  const Case cases[] = {
      {9418, 200, "", 0},
      {9421, 204, "", 0},
      {9418, 204, "", -1},
      {9623, 204, "", 0},
      {9653, 204, "", 0},
      {9418, 400, "", 112},
      {9418, 401, Error(R"("message":"unauthenticated")"), 4039},
      {9418, 401, Error(R"("message":"unauthenticated","status":"OTHER")"), 111},
      {9418, 403, "", -1},
      {9418, 404, "", 404},
      {9418, 500, Error(R"("code":410,"errors":[{"reason":"Deleted"}])"), 5035},
      {9418, 410, "", -1},
      {9620, 500, "", -1},
      {9620, 403, Error(R"("code":403,"message":"no")"), 403},
      {9620, 403, Error(R"("code":403,"message":"You don't have permission to access")"), 5021},
      {9620, 404, Error(R"("code":404,"message":"calendar not found")"), 5022},
      {9620, 400, Error(R"("code":400,"message":"Calendar already exist")"), 5023},
      {9620, 500, Error(R"("code":500,"message":"Attachment Store is not turned on.")"), 5024},
      {9620, 400, Error(R"("code":400,"message":"Invalid time.")"), 5025},
      {9620, 429, Error(R"("code":429,"message":"")"), 5026},
      {9620, 410, Error(R"("code":410,"message":"","errors":[{"reason":"deleted"}])"), 5035},
      {9620, 429, Error(R"("code":429)"), -1},
      {9620, 500, Error(R"("code":0,"message":"")"), -1},
      {9006, 204, "", 0},
      {9006, 401, Error(R"("code":"invalidauthenticationtoken")"), 4039},
      {9006, 401, "[]", 111},
      {9006, 404, "", -1},
      {9204, 400, "", 112},
      {9204, 401, "", 111},
      {9204, 500, "", -1},
  };
  for (const Case& c : cases) {
    CalendarRequest record(c.code);
    Answer(record, {.status = c.status, .body = c.body});
    EXPECT_EQ(record.m_result, c.result) << c.code << " " << c.status << " " << c.body;
  }
}

}  // namespace
