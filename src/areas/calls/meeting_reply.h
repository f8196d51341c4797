// What starting a meeting, joining one, and the start through the lightweight SDK have in common.
// Each takes these steps in an order of its own.
#pragma once

#include "areas/calls/meeting_diagnostics.h"
#include "calls/meetings.h"
#include "include/meeting_bridge.h"
#include "requests/business_call.h"
#include "requests/draft.h"

struct MeetingReply {
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using Response = com::norvane::webapp::proto::Response;

  enum ResultCode : int32_t { kClientId2Wanted = 210, kOtherServer = 3082, kNoClientId2 = 5006 };

  HubCore& hub;
  CHttpRequest& request;
  const Response& reply;
  MeetingOutcome& outcome;

  /// `what` is "Start" or "Join".
  void NoteEnd(const char* what) const;
  void ReadOptions() const;
  /// Where apps come from, and why there is no meeting.
  void ReadPlaces() const;
  void TellFlag() const;
  /// Null when there is none. The servers that it names are used from now on.
  MeetingItemPtr ReadMeeting() const;
  /// Others want to know what it says, unless the meeting is somewhere else.
  void TellSettings() const;
  /// For the host's meetings, when they are ready for it.
  void StoreCustomKey(bool (IQMMeetingBridgeExport::*isReady)()) const;
};

/// Which meeting it was, if there is one.
void ReportReply(const MeetingDiagnostics& diagnostics, const MeetingReply& r);

/// Their common way to end without a reply.
template <class Entity>
class MeetingCall : public BusinessCall<Entity, NV_webservice::qConnectionPKEmitter> {
  using Base = BusinessCall<Entity, NV_webservice::qConnectionPKEmitter>;

 public:
  using Base::Base;
  using typename Base::CHttpRequest;
  using typename Base::EmitterFailure;

  void OnRequestFailed(EmitterFailure reason, CHttpRequest* request) override {
    constexpr int32_t kRaceWasWon = 5005;
    Base::OnRequestFailed(reason, request);
    this->TakeTransferCode(reason, request);
    if (reason == EmitterFailure::RaceWasWon) this->m_record.m_resultCode = kRaceWasWon;
    if (request) TakeTransfer(*request);
  }

 protected:
  /// What every reply says.
  void TakeReply(const MeetingReply& r, const char* what) {
    r.NoteEnd(what);
    TakeTransfer(r.request);
    this->m_record.m_success = 1;
    this->m_record.m_resultCode = r.reply.result();
    ReadPublicKey(this->m_core, r.reply);
  }
  void TakeTransfer(const CHttpRequest& request) {
    this->m_record.m_transferStats = request.GetTransferStats();
    this->m_record.m_proxyMark = request.GetConnectionPolicy().proxyConfigured;
  }

  /// Whoever starts or joins wants a connection of his own. A record that is used again forgets
  /// what came of it the last time.
  RequestPtr Finish(Draft& draft, const Welm::CStringT& trackId, MeetingItemPtr& meeting) {
    meeting = nullptr;
    static_cast<MeetingOutcome&>(this->m_record) = {};
    return draft.CookieIfSet("_QM_MTG_TRACK_ID", trackId)
        .FreshConnection()
        .EndsWithOwner()
        .NoCommonHeaders()
        .Finish();
  }
};

/// The host's diagnostics hear of it, once for each way that was tried.
template <class Entity>
class ReportedMeetingCall : public MeetingCall<Entity> {
 public:
  using typename MeetingCall<Entity>::CHttpRequest;
  using typename MeetingCall<Entity>::EmitterFailure;
  using Part = NV_webservice::qConnectionPKEmitter::Part;

  ReportedMeetingCall(HubCore& core, std::shared_ptr<Entity> record, const char* action)
      : MeetingCall<Entity>(core, std::move(record)), m_diagnostics(core, action) {}

  void OnRequestConstructed(CHttpRequest& request) override { m_diagnostics.Mark(request); }
  void OnRaceRequestsEmitted(const Part& direct, const Part& proxy,
                             const Part& alternate) override {
    m_diagnostics.ReportStart(direct, proxy, alternate);
  }
  void OnRaceRequestDropped(CHttpRequest& request) override { m_diagnostics.ReportEnd(&request); }
  void OnRequestCanceled(CHttpRequest* request) override { m_diagnostics.ReportEnd(request); }
  void OnRequestFailed(EmitterFailure reason, CHttpRequest* request) override {
    MeetingCall<Entity>::OnRequestFailed(reason, request);
    // Another reason follows that one.
    if (reason != EmitterFailure::RaceIsOver) m_diagnostics.ReportEnd(request);
  }

 protected:
  const MeetingDiagnostics m_diagnostics;
};
