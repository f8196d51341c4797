// Requests to calendars and mailboxes as they leave:
//
//   EXPECT_EQ(Sent<CalendarIdRequest>(9418, [](auto& r) { r.m_calendarId = "a/b"; }),
//             "GET https://google.example/calendar/v3/calendars/a%2Fb");
#pragma once

#include "areas/calendar_mail/calendar_mail.h"
#include "tests/support/started_host.h"
#include "tests/support/written_request.h"

class WrittenRequests : public StartedHost {
 protected:
  WrittenRequests() {
    core.context.SetWebServer("https://web.example");
    ServerDomainInfo domains;
    domains.emailDomain = "mail.example";
    domains.xaigDomain = "texts.example";
    domains.nwsDomain = "nws.example";
    core.context.SetDomainRecord(0, domains);
  }

  /// Empty when it is refused. Calendars know their base URLs, and mailboxes have a token.
  template <class Record>
  std::string Sent(
      int32_t code, void (*fill)(Record&) = [](Record&) {}) {
    Record record(code);
    Prepare(record);
    fill(record);
    request = core.typedRequests.Build(record);
    return request ? Written(core.context, *request) : "";
  }

  /// The record hears of that reply.
  void Answer(BaseRequest& record, NV_webservice::httprequest::HttpReply told) {
    NV_webservice::httprequest::CHttpRequest sent(888, "https://x.example", 0);
    sent.EnableResponseHeaders();
    sent.SetReply(std::move(told));
    Reply reply(sent, false);
    core.typedRequests.Read(record, reply);
  }

  static void Prepare(BaseRequest& record) {
    if (auto* const calendar = dynamic_cast<CalendarRequest*>(&record)) {
      const bool isGraph = record.m_typedRequestId < 9200;
      calendar->m_baseUrl = isGraph ? "https://graph.example/v1.0/" : "https://own.example";
      if (auto* const e = dynamic_cast<CalendarExchangeRequest*>(&record)) {
        e->m_ewsUrl = "https://ews.example/EWS/Exchange.asmx";
      }
    }
    if (auto* const mail = dynamic_cast<MailAPIBaseRequest*>(&record)) {
      mail->m_accessToken = "token";
      mail->m_graphBaseUrl = "https://graph.example";
      mail->m_userId = "u1";
      mail->m_trackingId = "t1";
    }
  }
  template <class Record>
  static void AtOwnService(Record& r) {
    r.m_mailProvider = r.kOwnService;
  }

  HubCore core;
  CalendarMail calendarMail{core};
  RequestPtr request;  // the last one
};
