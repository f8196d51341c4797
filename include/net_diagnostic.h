// Network diagnostics for the host.
#pragma once

#include "net_diagnostic_sink.h"

class IqWebServiceNetDiagnostic {
 public:
  using Text = Welm::CStringT;

  virtual ~IqWebServiceNetDiagnostic() = default;

  /// Hears what becomes of the requests.
  virtual int32_t SetDiagSink(INetDiagnosticSink* sink) = 0;
  /// Returns the request's id, or nothing when it wasn't sent. The kind "custom" ends the transfer
  /// as soon as the server's certificate has been accepted: the report then says `kRefused`, with
  /// "curl_err_code" 0. `callId` comes back with the report; without kind or `callId` there is
  /// none.
  virtual Text SendDiagnosticRequest(const Text& url, const Text& kind, const Text& callId) = 0;
  virtual int32_t CancelDiagnosticRequest(const Text& requestId) = 0;

  virtual void GetKeyServiceDiagnosticDescription(Json::Value& description) = 0;
  /// What the settings say about proxies, without passwords. 0: nothing.
  virtual int32_t GetProxyReport(Json::Value& report) = 0;

  /// Hears what the module itself has to say.
  virtual int32_t SetListener(INetDiagnosticListener* listener) = 0;
  virtual int32_t ClearListener() = 0;
};
