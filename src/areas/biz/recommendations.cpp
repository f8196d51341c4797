#include "biz/recommendations.h"

#include "areas/biz/biz_row.h"
#include "platform/json.h"

using Welm::Take;
using namespace NV_webservice::httprequest;

namespace {

template <class Record>
Draft ToRecommendations(HubCore& core, const Record& r, const char* path) {
  Draft draft = ToOwnDomain(core, kPost, r.m_domain, path);
  draft.HeaderIfSet("x-qm-account-id", r.m_accountId).HeaderIfSet("product-name", r.m_productName);
  return draft;
}
/// The host understands the recommendations, and gets them as they came.
template <class Record>
void ReadRecommendations(Record& r, Reply& reply) {
  if (!reply.Body().empty()) {
    r.m_responseBody = reply.Body();
    const Json::Value* const json = reply.Json();
    if (!json) return SetUnreadable(r);
    Take(*json, {{"success", r.m_successText}, {"errorCode", r.m_errorCode}});
  }
  TakeTrackingId(r, reply);
}

RequestPtr AskPeople(HubCore& core, const qGetConnectionRecommendationsRequestEntity& r) {
  Json::Value wanted;
  Json::Value& segments = wanted["segments"] = Json::arrayValue;
  const auto add = [&](const char* type, int64_t size) {
    if (!size) return;
    Json::Value& segment = segments.append({});
    segment["type"] = type;
    segment["size"] = Json::Int64(size);
  };
  add("internal", r.m_internalSize);
  add("external", r.m_externalSize);
  return ToRecommendations(core, r, "qhs/api/v2/frontend/relevant/recommend").Json(wanted).Finish();
}

RequestPtr AskSignals(HubCore& core, const qGetConnectionRecommendationSignalsRequestEntity& r) {
  Json::Value wanted;
  wanted["relevantUserIdList"] = Welm::ArrayOf(r.m_relevantUserIds);
  return ToRecommendations(core, r, "qhs/api/v1/frontend/relevant/connection/type")
      .Json(wanted)
      .Finish();
}

constexpr BizRow kRows[] = {
    Row<AskPeople, ReadRecommendations<qGetConnectionRecommendationsRequestEntity>>(
        BizOperation::GetConnectionRecommendations),
    Row<AskSignals, ReadRecommendations<qGetConnectionRecommendationSignalsRequestEntity>>(
        BizOperation::GetConnectionRecommendationSignals),
};

}  // namespace

const std::span<const BizRow> g_recommendationCalls = kRows;
