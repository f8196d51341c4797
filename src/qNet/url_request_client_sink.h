// What the request client asks of the hub, always on the host thread. The default bodies say "not
// handled", so that each part of the hub overrides only what it knows about.
#pragma once

#include "base_request.h"
#include "cert_item.h"
#include "httprequest/http_request.h"
#include "include/ssl_verify_info.h"
#include "proxy/proxy_manager.h"
#include "qNet/emitters/base_emitter.h"

namespace qNet {

class IUrlRequestClientInternalSink {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using qBaseEmitter = NV_webservice::qBaseEmitter;
  using EmitterResult = NV_webservice::EmitterResult;

  virtual ~IUrlRequestClientInternalSink() = default;

  // Before a request leaves.

  /// Null: nobody knows how to send it.
  virtual std::unique_ptr<CHttpRequest> GetRequestFor(BaseRequest& /*typed*/, int32_t /*option*/) {
    return nullptr;
  }
  virtual void OnTypedRequestStart(BaseRequest& /*typed*/, const CHttpRequest& /*request*/) {}
  /// Renews the common headers of a request that has waited. False: it must not be sent.
  virtual bool DecorateRequest(CHttpRequest& /*request*/) { return true; }
  /// False: nobody has added the common headers.
  virtual bool DecorateEmitterRequest(CHttpRequest& /*request*/, qBaseEmitter& /*emitter*/) {
    return false;
  }
  virtual bool IsRaceRequest(const CHttpRequest& /*request*/) { return false; }
  /// Whether the server at that address may learn who asks.
  virtual bool MayKnowUser(const Welm::CStringT& /*url*/) { return false; }

  // When it is back. `failed`: there is no reply, or nobody waits for one. True ends the matter,
  // and nobody further down is asked.

  virtual void DebugLogForRequest(const CHttpRequest& /*request*/, bool /*failed*/) {}
  /// The request is kept, for instance until the user has solved a captcha.
  virtual bool RequestHandledSwitch(CHttpRequest& /*request*/, bool /*failed*/) { return false; }
  virtual bool RequestDone(CHttpRequest& /*request*/, bool /*failed*/) { return false; }
  /// Has read the reply into the typed request, which ends with that unless it was held.
  virtual bool OnTypedRequestDone(CHttpRequest& /*request*/, bool /*failed*/,
                                  BaseRequest& /*typed*/) {
    return false;
  }
  /// A sign-in that runs as a business call. `result` says what becomes of the emitter.
  virtual bool OnDelayedRequestDone(CHttpRequest& /*request*/, bool /*failed*/,
                                    qBaseEmitter& /*emitter*/, EmitterResult& /*result*/) {
    return false;
  }
  virtual void RequestDoneForEmitterRequest(CHttpRequest& /*request*/, bool /*failed*/,
                                            qBaseEmitter& /*emitter*/, int32_t /*pendingMode*/) {}
  /// Has read a reply of status 200 for the emitter.
  virtual bool RequestDoneForEmitterEntity(CHttpRequest& /*request*/, qBaseEmitter& /*emitter*/,
                                           int32_t /*pendingMode*/, EmitterResult& /*result*/) {
    return false;
  }
  virtual void OnRequestConnected(const CHttpRequest& /*request*/, bool /*failed*/) {}

  // When it never comes back.

  /// Whether it has waited too long for its reply.
  virtual bool CheckRequestTimeout(const CHttpRequest& /*request*/, int64_t /*seconds*/) {
    return false;
  }
  /// The last of a race found no proxy in time. The caller knows it under this id.
  virtual bool OnRequestDropped(CHttpRequest& /*request*/, const Welm::CStringT& /*requestId*/) {
    return false;
  }

  /// All certificates that the user has accepted, each as "fingerprint@host;".
  virtual void AddTrustedCertificate(const Welm::CStringT& /*accepted*/) {}
};

/// Questions that end at the user or in the host's settings.
class IUrlRequestSink : public QuroProxy::IProxyProviderSink {
 public:
  /// False: there are no settings.
  virtual bool GetSSLVerifyInfo(SSLVerifyInfo& /*info*/, int32_t /*kind*/) { return false; }
  /// True: the user is asked, and `VTLS_ConfirmAcceptCertItem` brings the answer.
  virtual bool ConfirmCertItem(const CertQuestion& /*question*/) { return false; }
};

class qConnectionPKSink {
 public:
  virtual ~qConnectionPKSink() = default;
  /// The base address of the product's other region; empty when there is none to run against.
  virtual Welm::CStringT GetRaceAlternateURL(int32_t /*urlKind*/, int32_t /*raceKind*/) {
    return {};
  }
  virtual bool IsProxyMandatory() { return false; }
};

}  // namespace qNet
