// Network diagnostics for the host.
#pragma once

class IqWebServiceNetDiagnostic {
 public:
  virtual ~IqWebServiceNetDiagnostic() = default;
};
