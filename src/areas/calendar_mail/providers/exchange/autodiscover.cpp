// Finds the server's address by the user's.
#include "areas/calendar_mail/providers/exchange/client.h"
#include "areas/calendar_mail/providers/exchange/soap_reply.h"
#include "httprequest/url_parts.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;

struct CQuroExchangeWebService::Search {
  int32_t type;  // of the request; the last one has nothing after it
  Text url;      // over plain http nobody logs in, and only a redirect counts
  Text domain;   // of the user
  Text userName;
  int32_t redirects = 0;
  bool isRumour = false;  // anybody on the way may have led here
};

namespace {

constexpr int32_t kAtDomain = 180, kAtHost = 181, kLast = 182;

Markup Question(const Text& userName) {
  return Xml(
      "<?xml version='1.0' encoding='utf-8'?><Autodiscover xmlns="
      "'http://schemas.microsoft.com/exchange/autodiscover/outlook/requestschema/2006'><Request>"
      "<EMailAddress>$</EMailAddress><AcceptableResponseSchema>"
      "http://schemas.microsoft.com/exchange/autodiscover/outlook/responseschema/2006a"
      "</AcceptableResponseSchema></Request></Autodiscover>",
      userName);
}

bool IsInDomain(const Text& url, const Text& domain) {
  return IsSameOrBelow(CertifiedHost(url), CertifiedHost("https://" + domain));
}

/// Empty when the answer names no address.
Text ReadAnswer(std::string_view body, std::vector<ExchangeAlternativeMailbox>& mailboxes) {
  tinyxml2::XMLDocument answer;
  answer.Parse(body.data(), body.size());
  const XmlElement* const account = Find(answer.RootElement(), "Response/Account");
  const Text url = TextOf(Find(account, "Protocol/EwsUrl"));
  if (url.empty()) return url;
  for (const XmlElement* mailbox : FindAll(account, "AlternativeMailbox")) {
    mailboxes.push_back(
        {TextOf(Find(mailbox, "DisplayName")), TextOf(Find(mailbox, "SmtpAddress"))});
  }
  return url;
}

}  // namespace

bool CQuroExchangeWebService::EWS_Autodiscover(Text& id) {
  const int at = m_account.userName.Find("@");
  if (at < 0) return false;
  const Text domain = m_account.userName.substr(at + 1);
  return Discover({kAtDomain, "https://" + domain + "/autodiscover/autodiscover.xml", domain,
                   m_account.userName},
                  id);
}

bool CQuroExchangeWebService::Discover(const Search& search, Text& id) {
  const bool isSafe = IsHttps(search.url);
  Draft draft = Post(m_core.context, search.url, "", search.type);
  draft.NoCommonHeaders().NoRedirects().ReplyHeaders().RefuseIf(!m_sink);
  isSafe ? draft.Body(Question(m_account.userName).Text(), kXml) : draft.Method(kGet);
  RequestPtr request = draft.Finish();
  if (isSafe) request = WithLogin(std::move(request), kExchangeNtlm);
  return Submit(m_core, id, std::move(request),
                [this, search, account = m_accountNumber](Reply& reply) {
                  LogReply(reply);
                  OnDiscovered(search, reply);
                  CheckMethod(reply, account);
                });
}

void CQuroExchangeWebService::OnDiscovered(const Search& search, Reply& reply) {
  constexpr int32_t kFound = 200, kMoved = 302, kMostRedirects = 10;
  const int32_t status = reply.HasFailed() ? -1 : reply.Status();
  Search next = search;
  next.type = kLast;
  next.url.clear();
  next.isRumour |= !IsHttps(search.url);
  ++next.redirects;
  if (status == kMoved && next.redirects <= kMostRedirects) {
    reply.Request().GetResponseHeader("Location", next.url);
    if (!IsHttps(next.url)) next.url.clear();
  } else if (status == 0 && search.type != kLast) {
    next.type = search.type + 1;
    next.url = (next.type == kAtHost ? "https" : "http") + Text("://autodiscover.") +
               search.domain + "/autodiscover/autodiscover.xml";
  }
  if (search.userName != m_account.userName) next.url.clear();  // the login is another user's now
  // Outside his domain, only the user can tell whether his login goes there.
  const bool isDoubtful = next.isRumour && !IsInDomain(next.url, search.domain);
  Text id, ewsUrl = isDoubtful ? std::exchange(next.url, {}) : Text();
  if (!next.url.empty() && Discover(next, id)) return;

  int32_t code = CodeOfTransfer(reply);
  std::vector<ExchangeAlternativeMailbox> mailboxes;
  if (status == kFound && !reply.Body().empty()) {
    if (IsHttps(search.url)) ewsUrl = ReadAnswer(reply.Body(), mailboxes);
    code = ewsUrl.empty() ? ResultCode::kIncomplete : 0;
  }
  if (m_sink) m_sink->OnAutodiscover(reply.Id(), code, ewsUrl, mailboxes);
}
