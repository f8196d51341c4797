// What the host's diagnostics hear of a meeting that starts or is joined: which ways were tried,
// and how each of them ended.
#pragma once

#include "core/hub_core.h"
#include "qNet/emitters/base_emitter.h"

class MeetingDiagnostics {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using Part = NV_webservice::qConnectionPKEmitter::Part;

  /// `action` is "start_instance_meeting" or "join_existed_meeting".
  MeetingDiagnostics(HubCore& hub, const char* action) : m_hub(hub), m_action(action) {}

  /// The request is to keep a record of its transfer.
  void Mark(CHttpRequest& request) const;
  void ReportStart(const Part& direct, const Part& proxy, const Part& alternate) const;
  void ReportEnd(const CHttpRequest* request, const Welm::CStringT& meetingId = {},
                 int64_t meetingNumber = 0) const;

 private:
  HubCore& m_hub;
  const char* const m_action;
};
