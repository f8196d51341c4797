// The service for documents and whiteboards in the cloud.
//
// Servers and agents may be named by the caller, who often has them from somebody else's link. Only
// those that the product knows learn who asks; the others get what the caller gives for them.
#pragma once

#include <set>

#include "core/hub_core.h"
#include "documents/cloud_document_service.h"
#include "requests/draft.h"

/// A token for whiteboards, and its renewal.
struct WBTokenContext {
  bool refreshOn = false;
  bool status = false;  // of the last reply
  int64_t validityMs = 0;
  Welm::TimeDelta obtainedAt;                     // by the uptime of the machine
  std::chrono::steady_clock::time_point askedAt;  // none: not since the network has come back
  Welm::CSensitiveStringT token;
  Welm::CStringT req_id;  // empty: no request is under way
};

class CQuroCloudDocumentService : public IQuroCloudDocumentService, public HubService {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using HttpMethod = NV_webservice::httprequest::HttpMethod;
  using Sink = IQuroCloudDocumentServiceSink;

  explicit CQuroCloudDocumentService(HubCore& core);

  void Open() { m_isOpen = true; }
  int32_t Terminate() override;
  int32_t AddSink(Sink* sink) override;
  int32_t RemoveSink(Sink* sink) override;

  // Documents and rendering.
  int32_t SearchMyDocument(const DocSearchParams_s& params, Text& id) override;
  int32_t PingDCS(const Text& host, const Text& suffix, Text& id) override;
  int32_t DownloadDocumentPackageData(const DocPackageParams_s& params, Text& id) override;
  int32_t RequestSSR(const SSRRenderParams_s& params, Text& id) override;
  int32_t GetDCSZList(const Text& serverUrl, const Text& docId, const Secret& cgk,
                      Text& id) override;
  int32_t DownloadImageData(const DocDownloadParams_s& params, Text& id) override;
  int32_t DeleteWhiteboards(const DocIdListParams_s& params, Text& id) override;
  int32_t GetDocumentDcsUserRostersData(const DcsRosterParams_s& params, Text& id) override;
  int32_t SearchTemplates(const DocSearchParams_s& params, Text& id) override;

  // Sharing.
  int32_t GetDocumentShareInfo(const DocRefParams_s& params, Text& id) override;
  int32_t AddCollaborator(const CollaboratorParams_s& params, Text& id) override;
  int32_t UpdateCollaborator(const CollaboratorParams_s& params, Text& id) override;
  int32_t DeleteCollaborator(const CollaboratorParams_s& params, Text& id) override;
  int32_t UpdateDocumentShareLink(const ShareLinkParams_s& params, Text& id) override;
  int32_t ShareExistedWhiteboard(const ExistedWhiteboardShareParams_s& params, Text& id) override;
  int32_t ShareNewWhiteboard(const NewWhiteboardParams_s& params, Text& id) override;
  int32_t ShareNewWhiteboardV2(const NewWhiteboardParamsV2_s& params, Text& id) override;
  int32_t GetContacts(const Text& searchKey, const Text& context, Text& id) override;
  int32_t RevokeClientQHPair(const Text& serverUrl, const Text& docId, const Secret& authCode,
                             Text& id) override;
  int32_t RefreshQHAuthCode(const Text& serverUrl, const Text& docId, const Secret& authCode,
                            Text& id) override;
  int32_t ChangeOwner(const OwnerChangeParams_s& params, Text& id) override;
  int32_t GetOwnerCode(const OwnerCodeParams_s& params, Text& id) override;
  int32_t ShareWBInChat(const ChatShareParams_s& params, Text& id) override;

  // The two tokens.
  int32_t TurnWBTokenRefreshmentOnOff(int32_t on) override { return TurnOnOff(false, on); }
  int32_t TurnConfWBKRefreshmentOnOff(int32_t on) override { return TurnOnOff(true, on); }
  int32_t RefreshWBToken(int32_t force, Text& id) override { return Refresh(false, force, id); }
  int32_t RefreshConfWBK(int32_t force, Text& id) override { return Refresh(true, force, id); }
  Secret GetWBToken() override { return m_wbkCtx.token; }
  Secret GetConfWBToken() override { return m_confWbkCtx.token; }
  int32_t IsWBTokenValid() override { return IsValid(m_wbkCtx); }
  int32_t IsConfWBTokenValid() override { return IsValid(m_confWbkCtx); }

  // What requests carry, and where they go.
  void SetQmkCookie(const Secret& value) override { m_qmkCookie = value; }
  Text GetDocServerURL() override;
  void SetDocServerURL(const Text& url) override;
  int32_t GetLastReplyInfo(Text& trackingId, uint32_t& status) override;

  // Codes of room systems.
  void SetSecondaryCode(const Text&, const Secret& code) override { m_secondaryCode = code; }
  void ClearSecondaryCode() override { m_secondaryCode.Clear(); }
  void GetSecondaryCode(Secret& code) override { code = m_secondaryCode; }
  void StartQHAuthCodeRefresh(const Text& docId, const Secret& code) override;
  void StopQHAuthCodeRefresh() override { m_roomCode = {}; }
  void GetQHAuthCode(Secret& code) override { code = m_roomCode.code; }

  // As a part of the hub.
  void BeforeTerm() override { Terminate(); }
  void OnIdle(Welm::Time now) override;
  void NetworkChanged(bool up) override;
  void SessionRenewed() override;
  void SignedOut() override;

 private:
  enum TokenRequest : int32_t { kUserToken = 631, kMeetingToken = 632 };
  struct RoomCode {
    Text docId;
    Secret code;
    Welm::Time refreshedAt;  // no time: it isn't refreshed
  };

  bool IsReady() const { return m_isOpen && m_core.context.m_pAppInstance; }
  /// `cgk` opens the document. It goes out as it is, since servers don't unescape it, and only over
  /// https.
  int32_t Send(RequestPtr request, Text& id, const Secret& cgk = {});

  /// To a server of documents; an empty URL stands for the usual one.
  Draft At(const Text& serverUrl, HttpMethod method, int32_t type, std::string_view path);
  /// The same, without the key of the meeting.
  Draft AtWithoutQmk(const Text& serverUrl, HttpMethod method, int32_t type, std::string_view path);
  /// To an agent of such a server, or to one that draws pages.
  Draft AtAgent(const Text& host, HttpMethod method, int32_t type, std::string_view path);

  int32_t Search(int32_t type, std::string_view path, const DocSearchParams_s& params, Text& id);
  const Secret& RoomCodeOr(const Secret& given) const {
    return given.IsEmpty() ? m_roomCode.code : given;
  }
  void RefreshRoomCode(Welm::Time now);

  WBTokenContext& TokenOf(bool inMeeting) { return inMeeting ? m_confWbkCtx : m_wbkCtx; }
  static bool IsValid(const WBTokenContext& context);
  static bool NeedsTokenRefresh(const WBTokenContext& context);
  static void ResetTokenContext(WBTokenContext& context);
  int32_t TurnOnOff(bool inMeeting, int32_t on);
  int32_t Refresh(bool inMeeting, int32_t force, Text& id);
  int32_t DoRequestWBToken(bool inMeeting);
  void TakeToken(CHttpRequest& request, bool failed);

  void AddCompletions();
  void RecordReplyInfo(const CHttpRequest& request);
  template <auto operation, auto... read>
  void Done(CHttpRequest& request, bool failed);
  template <auto operation>
  void BodyDone(CHttpRequest& request, bool failed);
  template <auto operation, auto... read>
  void SharingDone(CHttpRequest& request, bool failed);
  void RequestDoneFor_PingDCS(CHttpRequest& request, bool failed);
  void RequestDoneFor_GetDCSZList(CHttpRequest& request, bool failed);
  void RequestDoneFor_ShareWBInChat(CHttpRequest& request, bool failed);

  HubCore& m_core;
  SinkList<Sink> m_sinks;
  bool m_isOpen = false;
  bool m_isNetworkReady = true;

  Text m_documentServer;  // the host's own choice; empty: the one that servers announce
  Secret m_qmkCookie;
  Secret m_secondaryCode;
  RoomCode m_roomCode;
  WBTokenContext m_wbkCtx;      // the user's
  WBTokenContext m_confWbkCtx;  // the meeting's

  Text m_lastTrackingId;
  int32_t m_lastHttpStatus = 0;
};

class CloudDocuments : public virtual INVCloudDocuments {
 public:
  explicit CloudDocuments(HubCore& core) : m_core(core), m_service(core) {
    core.services.push_back(&m_service);
  }

  IQuroCloudDocumentService* GetCloudDocumentService() override {
    m_service.Open();
    return m_core.context.m_pAppInstance ? &m_service : nullptr;
  }

 private:
  HubCore& m_core;
  CQuroCloudDocumentService m_service;
};
