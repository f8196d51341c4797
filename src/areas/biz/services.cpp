#include "areas/biz/services.h"

#include <algorithm>

#include "requests/http_call.h"
#include "web_request_agent.h"

using NV_webservice::CallbackableEntity;

namespace {

const std::span<const BizRow>* const kTopics[] = {
    &g_clipCalls,      &g_timeCalls,     &g_huddleCalls,   &g_peopleCalls,         &g_settingCalls,
    &g_assistantCalls, &g_imageCalls,    &g_documentCalls, &g_fileCalls,           &g_toggleCalls,
    &g_noticeCalls,    &g_choiceCalls,   &g_roomCalls,     &g_recommendationCalls, &g_deviceCalls,
    &g_pluginCalls,    &g_securityCalls, &g_reportCalls};

std::shared_ptr<HttpCall> MakeCall(HubCore& core, const BizRow& row,
                                   std::shared_ptr<CallbackableEntity> record) {
  CallbackableEntity& own = *record;  // the call keeps it
  auto call = std::make_shared<HttpCall>(std::move(record));
  call->write = [&core, &row, &own] { return row.write(core, own); };
  call->read = [&row, &own](Reply& reply) { return row.read(own, reply, row.words); };
  call->race.throughProxy = row.words & (kRaces | kRacesProxy);
  call->race.alternateRegion = row.words & kRaces;
  call->isSessionChecked = !(row.words & kNoSessionCheck);
  return call;
}

}  // namespace

const BizRow* FindBizRow(BizOperation operation) {
  for (const auto* const topic : kTopics) {
    const auto row = std::ranges::find(*topic, operation, &BizRow::operation);
    if (row != topic->end()) return &*row;
  }
  return nullptr;
}

template <class Face>
bool BizService<Face>::Send(BizOperation operation, std::shared_ptr<CallbackableEntity> record) {
  const BizRow* const row = FindBizRow(operation);
  const auto agent = m_agent.lock();
  if (!row || !record || (m_hasAgent && !agent)) return false;
  auto call = MakeCall(m_core, *row, std::move(record));
  if (!agent || row->words & kLeavesAgent) return ::Send(m_core, std::move(call));
  if (!agent->SendRequest(call)) return false;
  call->record->m_requestId = call->m_requestId;
  return true;
}

template <class Face>
void BizService<Face>::SetSink(std::weak_ptr<qWebRequestAgent> agent) {
  const std::weak_ptr<qWebRequestAgent> nobody;
  m_hasAgent = agent.owner_before(nobody) || nobody.owner_before(agent);
  m_agent = std::move(agent);
}

BizServices::BizServices(HubCore& core, std::weak_ptr<qWebRequestAgent> agent)
    : m_agent(std::move(agent)), m_pt(core), m_meeting(core), m_clips(core) {
  m_clips.SetSink(m_agent);
}

IqWebServicePT& BizServices::GetBizServicePT() {
  m_pt.SetSink(m_agent);
  return m_pt;
}

IqWebServiceMeeting& BizServices::GetBizServiceMeeting() {
  m_meeting.SetSink(m_agent);
  return m_meeting;
}
