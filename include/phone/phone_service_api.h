// The cloud phone. The host hands its requests over here, loads voicemails and recordings, and
// turns the texts in which it keeps phone records into records and back.
//
//   PBXSyncCallLogRequest sync;
//   const auto sent = api.GetPBXWebService().ProcessPBXBaseRequest(&sync, 1);
//   if (sent.result == RequestOutputBase::kSent) …  // `sync` lives until its OnRequestDone
#pragma once

#include "phone/phone_requests.h"
#include "session_token_set.h"
#include "url_parser.h"

class IQPAdvDownloadingProgress;
class IQuroFileService;
class IQuroFileServiceSink;

/// What became of a request that the host has handed over.
struct RequestOutputBase {
  enum Outcome : int32_t {
    kSent = 0,
    kHeld = 11,  // it leaves after three minutes
    // The others leave the request with its owner, who won't hear of it.
    kIsRunning = 1,    // it, or one that asks the same
    kOtherIsHeld = 2,  // and only one can be
    kTooMany = 3,
    kRefused = 4,
    kNoKey = 12,
    kNotReady = 14,
  };
  Welm::CStringT requestId;  // only of one that was sent
  int32_t result = kSent;
  Welm::CStringT replacedRequestId;  // was held, and is its owner's again
};

/// How often requests of one kind and key have been sent of late.
class IRequestTracker {
 public:
  virtual ~IRequestTracker() = default;
  /// There were too many: at the moment none is sent.
  virtual bool IsBreakerOn() const = 0;
  virtual Welm::Time GetLastDoneTime() const = 0;
};

struct PBXFileRequestInfo {
  Welm::CStringT url;
  Welm::CStringT localPath;
  IQPAdvDownloadingProgress* progress = nullptr;
  bool isDownload = false;  // "x-qm-download"
  bool extensionFromContentType = false;
  bool keepPartialFile = false;
  bool hasPreSignature = false;
  bool escrow = false;  // only of a download
};

struct PBXPlayFileURLInfo {
  Welm::CStringT url;
  bool escrow = false;
};

/// Implementations override what they want to hear.
class IPBXWebServiceListener {
 public:
  using Text = Welm::CStringT;
  virtual ~IPBXWebServiceListener() = default;

  /// The web session has a new id.
  virtual void OnNotify(const SessionTokenSet_s& /*keys*/) {}
  /// `result` 0: the file is there. `errorCode` is the file server's own, or -1.
  virtual void OnDownloadFileResult(const Text& /*requestId*/, const Text& /*localPath*/,
                                    int32_t /*result*/, int32_t /*errorCode*/) {}
  virtual void OnPlayFileURLResult(const Text& /*requestId*/, const Text& /*url*/,
                                   int32_t /*result*/) {}
};

/// Phone records as texts. False: the text can't be read, or there is nothing to write; what should
/// have been filled is unchanged.
class IPhoneRecordTexts {
 public:
  using Text = Welm::CStringT;
  virtual ~IPhoneRecordTexts() = default;

  // Base64 of a message.
  virtual bool DecodeCloudPBX(const Text& text, CloudPBXData& record) = 0;
  virtual bool DecodePhoneMessage(const Text& text, PBXPhoneMessageData& record) = 0;
  virtual bool DecodeSessionEngaged(const Text& text, PBXSessionEngagedData& record) = 0;
  virtual bool DecodeExtension(const Text& text, PBXExtensionData& record) = 0;
  /// Adds calls and voicemails, and nothing else.
  virtual bool DecodeResolvedSyncResponse(const Text& text,
                                          NV_webservice::CloudPBXSyncResponse& response) = 0;
  virtual bool DecodeKeysPositions(const Text& text, PBXKeysPositionsResponseData& record) = 0;
  virtual bool DecodePhoneMessageContact(const Text& text, PBXPhoneMessageContactData& record) = 0;
  virtual bool DecodeSessionTransfer(const Text& text, PBXSessionTransferData& record) = 0;
  virtual bool DecodeFaxLog(const Text& text, PBXFaxLogData& record) = 0;

  // Encrypted under the second secret of this device.
  virtual bool ParseStringToCloudPBX(const Text& text, CloudPBXData& record) = 0;
  virtual bool ParseStringToUserProfile(const Text& text, PBXProfileData& record) = 0;
  virtual bool ParseStringToP2PCfg(const Text& text, PBXP2PData& record) = 0;
  virtual bool ParseStringToStaticProfileEx(const Text& text, PBXStaticProfileData& record) = 0;

  // Read what the operations below them have written.
  virtual bool ParseStringToCloudPBXV2(const Text& text, CloudPBXData& record) = 0;
  virtual bool ParseStringToUserProfileV2(const Text& text, PBXProfileData& record) = 0;
  virtual bool ParseStringToP2PCfgV2(const Text& text, PBXP2PData& record) = 0;
  virtual bool ParseStringToStaticProfileExV2(const Text& text, PBXStaticProfileData& record) = 0;

  virtual bool SerializeCloudPBXToString(const CloudPBXData& record, Text& text) = 0;
  virtual bool SerializeUserProfileToString(const PBXProfileData& record, Text& text) = 0;
  virtual bool SerializeP2PCfgToString(const PBXP2PData& record, Text& text) = 0;
  virtual bool SerializeStaticProfileExToString(const PBXStaticProfileData& record, Text& text) = 0;
};

/// Voicemails, recordings and prompts. Listeners hear what comes of a request.
class IPhoneFiles {
 public:
  using Text = Welm::CStringT;
  virtual ~IPhoneFiles() = default;

  virtual void AddListener(IPBXWebServiceListener* listener) = 0;
  virtual void RemoveListener(IPBXWebServiceListener* listener) = 0;
  virtual bool NotifyListeners(const SessionTokenSet_s& keys) = 0;

  /// Loads the file, also over one that is there: `replaceTarget` changes nothing.
  virtual bool ProcessFileRequest(const PBXFileRequestInfo& file, Text& requestId,
                                  int32_t replaceTarget) = 0;
  /// Asks where the file can be played from.
  virtual bool ProcessPlayFileURLRequest(const PBXPlayFileURLInfo& file, Text& requestId) = 0;

  // Addresses of prompts; empty without a phone server.
  virtual Text GetPlayFileURL(const Text& path, const Text& type, const Text& subType) = 0;
  virtual Text GetEndpointURL6071(const Text& path) = 0;
  /// With or without the dot; empty for an unknown one.
  virtual Text GetMimeType(const Text& extension) = 0;
  /// The caller releases it.
  virtual IUrlParser* CreateUrlParser() = 0;

  // The transfers of the phone's own chat files.
  virtual IQuroFileService* GetFileService() = 0;
  virtual void FileServiceCall0(IQuroFileServiceSink* sink) = 0;  // adds it
  virtual void FileServiceCall1(IQuroFileServiceSink* sink) = 0;  // removes it
  virtual void FileServiceCall2(
      IQPAdvDownloadingProgress* sink) = 0;  // follows no transfer any more
};

class PBXWebServiceAPI : public virtual IPhoneFiles, public virtual IPhoneRecordTexts {
 public:
  using Text = Welm::CStringT;
  using PBXWebRequestBase = NV_webservice::PBXWebRequestBase;

  /// Its owner must keep the request until it is done, unless the outcome says otherwise.
  /// `sendMode` is the `option` of `SendTypedRequest`, usually 1.
  virtual RequestOutputBase ProcessPBXBaseRequest(PBXWebRequestBase* request, int32_t sendMode) = 0;
  /// Ends one request with the result -1.
  virtual void CancelWaitingRequest(const Text& requestId) = 0;
  /// The same for all.
  virtual void CancelAllRunningRequests(bool beforeTerm) = 0;
  virtual void Release(bool beforeTerm) = 0;
  /// Null before the first request of that kind and key.
  virtual const IRequestTracker* GetRequestTracker(const PBXWebRequestBase& request) = 0;

  virtual void UpdateToken(const Text& phoneKey) = 0;
  virtual void UpdatePbxDomain(const Text& domain) = 0;
  virtual Text GetPbxWebServerURL() = 0;
  virtual void SetPhoneCapabilities(uint64_t bits) = 0;
  /// The id of the web session, as the phone has last heard it.
  virtual const Welm::CSensitiveStringT& GetStoredText() = 0;
  virtual Text GetPreSignature(bool regenerate) = 0;
  /// The address with the time, encrypted under a key in Base64. Empty when that isn't possible.
  virtual Text SetEncryptIPInfo(const Text& realIp, const Text& key) = 0;
};

// What the host shows of records that it holds only as texts.

struct PBXMissedCallInfo_s {
  Welm::CStringT id;
  Welm::CStringT fromNumber;
  Welm::CStringT extraText;  // the host's
  Welm::CStringT fromJid;
};

struct PBXVoicemailInfo_s : PBXMissedCallInfo_s {
  int32_t mailType = 0;  // the server's own number, passed on as it is
  int32_t duration = 0;
};

/// Recipients have number, address and name in these places, the sender name, address and number.
struct PBXMessageMemberInfo_s {
  Welm::CStringT text1, text2, text3;
};

struct PBXMessageInfo_s {
  Welm::CStringT sessionId;
  Welm::CStringT messageId;
  Welm::CStringT senderNumber;
  Welm::CStringT extraText;  // the host's
  Welm::CStringT text;       // or what stands for it, when there are files
  Welm::CStringT senderJid;
  Welm::CStringT forwardName;
  int32_t kind = 0;  // 1: through an extension, 2: in a group
  std::vector<PBXMessageMemberInfo_s> members;
};

class IPhoneApi {
 public:
  virtual ~IPhoneApi() = default;

  virtual PBXWebServiceAPI& GetPBXWebService() = 0;
  virtual const IRequestTracker* GetPbxRequestTracker(
      const NV_webservice::PBXWebRequestBase& request) = 0;

  /// Of a sync's text: calls that nobody has taken, and new voicemails. False for no such text.
  virtual bool DecodeMissedCallInfos(const Welm::CStringT& text,
                                     std::vector<PBXMissedCallInfo_s>& calls) = 0;
  virtual bool DecodeVoicemailInfos(const Welm::CStringT& text,
                                    std::vector<PBXVoicemailInfo_s>& voicemails) = 0;
  /// False also when the message has no id or no sender.
  virtual bool DecodePhoneMessageInfo(const Welm::CStringT& text, PBXMessageInfo_s& message) = 0;
};
