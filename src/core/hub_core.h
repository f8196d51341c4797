// All that an area sees of the hub.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "core/completions.h"
#include "core/context.h"
#include "core/event_log.h"
#include "core/session.h"
#include "core/sink_list.h"
#include "core/typed_requests.h"
#include "core/web_service_crypto_util.h"
#include "httprequest/web_addresses.h"
#include "platform/worker.h"
#include "telemetry/monitor_log/quro_monitor_log_sampling.h"
#include "web_service_sink.h"

namespace com::norvane::webapp::proto {
class Response;
}
class IGenericMessageSink;
class INetDiagnosticListener;
class INetDiagnosticSink;
class IQuroLaunchWebSink;
class IQuroMeetingAppWebAPISink;
class qEmitterFactory;
enum class BizOperation : int32_t;
namespace NV_webservice {
class CallbackableEntity;
}
namespace qNet {
class IUrlRequestClient;
class IUrlRequestClientInternal;
}  // namespace qNet

struct HubCore : NV_webservice::httprequest::IWebAddresses {
  SinkList<INVWebServiceSink> sinks;
  std::unique_ptr<Welm::Worker> worker;  // from after-init to before-term
  QuroCryptoUtilImp_webService crypto;
  CNVWebServiceContext context;
  User& user = context.user;
  QuroSessionMgr session{*this};

  // The one client that sends all requests, as areas see it and as the host does.
  qNet::IUrlRequestClientInternal* client = nullptr;
  qNet::IUrlRequestClient* hostClient = nullptr;
  Completions completions;
  Completions dropped;  // of requests that have found no way in time
  TypedRequests typedRequests{*this};
  qEmitterFactory* emitters = nullptr;  // each area adds those of its business calls

  /// Everything that lives with the hub. Its order is the order of the tick.
  std::vector<HubService*> services;
  /// In this tick, after the network had changed.
  bool hasProxyDetectionEnded = false;

  // The host's, and may be missing.
  IGenericMessageSink* messageSink = nullptr;
  IQuroLaunchWebSink* launchSink = nullptr;
  IQuroMeetingAppWebAPISink* meetingAppSink = nullptr;
  INetDiagnosticSink* diagnosticSink = nullptr;
  INetDiagnosticListener* diagnosticListener = nullptr;

  NV_webservice::QuroMonitorLogSampling sampling;  // of telemetry events
  EventLog events;
  Welm::CStringT localAddress;             // empty until a request has shown it
  std::vector<Welm::CStringT> ownOrigins;  // further sites whose links are the product's
  Welm::CStringT linkHostURL;              // links to its host open in the client
  Welm::CStringT dtHelpUrl, dtResultUrl;   // of the last meeting that has named them
  Welm::CStringT latestVersion;            // of the client, as the last meeting has told
  int32_t useStoredServerURL = 0;          // requests go to the account's own fixed web server

  // What the accounts supply.

  /// Asks for a new web session id. False: that isn't possible.
  std::function<bool()> EmitRequestToRefreshSessionID;
  /// Keeps the request while the user solves a captcha. False: its server doesn't want one.
  std::function<bool(CNVWebServiceContext::CHttpRequest&)> HoldForCaptcha;
  /// Takes the reply to a business call as that of a sign-in. True: the call is sent again.
  std::function<bool(CNVWebServiceContext::CHttpRequest&, bool failed)> ReadActivation;

  // What the business services supply.

  /// False: nothing was sent, and the record isn't called back.
  std::function<bool(BizOperation, std::shared_ptr<NV_webservice::CallbackableEntity>)> SendBizCall;

  HubCore() = default;
  HubCore(const HubCore&) = delete;

  Welm::CStringT GetWebAddress() override { return context.GetWebServerURL(); }
  /// The account's own fixed web server, if requests go there; else the usual one.
  Welm::CStringT GetAccountServerURL() {
    return useStoredServerURL ? user.urls.webDomain : context.GetWebServerURL();
  }
  const std::vector<Welm::CStringT>& GetOwnOrigins() override { return ownOrigins; }

  /// Who serves what, from a reply to the signed-in user or (`inMeeting`) to a participant. Stores
  /// it, and tells the sinks, when such replies are trusted. Without a request, the host has
  /// brought the reply: then only servers count that are known already.
  void ApplyServerDomainFromResponse(const CNVWebServiceContext::CHttpRequest* request,
                                     const com::norvane::webapp::proto::Response& reply,
                                     int32_t inMeeting, ServerDomainInfo& info);
  /// The same for hosts that stand in for the usual ones.
  void OnProxyDomainReceived(const CNVWebServiceContext::CHttpRequest& request,
                             const com::norvane::webapp::proto::Response& reply, int32_t inMeeting,
                             ProxyDomainInfo_s& info);
  /// Nothing stays of what was known before, but for the server of the user's contacts.
  void SetAccountURLSet(const ProxyDomainInfo_s& urls);
  /// Mode 0: from the last run, 1: from a meeting, 2: from a sign-in of that kind. The web server
  /// may change with it.
  void SetServerDomainInfo(int32_t mode, const ServerDomainInfo& info, int32_t loginKind);
  /// The host's own choice.
  void SetWebDomain(const Welm::CStringT& url);

  /// Tells the sinks about a request that failed or was sent elsewhere.
  void OnHttpRequestFinished(const CNVWebServiceContext::CHttpRequest& request, bool failed);

  /// Whether the host wants the records that the module makes of its own connections.
  bool HasNetDiagHandler() const { return diagnosticListener != nullptr; }
  /// `record` is JSON, `key` belongs to all records of one matter. False: nobody wants them.
  bool RunNetDiagHandler(const Welm::CStringT& key, int32_t kind, const Welm::CStringT& record);

 private:
  bool MayMeetingChooseServer(const Welm::CStringT& webDomain) const;
};
