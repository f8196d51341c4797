#include "biz/toggles.h"

#include <feature_toggle.pb.h>

#include "areas/biz/biz_row.h"
#include "platform/json.h"
#include "serialize/utf8.h"

namespace toggle = us::quro::web::toggle::proto;
using Welm::Take;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskRules(HubCore& core, const qFeatureToggleRulesRequestEntity& r) {
  toggle::Request message;
  for (const FeatureToggleQuery& query : r.m_toggles) {
    auto& toggle = *message.add_feature_toggles();
    if (query.m_name) toggle.set_feature_toggle_name(Utf8(*query.m_name));
    if (query.m_service) toggle.set_feature_toggle_service(Utf8(*query.m_service));
    if (query.m_group) toggle.set_group(Utf8(*query.m_group));
  }
  if (r.m_hasCustomerProperties) message.mutable_customer_properties();
  for (const CustomerPropertyItem& item : r.m_customerProperties) {
    if (!r.m_hasCustomerProperties) break;
    auto& property = *message.mutable_customer_properties()->add_key_values();
    if (item.m_key) property.set_key(Utf8(*item.m_key));
    for (const Welm::CStringT& value : item.m_values) property.add_value(Utf8(value));
  }
  const std::string bytes = message.SerializeAsString();
  return ToOwnDomain(core, kPost, r.m_domain, "toggle/proto")
      .Needs(bytes)
      .Body(bytes, kProtobuf)
      .Finish();
}
void ReadRules(qFeatureToggleRulesRequestEntity& r, const toggle::Response& reply) {
  if (reply.error_code()) return;
  for (const auto& value : reply.feature_toggle_values()) {
    if (!value.has_feature_toggle_name() || !value.has_feature_toggle_service()) continue;
    r.m_toggleRules[value.feature_toggle_name()][value.feature_toggle_service()] = {
        value.feature_toggle_value(), value.feature_rule_name(), value.feature_toggle_id()};
  }
  if (reply.has_metric_value()) r.m_metricValue = reply.metric_value();
  if (reply.has_extra_number()) r.m_replyNumber = reply.extra_number();
}

/// The server takes null for an empty list.
RequestPtr AskVariants(HubCore& core, const qGetABTestRequestEntity& r) {
  Json::Value keys;
  for (const Welm::CStringT& key : r.m_testKeys) keys.append(key);
  return ToWebServer(core, kPost, "abtest/client").Json(keys).VersionHeader().Finish();
}
void ReadVariants(qGetABTestRequestEntity& r, const Json::Value& reply) {
  uint32_t code = uint32_t(r.m_resultCode);
  Take(reply, {{"errorCode", code}});
  r.m_resultCode = int32_t(code);
  const Json::Value& result = reply["result"];
  if (!result.isObject()) return;
  for (const std::string& key : result.getMemberNames()) {
    const Json::Value& variant = result[key];
    if (!variant.isArray() && !variant.isObject()) r.m_testResults[key] = variant.asString();
  }
}

constexpr BizRow kRows[] = {
    Row<AskRules, ReadRules>(BizOperation::FeatureToggleRules),
    Row<AskVariants, ReadVariants>(BizOperation::GetABTest, kNeedsBody),
};

}  // namespace

const std::span<const BizRow> g_toggleCalls = kRows;
