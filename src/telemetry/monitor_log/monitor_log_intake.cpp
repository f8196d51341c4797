// What a channel takes in, and in which form.
#include <cerrno>

#include "platform/files.h"
#include "platform/json.h"
#include "telemetry/monitor_log/monitor_log_item.h"
#include "telemetry/monitor_log/monitor_log_service.h"
#include "telemetry/monitor_log/monitor_log_stream.h"

namespace NV_webservice {
namespace {

using QuroSnowplow::ISnowplowObject;

constexpr size_t kLongestQueue = 2'500;

constexpr int32_t kEventKey = 201;
constexpr int32_t kContextsKey = 203;
constexpr int32_t kTelemetryPriority = 2;

/// What log channels keep when nobody has configured them.
constexpr char g_DefaultMonitorLogConfig[] =
    R"({ "records":[ {"type": "Clips","location" : "Recorder","event" : "Clips_Record"},)"
    R"({"type": "Clips","location" : "Recorder","event" : "SendLogs"}, )"
    R"({"type": "Chat","location" : "ChatTelemetries","event" : "ChatTelemetries"} ]})";
static_assert(sizeof g_DefaultMonitorLogConfig == 223 + 1);

ISnowplowObject* ObjectOf(const QLogValue* value) {
  const auto* const object = value ? value->get<QLogValue::SharedObject>() : nullptr;
  return object ? object->get() : nullptr;
}

}  // namespace

qMonitorLogService::Item qMonitorLogService::CreateLogItem() {
  auto item = std::make_unique<MonitorLogItem>();
  if (m_preprocessor && !m_row.isTelemetry) m_preprocessor->PrepareItem(*item);
  return item;
}

qMonitorLogService::Item qMonitorLogService::CreateCodecStrategyLogItem() {
  auto item = std::make_unique<CodecStrategyMonitorLogItem>();
  if (m_preprocessor) m_preprocessor->PrepareItem(*item);
  return item;
}

IMonitorLogItem::Object qMonitorLogService::CreateSnowplowObject(QuroSnowplow::ObjectID id) {
  return IMonitorLogItem::Object(QuroSnowplow::QuroSnowplowUtils::createObject(id));
}

bool qMonitorLogService::AddLogItem(Item given, int32_t priority) {
  if (!given) return false;
  if (std::this_thread::get_id() != m_ownerThread) return Enqueue(std::move(given), priority);
  if (!m_preprocessor) return false;

  auto& item = static_cast<MonitorLogItem&>(*given);
  if (m_row.isTelemetry ? !PrepareTelemetry(item) : !IsAllowed(item)) return false;
  std::string text = m_row.isTelemetry ? item.GetLogLine() : std::string(item.GetText());
  if (text.empty()) return false;
  // Hosts may have set any text, and the next one begins where it ends.
  if (!m_row.isTelemetry && !text.ends_with('\n')) text += '\n';
  if (SizeInBatch(text) > kLongestBatch) return false;

  if (m_row.isTelemetry) priority = kTelemetryPriority;
  if (priority == 0) priority = m_policy.GetEntryFor(item.GetEventKey()).m_priority;
  if (m_scheduler.IsFull()) DropAll();
  const bool isNew = m_scheduler.Add(std::move(text), priority);
  if (isNew && priority == 1 && CanUpload()) Upload(Welm::Time::Now());
  return true;
}

/// The file has to follow. Otherwise the next run would find a full list there, and drop it
/// together with all that was stored since.
void qMonitorLogService::DropAll() {
  m_scheduler.Clear();
  m_file.Outdate();
}

bool qMonitorLogService::Enqueue(Item item, int32_t priority) {
  const std::lock_guard lock(m_queueMutex);
  if (m_queue.size() >= kLongestQueue) return false;
  m_queue.push_back({std::move(item), priority});
  return true;
}

void qMonitorLogService::TakeQueue() {
  std::vector<QueuedItem> queue;
  {
    const std::lock_guard lock(m_queueMutex);
    queue.swap(m_queue);
  }
  for (auto& [item, priority] : queue) AddLogItem(std::move(item), priority);
}

bool qMonitorLogService::IsAllowed(const MonitorLogItem& item) {
  if (!m_areAllowedItemsRead && !ReadAllowedItems()) return false;
  if (!m_allowedTypes.contains(item.GetClientType()) ||
      !m_allowedLocations.contains(item.GetEventLoc()) ||
      !m_allowedEvents.contains(item.GetEvent())) {
    return false;
  }
  return !m_row.offSwitch ||
         !(m_preprocessor->GetCollectorConfig(kClientTelemetry).*m_row.offSwitch);
}

bool qMonitorLogService::ReadAllowedItems() {
  const Welm::CStringT path = m_folder + "/monitorlogconfig.json";
  std::string text = g_DefaultMonitorLogConfig;
  if (!m_folder.empty() && !Welm::ReadFile(path, text)) {
    if (errno != ENOENT || !Welm::ReplaceFile(path, text)) return false;
  }
  Json::Value json, records;
  if (!Welm::ParseJson(text, json)) return false;
  Welm::Take(json, {{"records", records}});
  if (!records.isArray()) return false;

  for (const Json::Value& record : records) {
    Text type, location, event;
    Welm::Take(record, {{"type", type}, {"location", location}, {"event", event}});
    if (!type.empty()) m_allowedTypes.insert(type);
    if (!location.empty()) m_allowedLocations.insert(location);
    if (!event.empty()) m_allowedEvents.insert(event);
  }
  m_areAllowedItemsRead = true;
  return true;
}

bool qMonitorLogService::PrepareTelemetry(MonitorLogItem& item) {
  const MonitorLogCollectorConfig config = m_preprocessor->GetCollectorConfig(m_channel);
  ISnowplowObject* const event = ObjectOf(item.GetValue(kEventKey));
  if (config.m_url.empty() || !event) return false;

  const int mayCollect = config.m_collectionOn != 0;
  event->set_data_collection_flag(mayCollect);
  const bool isRequired = event->get_is_required_event();
  if (!isRequired && !mayCollect) return false;
  if (m_sampling && !m_sampling->ApplySampling(event)) return false;

  constexpr auto kUnmasked = e_QuroSnowplowObject_when_collection_toggle_off_action_unmasked;
  event->set_when_collection_toggle_off_action(kUnmasked);
  const QLogValue* const contexts = item.GetValue(kContextsKey);
  const auto* const entities = contexts ? contexts->get<QLogValue::Elements>() : nullptr;
  if (!entities) return true;
  for (const QLogValue& element : *entities) {
    ISnowplowObject* const entity = ObjectOf(&element);
    if (!entity) continue;
    entity->set_when_collection_toggle_off_action(kUnmasked);
    entity->set_data_collection_flag(mayCollect);
    entity->set_is_required_event(isRequired);
  }
  return true;
}

}  // namespace NV_webservice
