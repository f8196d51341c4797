#include "telemetry/monitor_log/quro_monitor_log_sampling.h"

#include <response.pb.h>

#include <algorithm>

#include "crypto/encodings.h"
#include "platform/json.h"
#include "platform/numbers.h"
#include "platform/settings.h"
#include "platform/stores.h"
#include "serialize/utf8.h"
#include "telemetry/snowplow_object.h"

namespace NV_webservice {
namespace {

using Welm::CStringT;

constexpr char kVersionKey[] = "com.quro.data.telemetry.sampling.version";
constexpr char kConfigKey[] = "com.quro.data.telemetry.sampling.config";
constexpr char kAccountTypeKey[] = "com.quro.data.telemetry.sampling.account.type";
constexpr int kConfigPolicy = 73;

/// The names of a field's members: the store and the message differ.
struct FieldForm {
  const char *name, *rate, *values = "values";
};
constexpr FieldForm kStoredForm = {"field_name", "rate"};
constexpr FieldForm kMessageForm = {"key", "user_rate"};

/// Unset for what is neither a text nor a number nor a flag.
QLogValue ReadValue(const Json::Value& json) {
  if (json.isString()) return QLogValue(json.asString());
  if (json.isBool()) return QLogValue(json.asBool());
  if (json.isInt64()) return QLogValue(static_cast<long long>(json.asInt64()));
  if (json.isNumeric()) return QLogValue(json.asDouble());
  return {};
}

Json::Value WriteValue(const QLogValue& value) {
  if (const auto* text = value.get<std::string>()) return *text;
  if (const auto* flag = value.get<bool>()) return *flag;
  if (const auto* real = value.get<double>()) return *real;
  return Json::Int64(*value.get<long long>());
}

/// Appends nothing for a field without a rate.
void ReadField(const Json::Value& json, const FieldForm& form, std::vector<SamplingField>& fields) {
  Json::Value rate, values;
  SamplingField field;
  Welm::Take(json, {{form.rate, rate}, {form.name, field.m_fieldName}, {form.values, values}});
  if (!rate.isNumeric()) return;
  field.m_rate = rate.asFloat();
  if (values.isArray()) {
    for (const Json::Value& element : values) {
      QLogValue value = ReadValue(element);
      if (value.kind() != QLogValue::Unset) field.m_values.push_back(std::move(value));
    }
  }
  fields.push_back(std::move(field));
}

Json::Value WriteField(const SamplingField& field, const FieldForm& form) {
  Json::Value json;
  json[form.rate] = field.m_rate;
  if (field.m_fieldName.empty()) return json;
  json[form.name] = field.m_fieldName;
  Json::Value& values = json[form.values] = Json::Value(Json::arrayValue);
  for (const QLogValue& value : field.m_values) values.append(WriteValue(value));
  return json;
}

std::string LowerCase(std::string text) {
  Welm::welm_astr_lwr(text);
  return text;
}

}  // namespace

bool QuroMonitorLogSampling::ApplySampling(QuroSnowplow::ISnowplowObject* event) {
  if (!event) return true;
  event->set_sampling_config_version(m_version);
  if (m_version.empty()) return true;

  const float rate = GetRate(*event);
  const bool isCollected = 100 * rate > float(m_rateHash);
  if (isCollected) {
    event->set_sampling_rate(double(rate));
  } else {
    event->set_sampling_rate(0);
  }
  return isCollected;
}

float QuroMonitorLogSampling::GetRate(const QuroSnowplow::ISnowplowObject& event) const {
  const auto fields = m_exceptions.find(LowerCase(event.getFullName()));
  if (fields == m_exceptions.end()) return m_userRate;
  for (const SamplingField& field : fields->second) {
    if (field.m_fieldName.empty()) return field.m_rate;
    QLogValue value;
    if (!event.queryPropertyValue(field.m_fieldName, value)) continue;
    const auto equals = [&](const QLogValue& other) { return QLogValue::Equals(other, value); };
    if (std::ranges::any_of(field.m_values, equals)) {
      return field.m_rate >= 0 ? field.m_rate : m_userRate;
    }
  }
  return m_userRate;
}

void QuroMonitorLogSampling::LoadSamplingConfig() {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!m_isPTProcess || !m_configText.empty() || !store) return;
  const std::string text = store->Read(kConfigKey);
  Json::Value json, exceptions;
  if (!Welm::ParseJson(text, json) || !json.isObject()) return;

  double rate = m_userRate;
  Welm::Take(json, {{"version", m_version},
                    {"user_rate", rate},
                    {"account_type", m_accountType},
                    {"rate_hash", m_rateHash},
                    {"exceptions", exceptions}});
  m_userRate = float(rate);
  m_exceptions.clear();
  if (exceptions.isArray()) {
    for (const Json::Value& exception : exceptions) {
      Json::Value name, fields;
      Welm::Take(exception, {{"event_name", name}, {"fields", fields}});
      if (!name.isString() || !fields.isArray()) continue;
      const auto [group, isNew] = m_exceptions.try_emplace(name.asString());
      if (!isNew) continue;
      for (const Json::Value& field : fields) ReadField(field, kStoredForm, group->second);
    }
  }
  m_configText = text;
  Publish();
}

bool QuroMonitorLogSampling::GetSamplingConfig(CStringT& text) const {
  if (m_version.empty() || (m_isPTProcess && m_configText.empty())) return false;
  Message message;
  message.set_version(Utf8(m_version));
  message.set_userrate(m_userRate);
  message.set_accounttype(m_accountType);
  message.set_ratehash(m_rateHash);
  for (const auto& [name, fields] : m_exceptions) {
    auto* const exception = message.add_exceptions();
    exception->set_eventname(Utf8(name));
    for (const SamplingField& field : fields) {
      exception->add_items(Utf8(Welm::WriteJson(WriteField(field, kMessageForm))));
    }
  }
  text = crypto::ToBase64(message.SerializeAsString());
  return true;
}

bool QuroMonitorLogSampling::UpdateSamplingConfigFromBase64(const CStringT& text, bool save,
                                                            bool force) {
  std::string bytes;
  Message message;
  return crypto::FromBase64(text, bytes) && message.ParseFromString(bytes) &&
         UpdateSamplingConfig(message, save, force);
}

bool QuroMonitorLogSampling::UpdateSamplingConfig(const Message& message, bool save, bool force) {
  if ((!force && !m_configText.empty()) || !message.has_version()) return false;
  const bool isSame = message.version() == m_version && message.accounttype() == m_accountType;
  if (!m_isPTProcess && isSame) return false;

  m_version = message.version();
  m_accountType = message.accounttype();
  m_userRate = message.userrate();
  m_rateHash = message.ratehash();
  m_exceptions.clear();
  for (const auto& exception : message.exceptions()) {
    if (!exception.has_eventname()) continue;
    const auto [group, isNew] = m_exceptions.try_emplace(LowerCase(exception.eventname()));
    if (!isNew) continue;
    Json::Value json;
    for (const std::string& item : exception.items()) {
      if (Welm::ParseJson(item, json)) {
        ReadField(json, kMessageForm, group->second);
      } else {
        m_exceptions.erase(group);
        break;
      }
    }
  }

  if (!save || !m_isPTProcess) return true;
  m_configText = WriteConfig();
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (!store) return false;
  store->WriteSoon(kVersionKey, m_version);
  store->WriteSoon(kConfigKey, m_configText);
  store->WriteSoon(kAccountTypeKey, std::to_string(m_accountType));
  return true;
}

bool QuroMonitorLogSampling::UpdateAndSaveSamplingConfig(const Message& message, bool save,
                                                         bool force) {
  const bool isUpdated = UpdateSamplingConfig(message, save, force);
  Publish();
  return isUpdated;
}

std::string QuroMonitorLogSampling::WriteConfig() const {
  Json::Value json;
  json["version"] = m_version;
  json["user_rate"] = m_userRate;
  json["account_type"] = m_accountType;
  json["rate_hash"] = m_rateHash;
  json["exceptions"] = Json::Value(Json::arrayValue);
  for (const auto& [name, fields] : m_exceptions) {
    Json::Value& exception = json["exceptions"].append(Json::Value());
    exception["event_name"] = name;
    exception["fields"] = Json::Value(Json::arrayValue);
    for (const SamplingField& field : fields) {
      exception["fields"].append(WriteField(field, kStoredForm));
    }
  }
  return Welm::WriteJson(json);
}

void QuroMonitorLogSampling::Publish() const {
  CStringT text;
  if (GetSamplingConfig(text)) Welm::UpdateUserSettingAsString(kConfigPolicy, text);
}

bool QuroMonitorLogSampling::GetVersion(CStringT& version) const {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (m_isPTProcess && store) return store->Read(kVersionKey, version);
  version = m_isPTProcess ? CStringT() : CStringT(m_version);
  return true;
}

bool QuroMonitorLogSampling::GetAccountType(int32_t& accountType) const {
  auto* const store = Welm::GetQuroAppPropDataApi();
  if (m_isPTProcess && !store) return true;
  accountType = m_accountType;
  return !m_isPTProcess || Welm::StringToInt(store->Read(kAccountTypeKey), accountType);
}

}  // namespace NV_webservice
