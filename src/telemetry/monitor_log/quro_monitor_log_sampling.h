// Which telemetry events are collected. Servers say what part of the users takes part, and name the
// events for which that differs.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "platform/text.h"
#include "telemetry/log_value.h"

namespace com::norvane::webapp::proto {
class CollectionSampling;
}
namespace QuroSnowplow {
class ISnowplowObject;
}

namespace NV_webservice {

class QuroMonitorLogSamplingUtil {
 public:
  virtual ~QuroMonitorLogSamplingUtil() = default;
  /// False when the event isn't collected. Either way it says how that was decided.
  virtual bool ApplySampling(QuroSnowplow::ISnowplowObject* event) = 0;
};

/// Another rate for some events.
struct SamplingField {
  std::string m_fieldName;  // empty: for all events of that name
  std::vector<QLogValue> m_values;
  float m_rate = 0;
};

/// The main client process keeps the configuration for its next start. Other processes get it from
/// there as a text.
class QuroMonitorLogSampling : public QuroMonitorLogSamplingUtil {
 public:
  using Message = com::norvane::webapp::proto::CollectionSampling;

  bool ApplySampling(QuroSnowplow::ISnowplowObject* event) override;

  void LoadSamplingConfig();
  /// The message in Base64; false when there is none.
  bool GetSamplingConfig(Welm::CStringT& text) const;
  /// False when nothing was changed. Only with `force` is a kept configuration replaced.
  bool UpdateSamplingConfig(const Message& message, bool save, bool force);
  bool UpdateSamplingConfigFromBase64(const Welm::CStringT& text, bool save, bool force);
  /// The same, and other processes get to know it.
  bool UpdateAndSaveSamplingConfig(const Message& message, bool save, bool force);

  /// The main process answers with what it has stored. False when it has stored nothing.
  bool GetVersion(Welm::CStringT& version) const;
  bool GetAccountType(int32_t& accountType) const;

  void SetMainProcess(bool isMainProcess) { m_isPTProcess = isMainProcess; }

 private:
  float GetRate(const QuroSnowplow::ISnowplowObject& event) const;
  std::string WriteConfig() const;
  void Publish() const;

  std::string m_version;     // empty: there is no configuration
  std::string m_configText;  // as it is stored
  int32_t m_rateHash = 0;    // from 0 to 99; lower numbers take part at lower rates
  int32_t m_accountType = 0;
  float m_userRate = 1;
  std::map<std::string, std::vector<SamplingField>> m_exceptions;  // by event name in lower case
  bool m_isPTProcess = true;
};

}  // namespace NV_webservice
