// Monitor-log items as the module makes them, and the text that each becomes.
#pragma once

#include <map>

#include "telemetry/log_value.h"
#include "telemetry/monitor_log_item.h"

namespace NV_webservice {

class MonitorLogItem : public IMonitorLogItem {
 public:
  bool IsValid() const override;

  void SetEvent(const Text& location, const Text& event, const Text& subEvent) override;
  void SetEvent(const Text& clientType, const Text& location, const Text& event,
                const Text& subEvent) override;
  void SetEventByIds(int32_t clientType, int32_t location, int32_t event,
                     int32_t subEvent) override;
  void SetCodecStrategy(int32_t, const Text&, const Text&, const Text&, const Text&) override {}
  void SetText(const Text& text) override { m_text = text; }

  const Text& GetClientType() const override { return m_clientType; }
  const Text& GetEventLoc() const override { return m_eventLoc; }
  const Text& GetEvent() const override { return m_event; }
  const Text& GetSubEvent() const override { return m_subEvent; }

  void SetBool(int32_t key, bool value) override { Set(key, QLogValue(value)); }
  void SetDouble(int32_t key, double value) override { Set(key, QLogValue(value)); }
  void SetInt(int32_t key, int32_t value) override { Set(key, QLogValue(value)); }
  void SetInt64(int32_t key, int64_t value) override {
    Set(key, QLogValue(static_cast<long long>(value)));
  }
  void SetString(int32_t key, const Text& value) override {
    if (!value.empty()) Set(key, QLogValue(std::string(value.c_str())));
  }
  void SetObject(int32_t key, Object&& object) override;
  void SetObjectArray(int32_t key, std::vector<Object> objects) override;

  /// Keeps the value that is there already.
  void AddValue(int32_t key, QLogValue value) { m_values.try_emplace(key, std::move(value)); }
  /// Null when there is none.
  const QLogValue* GetValue(int32_t key) const;

  /// By which upload policies know the item.
  const Text& GetEventKey() const { return m_eventKey; }

  /// One line of JSON with its line feed, made once. It is empty for an item that says nothing, and
  /// "null" for telemetry, which has GetLogLine.
  const Text& GetText();
  /// The JSON object that carries a telemetry item to the collector; empty without any field.
  std::string GetLogLine() const;

 protected:
  /// Replaces whatever the value was.
  void SetClientTypeValue(std::string_view name);

 private:
  /// Whether the item takes values under that key. Telemetry keys mark it.
  bool Accepts(int32_t key);
  void Set(int32_t key, QLogValue value) {
    if (Accepts(key)) AddValue(key, std::move(value));
  }
  std::string WriteLine() const;

  Text m_clientType, m_eventLoc, m_event, m_subEvent;
  std::map<int32_t, QLogValue> m_values;
  Text m_eventKey;
  Text m_text;
  bool m_isTelemetry = false;
};

/// Its text says which strategy a codec has chosen.
class CodecStrategyMonitorLogItem : public MonitorLogItem {
 public:
  void SetCodecStrategy(int32_t clientType, const Text& strategy, const Text& type,
                        const Text& name, const Text& value) override;
};

}  // namespace NV_webservice
