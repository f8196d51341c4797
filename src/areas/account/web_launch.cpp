#include "areas/account/account_calls.h"

#include <algorithm>

#include "areas/account/account.h"
#include "crypto/core/hashes.h"
#include "crypto/encodings.h"
#include "httprequest/url_parts.h"
#include "launch_web_sink.h"
#include "platform/guid.h"
#include "platform/json.h"

using Text = Welm::CStringT;
using Values = IQuroLaunchWebSink::Values;

namespace {

constexpr int32_t kChat = 411, kShare = 413;
constexpr std::string_view kPlaces = "%s/%s";

Text MakeNonce() {
  Text nonce = crypto::ToBase64(crypto::Sha256(Welm::WelmGUID().GetStr(0)));
  std::ranges::replace_if(
      nonce, [](char c) { return c == '+' || c == '/' || c == '='; }, '-');
  return nonce;
}

/// Only the product's own servers may learn the nonce.
RequestPtr CreateLaunchOnceRequest(CNVWebServiceContext& context, int32_t type, const Text& server,
                                   const Text& nonce) {
  const Text url = WithHttps(server);
  Draft draft = Post(context, context.MayKnowUser(url) ? url : context.GetWebServerURL(),
                     "launch/once", type);
  draft.Needs(nonce).Carries(nonce).Version().Param("nonce", nonce).NoCommonHeaders();
  const Text client = Escaped(context.GetClientGUID()).text;
  if (!client.empty()) {
    draft.Header("QM-CID", client).HeaderLine(type == kChat ? "cmd:chat" : "cmd:share");
  }
  return draft.Finish();
}

/// False for anything but an object.
bool ReadValues(const Json::Value* json, Values& values) {
  if (!json || !json->isObject()) return false;
  for (const std::string& name : json->getMemberNames()) {
    const Json::Value& value = (*json)[name];
    values[name] = value.isString() ? value.asString() : Welm::WriteJson(value);
  }
  return true;
}

/// Hosts know a launch that got no answer by its address.
void TellLaunch(HubCore& hub, decltype(&IQuroLaunchWebSink::OnLaunchChatResult) operation,
                Account::CHttpRequest& request, bool failed) {
  const auto& sink = hub.launchSink;  // may be taken back with the first of these calls
  if (!sink) return;
  hub.OnHttpRequestFinished(request, failed);
  if (!sink) return;
  if (failed) return (sink->*operation)(request.GetURL(), ResultCode::kNoReply, {});
  Values values;
  Reply reply(request, failed);
  const bool isGood = reply.Status() == kGoodStatus && ReadValues(reply.Json(), values);
  (sink->*operation)(request.GetRequestID(), isGood ? 0 : int32_t(request.GetErrorCode()), values);
}

}  // namespace

void AccountCalls::ServeWebLaunch() {
  HubCore& hub = m_hub;
  hub.completions.Add(kChat, [&hub](Account::CHttpRequest& request, bool failed) {
    TellLaunch(hub, &IQuroLaunchWebSink::OnLaunchChatResult, request, failed);
  });
  hub.completions.Add(kShare, [&hub](Account::CHttpRequest& request, bool failed) {
    TellLaunch(hub, &IQuroLaunchWebSink::OnLaunchShareResult, request, failed);
  });
}

bool AccountCalls::BuildWebLaunchUrl(const Text& prefix, const Text& urlTemplate, Text& nonce,
                                     Text& url) {
  if (nonce.empty()) nonce = MakeNonce();
  Text scheme, host, path, query;
  if (prefix.empty() || !urlTemplate.ends_with(kPlaces) ||
      !NV_webservice::httprequest::SplitURL(urlTemplate, scheme, host, path, query) ||
      scheme.empty() || host.empty()) {
    return false;
  }
  const Text place = prefix + "/" + nonce;
  url = urlTemplate;
  for (size_t at = 0; (at = url.find(kPlaces, at)) != url.npos; at += place.size()) {
    url.replace(at, kPlaces.size(), place);
  }
  return true;
}

bool AccountCalls::LaunchChatOnWeb(const Text& server, const Text& nonce) {
  Text requestId;
  return Submit(m_hub, requestId, CreateLaunchOnceRequest(m_hub.context, kChat, server, nonce));
}

bool AccountCalls::LaunchShareOnWeb(const Text& server, const Text& nonce) {
  Text requestId;
  return Submit(m_hub, requestId, CreateLaunchOnceRequest(m_hub.context, kShare, server, nonce));
}
