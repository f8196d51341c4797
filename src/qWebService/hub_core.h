// All that an area sees of the hub.
#pragma once

#include <functional>
#include <memory>
#include <vector>

#include "crypto/crypto_util_imp.h"
#include "platform/worker.h"
#include "qWebService/context.h"
#include "qWebService/sink_list.h"
#include "web_service_sink.h"

namespace com::norvane::webapp::proto {
class Response;
}

struct HubCore {
  SinkList<INVWebServiceSink> sinks;
  std::unique_ptr<Welm::Worker> worker;  // from after-init to before-term
  NV_webservice::QuroCryptoUtilImp crypto;
  CNVWebServiceContext context;

  HubCore() = default;
  HubCore(const HubCore&) = delete;

  /// Who serves what, from a reply to the signed-in user or (`inMeeting`) to a participant. Stores
  /// it, and tells the sinks.
  void ApplyServerDomainFromResponse(const com::norvane::webapp::proto::Response& reply,
                                     int32_t inMeeting, ServerDomainInfo& info);
  /// Mode 0: from the last run, 1: from a meeting, 2: from a sign-in of that kind. The web server
  /// may change with it.
  void SetServerDomainInfo(int32_t mode, const ServerDomainInfo& info, int32_t loginKind);
  /// The host's own choice.
  void SetWebDomain(const Welm::CStringT& url);

  /// Tells the sinks about a request that failed or was sent elsewhere.
  void OnHttpRequestFinished(const CNVWebServiceContext::CHttpRequest& request, bool failed);

 private:
  bool MayMeetingChooseServer(const Welm::CStringT& webDomain) const;
};
