#include "biz/clips.h"

#include <response.pb.h>

#include "areas/biz/biz_row.h"

using com::norvane::webapp::proto::Response;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskLimitation(HubCore& core, const qGetClipsLimitationRequestEntity& r) {
  return ToWebServer(core, kPost, "clips/user/limit")
      .Param("canUpgrade", int(r.m_canUpgrade))
      .Version()
      .Finish();
}
void ReadLimitation(qGetClipsLimitationRequestEntity& r, const Response& reply) {
  const auto& limits = reply.quroclips().clipslimitation();
  if (limits.has_int32value1()) r.m_firstLimitValue = limits.int32value1();
  if (limits.has_int32value2()) r.m_secondLimitValue = limits.int32value2();
  if (limits.has_errorcode()) r.m_errorCode = limits.errorcode();
  if (limits.has_errormsg()) r.m_errorMsg = limits.errormsg();
  if (limits.has_moredetaillink()) r.m_moreDetailLink = limits.moredetaillink();
  if (limits.has_upgradelink()) r.m_upgradeLink = limits.upgradelink();
}

constexpr BizRow kRows[] = {
    Row<AskLimitation, ReadLimitation>(BizOperation::GetClipsLimitation),
};

}  // namespace

const std::span<const BizRow> g_clipCalls = kRows;
