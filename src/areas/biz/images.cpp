#include "biz/images.h"

#include <profile.pb.h>
#include <response.pb.h>

#include "areas/biz/biz_row.h"
#include "serialize/utf8.h"

using com::norvane::webapp::proto::Response;
using namespace NV_webservice::httprequest;

namespace {

RequestPtr AskBackground(HubCore& core, const qGenerateVBImageRequestEntity& r) {
  return ToOwnDomain(core, kPost, r.m_domain, "profile/virtual_background/generate")
      .Param("query", r.m_query)
      .Param("orientation", r.m_orientation)
      .Param("size", r.m_size)
      .Param("color", r.m_color)
      .Param("locale", r.m_locale)
      .Finish();
}
void ReadBackground(qGenerateVBImageRequestEntity& r, const Response& reply) {
  if (reply.has_errormessage()) r.m_errorMessage = reply.errormessage();
  if (!reply.has_generateaibackgroundinfo()) return;
  const auto& info = reply.generateaibackgroundinfo();
  GeneratedBackground& background = r.m_backgroundInfo.emplace();
  if (info.has_uniqueid()) background.m_uniqueId = info.uniqueid();
  if (info.has_int32value2()) background.m_infoValue = info.int32value2();
}

/// What isn't there doesn't leave, and what is 0 does.
std::string Serialized(const qAutoAvatarRequestEntity& r) {
  com::norvane::webapp::proto::HumanAvatarPersonal avatar;
  if (r.m_avatarValue1) avatar.set_int32value1(*r.m_avatarValue1);
  if (r.m_avatarValue2) avatar.set_int32value2(*r.m_avatarValue2);
  if (r.m_avatarValue3) avatar.set_int32value3(*r.m_avatarValue3);
  if (r.m_data) avatar.set_data(Utf8(*r.m_data));
  if (r.m_thumbFileId) avatar.set_thumb_file_id(Utf8(*r.m_thumbFileId));
  if (r.m_autoGenData) avatar.set_auto_gen_data(Utf8(*r.m_autoGenData));
  return avatar.SerializeAsString();
}
RequestPtr SendAvatar(HubCore& core, const qAutoAvatarRequestEntity& r, const char* path) {
  const std::string avatar = Serialized(r);
  return ToOwnDomain(core, kPost, r.m_domain, path).Needs(avatar).Body(avatar, kProtobuf).Finish();
}
RequestPtr AskSaveAvatar(HubCore& core, const qAutoAvatarRequestEntity& r) {
  return SendAvatar(core, r, "profile/auto_avatar/save");
}
RequestPtr AskUpdateAvatar(HubCore& core, const qAutoAvatarRequestEntity& r) {
  return SendAvatar(core, r, "profile/auto_avatar/update");
}
RequestPtr AskDeleteAvatar(HubCore& core, const qAutoAvatarRequestEntity& r) {
  const std::string avatar = Serialized(r);
  Draft draft = ToOwnDomain(core, kPost, r.m_domain, "profile/auto_avatar/delete");
  if (!avatar.empty()) draft.Body(avatar, kProtobuf);
  return draft.Finish();
}
void ReadAvatar(qAutoAvatarRequestEntity& r, const Response& reply) {
  if (reply.has_errormessage()) r.m_errorMessage = reply.errormessage();
}

constexpr BizRow kRows[] = {
    Row<AskBackground, ReadBackground>(BizOperation::GenerateVBImage),
    Row<AskSaveAvatar, ReadAvatar>(BizOperation::AutoAvatarSave),
    Row<AskUpdateAvatar, ReadAvatar>(BizOperation::AutoAvatarUpdate),
    Row<AskDeleteAvatar, ReadAvatar>(BizOperation::AutoAvatarDelete),
};

}  // namespace

const std::span<const BizRow> g_imageCalls = kRows;
