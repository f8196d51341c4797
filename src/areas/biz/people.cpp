#include "biz/people.h"

#include "areas/biz/biz_row.h"
#include "platform/json.h"

using Welm::Take;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskRelevant(HubCore& core, const qRelevantContactsListsRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_baseUrl, "rcs/api/v1/relevant/contacts")
      .HeaderIfSet("x-qm-account-id", r.m_accountId)
      .Header("event-type", "Spot")
      .Header("event-loc", "Spot_Meeting")
      .Header("product-name", "Spot")
      .Body(R"({"hasSameAccount":true, "size":100})", kJson)
      .Finish();
}
/// An unreadable reply leaves nobody of the last one either.
void ReadRelevant(qRelevantContactsListsRequestEntity& r, Reply& reply) {
  if (reply.Body().empty()) return;
  r.m_userIds.clear();
  const Json::Value* const json = reply.Json();
  if (!json) return SetUnreadable(r);
  std::vector<Json::Value> users;
  Take(*json, {{"success", r.m_serverSuccess}, {"data", users}});
  for (const Json::Value& user : users) {
    Welm::CStringT id;
    Take(user, {{"userId", id}});
    if (!id.empty()) r.m_userIds.push_back(id);
  }
}

RequestPtr AskOrgChart(HubCore& core, const qGetOrgChartByJidRequestEntity& r) {
  Json::Value user;
  user["userId"] = r.m_userId;
  Json::Value& range = user["range"] = Json::arrayValue;
  if (r.m_range1) range.append("1");
  if (r.m_range2) range.append("2");
  return ToOwnDomain(core, kPost, r.m_domain, "api/v1/ucs/org/charts").Json(user).Finish();
}
void ReadOrgChart(qGetOrgChartByJidRequestEntity& r, const std::string& body) {
  r.m_responseBody = body;
}

constexpr BizRow kRows[] = {
    Row<AskRelevant, ReadRelevant>(BizOperation::RelevantContactsLists),
    Row<AskOrgChart, ReadOrgChart>(BizOperation::GetOrgChartByJid),
};

}  // namespace

const std::span<const BizRow> g_peopleCalls = kRows;
