// A client of the marketplace and of the apps in the client. It gets the token that most requests
// need, and sends again what a server wants to have once more.
#pragma once

#include <map>

#include "core/hub_core.h"
#include "marketplace/marketplace_api.h"
#include "qNet/url_request_client.h"
#include "requests/draft.h"

struct MarketplaceToken : MarketplaceBaseRequest {
  MarketplaceToken() : MarketplaceBaseRequest(3001) {}

  Welm::CSensitiveStringT m_apiToken;
  Welm::CStringT m_domain;
};

/// What the requests of an app tell beside what all of them do.
struct AppHeaders {
  bool appToken = true;  // where the request needs it
  Welm::CStringT actionCap = {};
  Welm::CSensitiveStringT meetingToken = {};
  bool authValid = false;  // they also show the web session
  Welm::CStringT deviceType = {};
  Welm::CStringT authFeatureOption = {};
  Welm::CSensitiveStringT lobbyWindowToken = {};
  Welm::CSensitiveStringT roomToken = {};
  Welm::CSensitiveStringT userMeetingToken = {};
};

class CMarketplace : public IQuroMarketplaceAPI {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using HttpMethod = NV_webservice::httprequest::HttpMethod;
  using Secret = Welm::CSensitiveStringT;
  using Text = Welm::CStringT;

  enum Mode : int32_t { kDefault, kApps, kSecondApps };

  CMarketplace(HubCore& core, Mode mode) : m_core(core), m_mode(mode) {}

  int32_t SendRequest(BaseRequest* request) override;
  int32_t SendRequestWithNewId(BaseRequest* request) override;
  int32_t SendRequestDirect(BaseRequest* request) override;
  void CancelAppTokenRequests(int32_t contextKind) override;
  void SetBaseUrl(const Text& url, int32_t kind) override;
  void Reset() override;
  void UpdateWebSessionState() override;

  // What the hub tells.

  /// The URL begins with the server, and has "/?" behind it.
  void SetBaseUrlFromSignIn(const Text& url);
  /// With every tick.
  void ResendQueuedRequests();
  void SessionRenewed() { SendEach(kForSession); }
  void SessionRefreshFailed();
  /// The servers stay.
  void ForgetUser();

  // What the road of typed requests asks.

  RequestPtr BuildRequest(MarketplaceBaseRequest& r);
  void HandleMarketplaceReply(MarketplaceBaseRequest& r, Reply& reply);

  // What those need who write the requests.

  CNVWebServiceContext& Context() { return m_core.context; }
  bool HasValidToken() const;
  const Secret& Token() const { return m_token; }
  const Secret& SessionId() { return m_core.session.GetMemo(kWebSessionMemo).m_value; }

  /// Where the request goes. Waiting times belong to this address, too.
  Text ServerOf(const MarketplaceBaseRequest& r);
  /// Whether the server has asked to be left alone for a while.
  bool IsInRetryWindow(const Text& server);
  /// Something that tells who asks. Empty when the server that the request names may not know it.
  Text ForServerOf(const MarketplaceBaseRequest& r, const Secret& text) {
    return Context().ForServer(ServerOf(r), text);
  }
  Draft ToMarketplace(const MarketplaceBaseRequest& r, HttpMethod method, std::string_view path);
  Draft ToApp(const QappMarketplaceBaseRequest& r, HttpMethod method, std::string_view path,
              const AppHeaders& own = {});

 private:
  enum Reason { kForNextTick, kForToken, kForSession };
  /// What a request has left with, kept beside it.
  struct Departure {
    Text server;
    Secret token;
    int32_t user = -1;
  };

  Text RewriteHost(const Text& url) const;

  qNet::OpenRequests& Open() { return m_core.client->GetOpenRequests(); }
  bool Hold(BaseRequest& request, Reason reason) { return Open().Hold(request, {this, reason}); }
  void SendEach(Reason reason);
  bool LacksToken(const BaseRequest& typed) const;
  void EndEach(Reason reason, int32_t result);

  bool RequestToken();
  void OnTokenRequestDone();

  bool MaySendAgain(MarketplaceBaseRequest& r, const Departure& left) const;
  void RenewSession(MarketplaceBaseRequest& r, const Departure& left, const CHttpRequest& refused);
  void RenewToken(MarketplaceBaseRequest& r, const Departure& left);
  void FollowRedirect(MarketplaceBaseRequest& r, const Departure& left, const Text& url);
  void LeaveAlone(const Text& server, const Text& seconds);

  HubCore& m_core;
  const Mode m_mode;

  Text m_baseUrl;
  Text m_altBaseUrl;  // for apps of the third context
  Secret m_token;
  Text m_tokenBaseUrl;                               // the server that has given the token
  std::unique_ptr<MarketplaceToken> m_tokenRequest;  // under way or waiting
  std::map<Text, Welm::TimeDelta> m_retryNotBefore;  // by server, in the uptime of the machine

  int32_t m_user = 0;  // changes when the user does
  bool m_isForgetting = false;
};
