#include "areas/account/account_calls.h"

#include "httprequest/header_lines.h"
#include "qNet/url_request_client.h"

using NV_webservice::httprequest::Trimmed;

/// Of two cookies with one name the first counts.
void AccountCalls::SetCookies(const Text& cookies) {
  CNVWebServiceContext::Cookies items;
  Text pair;
  for (int next = cookies.Tokenize(';', 0, pair); next; next = cookies.Tokenize(';', next, pair)) {
    const size_t equals = pair.find('=');
    if (equals == pair.npos) continue;
    const Text name = Trimmed(pair.substr(0, equals));
    items.try_emplace(name, CNVWebServiceContext::HttpCookieItem{
                                .name = name, .value = Trimmed(pair.substr(equals + 1))});
  }
  m_hub.context.MergeCookies(items);
}

void AccountCalls::SetUserSessionFlag(int32_t flag) {
  constexpr int32_t kOfMeetings = 1;
  if (m_hub.client) m_hub.client->SetLimitFlag(flag);
  if (flag) return;
  m_hub.context.SetUserRecord({});
  m_hub.context.SetDomainRecord(kOfMeetings, {});
}
