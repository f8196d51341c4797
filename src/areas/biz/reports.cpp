#include "biz/reports.h"

#include "areas/biz/biz_row.h"

using namespace NV_webservice::httprequest;

namespace {

/// To the usual server for logs, unless the caller names another one of the product.
Welm::CStringT ServerOf(HubCore& core, const qSendReportRequestEntity& r) {
  const Welm::CStringT url = WithHttps(r.m_domain);
  return core.context.MayKnowUser(url) ? url : core.context.GetLogFilesUrl();
}

/// A report that takes long still arrives when its owner has given up on it.
RequestPtr AskReport(HubCore& core, const qSendReportRequestEntity& r) {
  std::map<Welm::CStringT, Welm::CStringT> fields = r.m_extraFields;
  fields.insert({{"to", r.m_to},
                 {"toName", r.m_toName},
                 {"subject", r.m_subject},
                 {"body", r.m_messageBody},
                 {"caseid", r.m_caseId}});
  Draft draft = Post(core.context, ServerOf(core, r), "admin/uplog", kEmitterRequest);
  draft.Query("type", Escaped(r.m_logType.empty() ? "roomslog" : r.m_logType));
  for (const auto& [name, value] : fields) draft.Param(name.c_str(), value);
  for (const Welm::CStringT& path : r.m_attachments) {
    if (!path.empty()) draft.FormFile("attachment", path, "application/octet-stream");
  }
  return draft.Cookie("pk", AsGiven(r.m_pk.View())).GiveUpAfter(r.m_timeout).Version().Finish();
}

constexpr BizRow kRows[] = {
    Row<AskReport>(BizOperation::SendReport),
};

}  // namespace

const std::span<const BizRow> g_reportCalls = kRows;
