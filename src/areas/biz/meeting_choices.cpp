#include "biz/meeting_choices.h"

#include "areas/biz/biz_row.h"

using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskToolbar(HubCore& core, const qStoreToolbarSortRequestEntity& r) {
  return ToAnyDomain(core, kPost, r.m_domain, "conf/storeToolbarSort")
      .Param("mn", r.m_meetingNumber)
      .Param("utk", r.m_utk)
      .Param("tbs", r.m_toolbarSort)
      .Finish();
}

RequestPtr AskBiometrics(HubCore& core, const qSetBiometrixConsentStatusRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "profile/biometric/setConsentDialogStatus")
      .Param("status", r.m_status)
      .Finish();
}

RequestPtr AskAvatarDialog(HubCore& core, const qSetConsentDialogStatusRequestEntity& r) {
  return ToWebServer(core, kPost, "profile/avatar/setConsentDialogStatus")
      .Param("status", r.m_status)
      .Finish();
}

constexpr BizRow kRows[] = {
    Row<AskToolbar>(BizOperation::StoreToolbarSort, kNoSessionCheck),
    Row<AskBiometrics>(BizOperation::SetBiometrixConsentStatus),
    Row<AskAvatarDialog>(BizOperation::SetConsentDialogStatus),
};

}  // namespace

const std::span<const BizRow> g_choiceCalls = kRows;
