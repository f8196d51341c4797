// What the module asks the host process while it works, and what it tells that process alone. All
// calls come on the host thread. The defaults say: not known.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct CertQuestion;
struct DownloadFileForAppResult_s;
struct RecaptchaFilesResult_s;
struct SSLVerifyInfo;
struct TransferStatistics_s;

class INVWebServiceHostApp {
 public:
  virtual ~INVWebServiceHostApp() = default;

  // The client and the device that it runs on.

  virtual Welm::CStringT GetClientGUID() { return {}; }
  virtual Welm::CStringT GetDeviceId() { return {}; }
  virtual void GetDeviceName(Welm::CStringT& /*name*/) {}
  virtual void GetLoginDeviceTexts(Welm::CStringT& /*pn*/, Welm::CStringT& /*deviceId*/) {}
  virtual Welm::CStringT GetMacAddressHash() { return {}; }
  virtual void GetMidValue(Welm::CStringT& /*mid*/) {}
  virtual void GetDmToken(Welm::CStringT& /*token*/) {}
  virtual void GetImResValue(Welm::CStringT& /*resource*/) {}

  // Who uses it, and how. The regions are 1 for China.

  virtual Welm::CStringT GetUserText() { return {}; }
  virtual int32_t GetOriginRegion() { return 0; }
  virtual int32_t GetLocaleRegion() { return 0; }
  virtual int32_t IsForceUpgradeExempt() { return 0; }
  virtual int32_t IsFreeUserStorageOn() { return 0; }
  virtual bool NeedJoinMeetingPolicy() { return false; }

  // Servers that only the host knows; empty when there is none.

  virtual Welm::CStringT GetStoredServerSelectorText() { return {}; }
  virtual Welm::CStringT GetAsyncIMServerURL() { return {}; }
  /// The numbers are the host's own, as it gives them in `FileServer`.
  virtual Welm::CStringT GetFileServerURL(int32_t /*kind*/, int32_t /*subKind*/ = 0) { return {}; }
  /// A file request is about to choose its server.
  virtual void BeforeFileRequest() {}

  virtual void GetSSLVerifyInfo(SSLVerifyInfo& /*info*/) {}
  /// Asks the user about a certificate. The request waits for VTLSConfirmCertItem, however long
  /// that takes: a host that asks nobody has to say no.
  virtual void ConfirmCertItem(const CertQuestion& /*question*/) {}

  // What happened.

  virtual void NotifyLocalAddressChanged(const Welm::CStringT& /*previous*/,
                                         const Welm::CStringT& /*now*/) {}
  /// The user is to solve this captcha. The request waits for ConfirmRecaptchaChallenge in the same
  /// way.
  virtual void OnRecaptchaFilesResult(const RecaptchaFilesResult_s& /*files*/) {}
  virtual void OnDownloadFileForAppDone(const DownloadFileForAppResult_s& /*result*/) {}
  /// The comments of a thread took more than five seconds.
  virtual void OnSlowRequest(const TransferStatistics_s& /*times*/) {}
};
