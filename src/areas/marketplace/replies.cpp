// What a reply means: it is read, or the request goes out again with what its server wants.
#include <json/value.h>

#include "areas/marketplace/client.h"
#include "areas/marketplace/rows.h"
#include "platform/json.h"
#include "platform/numbers.h"

namespace {

using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
using Text = Welm::CStringT;

enum XCode : int64_t { kKeyExpired = 401, kForbidden = 403, kMoved = 302, kTooMany = 429 };

constexpr int32_t kMostAttempts = 3;
constexpr int32_t kTokenType = 3001, kAppTokenType = 3510;

bool IsApp(int32_t type) {
  return type >= 3501 && type <= 3699;
}

Text HeaderOf(const CHttpRequest& request, const char* name) {
  Text value;
  request.GetResponseHeader(name, value);
  value.TrimLeft();
  value.TrimRight();
  return value;
}

int64_t NumberOf(const Text& text) {
  int64_t number = 0;
  Welm::StringToInt64(text, number);
  return number;
}

/// False without a code.
bool ParseCodeAndMessage(Reply& reply, int64_t& code, Text& message) {
  Json::Value value;
  if (const Json::Value* const json = reply.Json()) Welm::Take(*json, {{"code", value}});
  if (!value.isInt64()) return false;
  code = value.asInt64();
  Welm::Take(*reply.Json(), {{"message", message}});
  return true;
}

/// Else a token is to be renewed, or it is the app's own matter.
bool WantsSession(int32_t type, Reply& reply) {
  constexpr int64_t kSessionExpired = 40101;
  int64_t code = 0;
  Text message;
  if (type != kAppTokenType) return type == kTokenType;
  return ParseCodeAndMessage(reply, code, message) && code == kSessionExpired;
}

void ReadAppReply(QappMarketplaceBaseRequest& r, Reply& reply, int64_t xCode) {
  constexpr int32_t kTimedOut = 28;
  constexpr int64_t kTokenRefused = 40102, kCode40323 = 40323, kCode7001 = 7001;
  constexpr int64_t kAppCodes[] = {4034, 4037, 4038, 4039, 4041};
  if (!r.m_nextAppClientId.empty()) r.m_appClientId = std::exchange(r.m_nextAppClientId, {});
  const int32_t curlCode = reply.Request().GetCurlCode();
  r.m_httpStatus = reply.Status();
  r.m_replyBody = Text(reply.Body());
  r.m_replyBody.TrimLeft();
  r.m_replyBody.TrimRight();
  r.m_replySucceeded = r.IsSuccessStatus(r.m_httpStatus) && xCode == 0 && curlCode == 0;
  if (r.m_replySucceeded) {
    r.m_appReplyCode = 0;
    return;
  }
  if (curlCode == kTimedOut) r.m_appReplyCode = -2;

  int64_t code = 0;
  if (!ParseCodeAndMessage(reply, code, r.m_appReplyMessage)) return;
  r.m_appReplyCode = int32_t(code);
  if (xCode == kForbidden && code == kCode7001) {
    r.m_forbidden7001Flag = true;
  } else if (std::ranges::find(kAppCodes, code) != std::end(kAppCodes)) {
    r.m_appCodeFlag = true;
  } else if (code == kTokenRefused && !r.m_appToken.IsEmpty()) {
    ++r.m_appTokenRejectCount;
    r.m_appTokenValid = false;
  } else if (code == kCode40323) {
    r.m_code40323Flag = true;
  }
}

}  // namespace

void CMarketplace::HandleMarketplaceReply(MarketplaceBaseRequest& r, Reply& reply) {
  CHttpRequest& request = reply.Request();
  const auto* const kept = std::any_cast<Departure>(&request.m_userData);
  const Departure left = kept ? *kept : Departure{};
  const int32_t type = r.m_typedRequestId;
  const bool isGood = !reply.HasFailed() && reply.Status() == 200;
  const int64_t xCode = NumberOf(HeaderOf(request, "X-Code"));
  r.m_trackingId = HeaderOf(request, "x-qm-trackingid");
  r.m_replyStatus = reply.Status();

  switch (isGood ? xCode : 0) {
    case kKeyExpired:
      if (WantsSession(type, reply)) return RenewSession(r, left, request);
      if (!IsApp(type)) return RenewToken(r, left);
      break;
    case kMoved:
      return FollowRedirect(r, left, HeaderOf(request, "X-Redrict-Url"));  // as servers spell it
    case kTooMany:
      r.m_result = kTooMany;
      return LeaveAlone(left.server, HeaderOf(request, "X-Retry-Time"));
  }
  if (auto* const app = dynamic_cast<QappMarketplaceBaseRequest*>(&r)) {
    return ReadAppReply(*app, reply, xCode);
  }
  const MarketplaceRow* const row = FindMarketplaceRow(type);
  const Json::Value* const json = isGood ? reply.Json() : nullptr;
  if (!row || !row->read || !json || !json->isObject()) return;
  const bool isToGoOn = row->read(r, *json);
  if (isToGoOn && left.user == m_user) {
    Hold(r, kForNextTick);
  } else if (isToGoOn) {
    r.m_result = -1;  // the rest would be asked in the next user's name
  }
}

/// Three attempts, all of the same user.
bool CMarketplace::MaySendAgain(MarketplaceBaseRequest& r, const Departure& left) const {
  return ++r.m_retryCount < kMostAttempts && left.user == m_user;
}

void CMarketplace::RenewSession(MarketplaceBaseRequest& r, const Departure& left,
                                const CHttpRequest& refused) {
  r.m_result = kKeyExpired;
  if (!MaySendAgain(r, left) || !m_core.session.UpdateWebSessionState(refused)) return;
  if (left.user == m_user) Hold(r, kForSession);  // unless the host has signed out meanwhile
}

/// Several requests may be refused with one token; it is renewed once.
void CMarketplace::RenewToken(MarketplaceBaseRequest& r, const Departure& left) {
  r.m_result = kKeyExpired;
  if (!MaySendAgain(r, left)) return;
  if (left.token == m_token) {
    m_token.Clear();
    m_tokenBaseUrl.clear();
  }
  if (HasValidToken()) {
    Hold(r, kForNextTick);
  } else if (RequestToken()) {
    Hold(r, kForToken);
  }
}

void CMarketplace::FollowRedirect(MarketplaceBaseRequest& r, const Departure& left,
                                  const Text& url) {
  r.m_result = kMoved;
  // The request shows who asks, so nobody else may get it.
  if (!MaySendAgain(r, left) || !Context().MayKnowUser(url)) return;
  r.m_baseUrlOverride = url;
  Hold(r, kForNextTick);
}

void CMarketplace::LeaveAlone(const Text& server, const Text& seconds) {
  constexpr int64_t kYear = 366 * 24 * 3600;
  const int64_t wait = std::clamp<int64_t>(NumberOf(seconds), 0, kYear);
  m_retryNotBefore[server] = Welm::Time::Uptime() + Welm::TimeDelta::FromSeconds(wait);
}
