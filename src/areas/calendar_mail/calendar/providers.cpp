#include "areas/calendar_mail/calendar/service.h"

#include "core/constants.h"
#include "httprequest/url_parts.h"
#include "platform/json.h"

using namespace NV_webservice::httprequest;

namespace {

using Text = Welm::CStringT;

constexpr int32_t kOtherFailure = -1, kTokenRefused = 111, kBadRequest = 112, kTokenInvalid = 4039,
                  kDeleted = 5035;

Draft Begin(CNVWebServiceContext& context, const CalendarRow& row, const Text& server,
            const char* service) {
  const bool isOnServer = row.path[0] == '/';
  return {context, row.method, server, isOnServer ? "" : service, kTypedRequest};
}

/// In the clear, where others read along, it stays at home.
bool AddToken(CHttpRequest& request, const CalendarRequest& r) {
  const bool isWanted = r.m_useAccessToken && IsHttps(request.GetURL());
  return !isWanted || request.AddBearerAuthorization(r.m_accessToken.Reveal());
}

/// What Google's calendars and the own ones say of an error.
struct Error {
  int32_t code = 0;
  Text status, message;
  Text reason;  // of the first of several
};

bool ReadError(Reply& reply, Error& error) {
  const Json::Value* const json = reply.Json();
  if (!json || !json->isObject() || !(*json)["error"].isObject()) return false;
  const Json::Value& told = (*json)["error"];
  Welm::Take(told, {{"code", error.code}, {"status", error.status}, {"message", error.message}});
  const Json::Value& errors = told["errors"];
  if (errors.isArray() && !errors.empty()) Welm::Take(errors[0], {{"reason", error.reason}});
  return true;
}

// Google.

Draft BeginAtGoogle(CNVWebServiceContext& context, const CalendarRow& row, const CalendarRequest&) {
  Draft draft = Begin(context, row, g_GoogleApisHost, "calendar/v3");
  draft.ReplyHeaders();
  return draft;
}

int32_t JudgeGoogle(Reply& reply) {
  Error error{.code = reply.Status()};
  ReadError(reply, error);
  const Text& text = error.status.empty() ? error.message : error.status;
  switch (error.code) {
    case 400:
      return kBadRequest;
    case 401:
      return text.CompareNoCase("UNAUTHENTICATED") ? kTokenRefused : kTokenInvalid;
    case 404:
      return 404;
    case 410:
      return error.reason.CompareNoCase("deleted") ? kOtherFailure : kDeleted;
    default:
      return kOtherFailure;
  }
}

// The product's own calendars.

/// Who the user is, Google knows also here.
Draft BeginAtOwnService(CNVWebServiceContext& context, const CalendarRow& row,
                        const CalendarRequest& r) {
  const bool isForGoogle = row.ownCode == CalendarWorker_Quro_GetUserProfile;
  const Text server = isForGoogle ? Text(g_GoogleApisHost) : r.m_baseUrl;
  Draft draft = Begin(context, row, server, "qcalendar/v1");
  draft.ReplyHeaders().Gzip().Header("Client-Version", "mac-" + Text(kServiceVersion));
  return draft;
}

struct KnownError {
  int32_t code;
  Text Error::*where;
  const char* text;  // null: any
  int32_t result;
};

constexpr KnownError kKnownErrors[] = {
    {400, &Error::message, "Calendar already exist", 5023},
    {400, &Error::message, "Invalid time.", 5025},
    {403, &Error::message, "You don't have permission to access", 5021},
    {404, &Error::message, "Calendar not found", 5022},
    {410, &Error::reason, "deleted", kDeleted},
    {429, &Error::message, nullptr, 5026},
    {500, &Error::message, "Attachment Store is not turned on.", 5024},
};

int32_t JudgeOwnService(Reply& reply) {
  Error error;
  if (!ReadError(reply, error) || !(*reply.Json())["error"]["message"].isString()) {
    return kOtherFailure;
  }
  for (const KnownError& known : kKnownErrors) {
    const bool isMeant = !known.text || !(error.*known.where).CompareNoCase(known.text);
    if (known.code == error.code && isMeant) return known.result;
  }
  return error.code ? error.code : kOtherFailure;
}

// Microsoft Graph.

Draft BeginAtGraph(CNVWebServiceContext& context, const CalendarRow& row,
                   const CalendarRequest& r) {
  Draft draft = Begin(context, row, r.m_baseUrl, "");
  draft.Policy();
  return draft;
}

/// The next page may be anywhere.
bool AddTokenAtHome(CHttpRequest& request, const CalendarRequest& r) {
  return !LeadsTo(request.GetURL(), r.m_baseUrl) || AddToken(request, r);
}

int32_t JudgeGraph(Reply& reply) {
  if (reply.Status() != 401) return kOtherFailure;
  const Json::Value* const json = reply.Json();
  Text code;
  if (json && json->isObject()) Welm::Take((*json)["error"], {{"code", code}});
  return code.CompareNoCase("InvalidAuthenticationToken") ? kTokenRefused : kTokenInvalid;
}

// Exchange.

Draft BeginAtExchange(CNVWebServiceContext& context, const CalendarRow& row,
                      const CalendarRequest& r) {
  const auto* const exchange = dynamic_cast<const CalendarExchangeRequest*>(&r);
  Draft draft = Begin(context, row, exchange ? exchange->m_ewsUrl : Text(), "");
  draft.Policy({.proxyAuthPolicy = 1, .skipProxyProblemCheck = 1});
  return draft;
}

/// Without a login, Exchange answers nobody.
bool AddExchangeLogin(CHttpRequest& request, const CalendarRequest& r) {
  if (!IsHttps(request.GetURL())) return false;
  if (r.m_useAccessToken && !r.m_accessToken.IsEmpty()) return AddToken(request, r);
  constexpr int32_t kBasic = 1, kNtlm = 8, kNtlmScheme = 2;  // the first two are libcurl's
  const auto& exchange = dynamic_cast<const CalendarExchangeRequest&>(r);
  request.SetHttpAuth(exchange.m_authScheme == kNtlmScheme ? kNtlm : kBasic);
  return request.SetUserPassword(exchange.m_userName, exchange.m_password.Reveal());
}

int32_t JudgeExchange(Reply& reply) {
  if (reply.Status() == 401) return kTokenRefused;
  return reply.Status() == 400 ? kBadRequest : kOtherFailure;
}

}  // namespace

constinit const CalendarProvider g_googleCalendars = {BeginAtGoogle, AddToken, JudgeGoogle},
                                 g_ownCalendars = {BeginAtOwnService, AddToken, JudgeOwnService},
                                 g_graphCalendars = {BeginAtGraph, AddTokenAtHome, JudgeGraph},
                                 g_exchangeCalendars = {BeginAtExchange, AddExchangeLogin,
                                                        JudgeExchange};
