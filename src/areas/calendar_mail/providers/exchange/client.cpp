#include "areas/calendar_mail/providers/exchange/client.h"

#include "areas/calendar_mail/providers/exchange/soap_reply.h"
#include "platform/log.h"

using namespace NV_webservice::httprequest;
using Welm::Log;
using Welm::LogLevel;

namespace {

constexpr ReaderRow kReaders[] = {
    {180, "QEWS::RDF_EWS_Autodiscover"},
    {181, "QEWS::RDF_EWS_Autodiscover"},
    {182, "QEWS::RDF_EWS_Autodiscover"},
    {183, "QEWS::RDF_EWS_FindItem"},
    {184, "QEWS::RDF_EWS_GetItem"},
    {185, "QEWS::RDF_EWS_GetItems"},
    {186, "QEWS::RDF_EWS_CreateItem"},
    {187, "QEWS::RDF_EWS_DeleteItem"},
    {188, "QEWS::RDF_EWS_GetAuthenticationMethods"},
    {189, "QEWS::RDF_EWS_GetServerTimeZoneInfo"},
    {190, "QEWS::RDF_EWS_UpdateItem"},
    {191, "QEWS::RDF_EWS_UpdateItems"},
    {192, "QEWS::RDF_EWS_RetrieveContactsIds"},
    {193, "QEWS::RDF_EWS_RetrieveAllContacts"},
    {194, "QEWS::RDF_EWS_CreateContact"},
    {195, "QEWS::RDF_EWS_AddPhoneNumber"},
    {196, "QEWS::RDF_EWS_GetFolderProperties"},
    {197, "QEWS::RDF_EWS_ListContactFolders"},
    {198, "QEWS::RDF_EWS_DeclineItem"},
};

bool IsForContacts(const Reply& reply) {
  const int32_t type = reply.Request().m_type;
  return type >= 192 && type <= 197 && type != 196;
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
  return Submit(m_core, id, WithLogin(draft.Finish(), m_method),
                [this, read = std::move(read)](Reply& reply) {
                  read(reply);
                  if (reply.Status() == kUnauthorizedStatus) CheckMethod(reply);
                });
}

// Whether the server still offers the account's way to log in.

void CQuroExchangeWebService::CheckMethod(const Reply& reply) {
  int32_t methods = 0;
  Text id;
  const bool isTold = ReadMethods(reply.Request(), methods);
  Log(LogLevel::Error, "3REVA - [CQuroExchangeWebService] refused, offered methods: ", methods,
      ", own method: ", m_method);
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
  return Submit(m_core, id, draft.Finish(), [this, afterRefusal](Reply& reply) {
    int32_t methods = 0;
    const bool isTold = !reply.HasFailed() && ReadMethods(reply.Request(), methods);
    if (afterRefusal) {
      if (isTold && !IsMethodAmong(methods)) TellRefusal();
    } else if (m_sink) {
      const int32_t code = isTold ? 0 : CodeOfTransfer(reply);
      m_sink->OnAuthenticationMethods(reply.Id(), code, methods);
    }
  });
}
