#include "biz/notices.h"

#include <response.pb.h>

#include "areas/biz/biz_row.h"
#include "platform/json.h"

using com::norvane::webapp::proto::Response;
using Welm::Take;
using namespace NV_webservice::httprequest;

namespace {

/// The same reply comes once more, under the next session.
bool IsRefused(const BizRow::Record& r) {
  constexpr int32_t kNewSessionWanted = 201, kSessionExpired = 206;
  return r.m_resultCode == kNewSessionWanted || r.m_resultCode == kSessionExpired;
}

RequestPtr AskBanners(HubCore& core, const qGetMarketNoticeRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "marketnotice/client/notice")
      .HeaderIfSet("countryCode", r.m_countryCode)
      .Version()
      .Finish();
}
void ReadBanners(qGetMarketNoticeRequestEntity& r, const Response& reply) {
  if (IsRefused(r)) return;
  for (const auto& entry : reply.clientmarketingnotice().banners()) {
    const auto& banner = entry.banner();
    r.m_notices.push_back(
        {entry.tabtyep(), banner.int32value2(), banner.noticeid(), banner.content()});
  }
}

RequestPtr AskNotices(HubCore& core, const qMarketNoticeV2RequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "marketnotice/client/notice/v2")
      .HeaderIfSet("countryCode", r.m_countryCode)
      .Version()
      .Finish();
}
RequestPtr AskPrompt(HubCore& core, const qMarketPromptUrlRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "marketnotice/client/notice/v2/noauth")
      .HeaderIfSet("countryCode", r.m_countryCode)
      .Json(Welm::ObjectOf({{"hid", r.m_hid}}))
      .Finish();
}
void ReadNotices(qMarketNoticeV2RequestEntity& r, const Response& reply) {
  if (IsRefused(r)) return;
  const auto& message = reply.clientmarketingnoticev2();
  if (message.has_noticeurl()) r.m_noticeUrl = message.noticeurl();
  if (message.has_int32value2()) r.m_noticeNumber = message.int32value2();
  for (const auto& entry : message.notices()) {
    MarketNoticeV2Item& notice = r.m_notices.emplace_back();
    if (entry.has_displaytype()) notice.m_displayType = entry.displaytype();
    if (entry.has_displaylocation()) notice.m_displayLocation = entry.displaylocation();
    if (entry.has_defaultfilename()) notice.m_defaultFileName = entry.defaultfilename();
    if (entry.has_noticeid()) notice.m_noticeId = entry.noticeid();
    if (entry.has_noticetype()) notice.m_noticeType = entry.noticetype();
  }
}

RequestPtr AskMeetings(HubCore& core, const qGetNoAuthNumberOfMeetingsRequestEntity& r) {
  return ToWebServer(core, kPost, "marketnotice/client/noauth")
      .HeaderIfSet("countryCode", r.m_countryCode)
      .HeaderIfSet("type", r.m_type)
      .Json(Welm::ObjectOf({{"hid", r.m_hid}}))
      .Finish();
}
void ReadMeetings(qGetNoAuthNumberOfMeetingsRequestEntity& r, const Json::Value& reply) {
  uint32_t code = uint32_t(r.m_resultCode);
  Take(reply, {{"errorCode", code}, {"errorMessage", r.m_errorMessage}});
  r.m_resultCode = int32_t(code);
  Take(reply["result"], {{"type", r.m_resultType}, {"numOfMeetings", r.m_numOfMeetings}});
}

RequestPtr AskDialog(HubCore& core, const qGetNoAuthNumberOfMeetingsV2RequestEntity& r) {
  return ToWebServer(core, kPost, "marketnotice/client/noauth/v2")
      .HeaderIfSet("countryCode", r.m_countryCode)
      .HeaderIfSet("dialogType", r.m_dialogType)
      .Json(Welm::ObjectOf({{"hid", r.m_hid}}))
      .Finish();
}
template <class Button>
void ReadButton(const Button& button, Welm::CStringT& text, Welm::CStringT& link) {
  if (button.has_text()) text = button.text();
  if (button.has_link()) link = button.link();
}
void ReadDialog(qGetNoAuthNumberOfMeetingsV2RequestEntity& r, const Response& reply) {
  if (!reply.has_clientmarketingdialog()) return;
  const auto& dialog = reply.clientmarketingdialog();
  if (dialog.has_notice_id()) r.m_noticeId = dialog.notice_id();
  if (dialog.has_dialogtype()) r.m_replyDialogType = dialog.dialogtype();
  if (dialog.has_header()) r.m_dialogHeader = dialog.header();
  if (dialog.has_body()) r.m_dialogBody = dialog.body();
  if (dialog.has_int32value6()) r.m_dialogNumber = dialog.int32value6();
  ReadButton(dialog.cta().primary(), r.m_primaryText, r.m_primaryLink);
  ReadButton(dialog.cta().secondary(), r.m_secondaryText, r.m_secondaryLink);
  r.m_lightImages.assign(dialog.lightimages().begin(), dialog.lightimages().end());
  r.m_darkImages.assign(dialog.darkimages().begin(), dialog.darkimages().end());
}

constexpr BizRow kRows[] = {
    Row<AskBanners, ReadBanners>(BizOperation::GetMarketNotice, kReadsFailures),
    Row<AskNotices, ReadNotices>(BizOperation::MarketNoticeV2),
    Row<AskPrompt, ReadNotices>(BizOperation::MarketPromptUrl),
    Row<AskMeetings, ReadMeetings>(BizOperation::GetNoAuthNumberOfMeetings, kNeedsBody),
    Row<AskDialog, ReadDialog>(BizOperation::GetNoAuthNumberOfMeetingsV2, kOwnResult),
};

}  // namespace

const std::span<const BizRow> g_noticeCalls = kRows;
