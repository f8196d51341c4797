#include "areas/calendar_mail/providers/exchange/client.h"

#include <algorithm>

#include "areas/calendar_mail/providers/exchange/soap_reply.h"
#include "platform/log.h"

using namespace NV_webservice::httprequest;
using Welm::Log;
using Welm::LogLevel;

namespace {

constexpr char kCalendar[] = "QEWS::RDF_EWS_Calendar",
               kContacts[] = "QEWS::RDF_EWS_ContactsRequest";

constexpr ReaderRow kReaders[] = {
    {180, "QEWS::RDF_EWS_Autodiscover", kCalendar},
    {181, "QEWS::RDF_EWS_Autodiscover", kCalendar},
    {182, "QEWS::RDF_EWS_Autodiscover", kCalendar},
    {183, "QEWS::RDF_EWS_FindItem", kCalendar},
    {184, "QEWS::RDF_EWS_GetItem", kCalendar},
    {185, "QEWS::RDF_EWS_GetItems", kCalendar},
    {186, "QEWS::RDF_EWS_CreateItem", kCalendar},
    {187, "QEWS::RDF_EWS_DeleteItem", kCalendar},
    {188, "QEWS::RDF_EWS_GetAuthenticationMethods"},
    {189, "QEWS::RDF_EWS_GetServerTimeZoneInfo", kCalendar},
    {190, "QEWS::RDF_EWS_UpdateItem", kCalendar},
    {191, "QEWS::RDF_EWS_UpdateItems", kCalendar},
    {192, "QEWS::RDF_EWS_RetrieveContactsIds", kContacts},
    {193, "QEWS::RDF_EWS_RetrieveAllContacts", kContacts},
    {194, "QEWS::RDF_EWS_CreateContact", kContacts},
    {195, "QEWS::RDF_EWS_AddPhoneNumber", kContacts},
    {196, "QEWS::RDF_EWS_GetFolderProperties", kCalendar},
    {197, "QEWS::RDF_EWS_ListContactFolders", kContacts},
    {198, "QEWS::RDF_EWS_DeclineItem", kCalendar},
};

bool IsForContacts(const Reply& reply) {
  const int32_t type = reply.Request().m_type;
  return std::ranges::find(kReaders, type, &ReaderRow::type)->group == kContacts;
}

/// What the log says of requests that have left, before their ids.
struct SentLine {
  int32_t type;
  const char* words;
};

constexpr SentLine kSentLines[] = {
    {188, "[3REVA - CQuroExchangeWebService::EWS_GetAuthenticationMethods_Internal] requestID: "},
    {192,
     "[qp_common] [3REVA CQuroExchangeWebService::EWS_GetRequestForRetrieveContactsIds] reqid: "},
    {193, "[3REVA - CQuroExchangeWebService::EWS_RetrieveAllContacts] requestID: "},
    {194, "[qp_common] [3REVA CQuroExchangeWebService::EWS_CreateContact] reqID: "},
};

void LogSent(int32_t type, const Welm::CStringT& id) {
  const auto* const line = std::ranges::find(kSentLines, type, &SentLine::type);
  if (line != std::end(kSentLines)) Log(LogLevel::Info, line->words, id);
}

/// The ways to log in that a server offers, as a sum. False: it doesn't say.
bool ReadMethods(const CHttpRequest& request, int32_t& methods) {
  std::vector<Welm::CStringT> offers;
  if (!request.GetResponseHeaderValues("WWW-Authenticate", offers)) return false;
  for (const Welm::CStringT& offer : offers) {
    if (offer.Find("Basic") >= 0) {
      methods |= kExchangeBasic;
    } else if (offer.Find("NTLM") >= 0) {
      methods |= kExchangeNtlm;
    } else if (offer.Find("Negotiate") >= 0) {
      methods |= kExchangeNegotiate;
    }
  }
  return true;
}

bool IsSameMailbox(const ExchangeAccount& a, const ExchangeAccount& b) {
  return a.userName == b.userName && a.password == b.password && a.ewsUrl == b.ewsUrl;
}

}  // namespace

CQuroExchangeWebService::CQuroExchangeWebService(HubCore& core) : m_core(core) {
  AddReaders(core, kReaders);
}

bool CQuroExchangeWebService::Init(const ExchangeAccount& account, bool force) {
  const bool isSameMailbox = IsSameMailbox(account, m_account), isSame = isSameMailbox && !force;
  if (!isSameMailbox) ++m_accountNumber;
  if (!isSame) m_server = {};
  if (!isSame || account.accessToken != m_account.accessToken) m_timeZone = {};
  m_account = account;
  return true;
}

void CQuroExchangeWebService::SignedOut() {
  EndCalls(m_core);
  Init({}, true);
}

bool CQuroExchangeWebService::SetAccessToken(const Secret& token) {
  m_account.accessToken = token;
  return true;
}

bool CQuroExchangeWebService::SetAuthenticationMethod(int32_t method) {
  m_method = method;
  return true;
}

RequestPtr CQuroExchangeWebService::WithLogin(RequestPtr request, int32_t method) const {
  if (!request || !IsHttps(request->GetURL())) return nullptr;
  const auto& [user, password, url, token] = m_account;
  if (!token.IsEmpty()) {
    return request->AddBearerAuthorization(token.Reveal()) ? std::move(request) : nullptr;
  }
  constexpr int32_t kBasic = 1, kNtlm = 8;  // libcurl's
  request->SetHttpAuth(method == kExchangeNtlm ? kNtlm : kBasic);
  if (!user.empty() && !password.IsEmpty()) request->SetUserPassword(user, password.Reveal());
  return request;
}

bool CQuroExchangeWebService::Send(Draft draft, Text& id, ReplyReader read) {
  draft.NoCommonHeaders().RefuseIf(!m_sink);
  const int32_t type = draft.Request().m_type;
  const bool isSent =
      Submit(m_core, id, WithLogin(draft.Finish(), m_method),
             [this, account = m_accountNumber, read = std::move(read)](Reply& reply) {
               LogReply(reply);
               read(reply);
               CheckMethod(reply, account);
             });
  if (isSent) LogSent(type, id);
  return isSent;
}

void CQuroExchangeWebService::LogReply(const Reply& reply) {
  const bool isForContacts = IsForContacts(reply);
  if (reply.Status() == kUnauthorizedStatus) {
    Log(LogLevel::Error,
        isForContacts ? "[3REVA - CQuroExchangeWebService::RequestDoneFor_EWS_ContactsRequest]"
                      : "[CQuroExchangeWebService::RequestDoneFor_EWS_Calendar]",
        " Auth Failed! GetRetCode: 401");
  }
  if (isForContacts) return;
  Log(LogLevel::Info,
      "[CQuroExchangeWebService::RequestDoneFor_EWS_Calendar] ret: ", reply.Status(),
      ", type: ", reply.Request().m_type);
}

// Whether the server still offers the account's way to log in.

void CQuroExchangeWebService::CheckMethod(const Reply& reply, int32_t account) {
  if (reply.Status() != kUnauthorizedStatus || account != m_accountNumber) return;
  int32_t methods = 0;
  Text id;
  const bool isTold = ReadMethods(reply.Request(), methods);
  Log(LogLevel::Info,
      "[3REVA - CQuroExchangeWebService::CheckEWSSupportAuthMethod] authenticationMethods: ",
      methods, ", has method: ", int(isTold), ", original method: ", m_method);
  if (!isTold) {
    AskForMethods(id, true);
  } else if (!IsMethodAmong(methods)) {
    TellRefusal(IsForContacts(reply));
  }
}

bool CQuroExchangeWebService::IsMethodAmong(int32_t methods) const {
  if (m_method == kExchangeBasic) return methods & kExchangeBasic;
  if (m_method == kExchangeNtlm) return methods & (kExchangeNtlm | kExchangeNegotiate);
  return true;
}

void CQuroExchangeWebService::TellRefusal(bool onlyForContacts) {
  constexpr int32_t kMethodGone = 5037;
  if (m_sink && !onlyForContacts) m_sink->OnAuthenticationFailed(kMethodGone, kUnauthorizedStatus);
  if (m_contactsSink) m_contactsSink->OnAuthenticationFailed(kMethodGone, kUnauthorizedStatus);
}

/// Asks without a login, so that the server has to say what it wants.
bool CQuroExchangeWebService::AskForMethods(Text& id, bool afterRefusal) {
  Draft draft = Get(m_core.context, m_account.ewsUrl, "", 188);
  draft.NoCommonHeaders().ReplyHeaders().FreshConnection().Policy(ExchangePolicy());
  draft.RefuseIf(!m_sink);
  const auto read = [this, afterRefusal, account = m_accountNumber](Reply& reply) {
    int32_t methods = 0;
    const bool isTold = !reply.HasFailed() && ReadMethods(reply.Request(), methods);
    const int32_t code = isTold ? 0 : CodeOfTransfer(reply);
    Log(LogLevel::Info,
        "[3REVA - CQuroExchangeWebService::RequestDoneFor_EWS_GetAuthenticationMethods] ",
        "requestID: ", reply.Id(), ", response code: ", reply.Status(),
        ", auth changed: ", int(afterRefusal), ", result: ", code);
    if (afterRefusal) {
      if (isTold && account == m_accountNumber && !IsMethodAmong(methods)) TellRefusal();
    } else if (m_sink) {
      m_sink->OnAuthenticationMethods(reply.Id(), code, methods);
    }
  };
  const bool isSent = Submit(m_core, id, draft.Finish(), read);
  if (isSent) LogSent(188, id);
  return isSent;
}
