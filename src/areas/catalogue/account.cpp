#include "catalogue/account.h"

#include <request.pb.h>
#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "areas/catalogue/kept_body.h"
#include "model/options.h"
#include "records/catalogue_proto.h"
#include "records/profile_data_proto.h"
#include "records/room_info_proto.h"
#include "requests/draft.h"
#include "requests/profile_requests.h"
#include "requests/typed_row.h"
#include "requests/web_files.h"

namespace {

using com::norvane::webapp::proto::Response;

/// Only the product's own servers learn who asks.
RequestPtr CreateDownloadUrlRequest(CNVWebServiceContext& context, DownloadUrlRequest& r) {
  return GetWebFile(context, r.m_url, NV_webservice::httprequest::kTypedRequest)
      .ToFile(r.m_localPath, 0, {.gzip = 1})
      .ReplyHeaders()
      .Policy({.proxyAuthPolicy = 1, .unrestrictedAuth = 1})
      .Common({.identity = r.m_addsCommonHeaders})
      .Finish();
}

void ReadDownload(HubCore& core, DownloadUrlRequest& r, Reply& reply) {
  constexpr int32_t kSessionExpired = 490;
  if (reply.Status() == kSessionExpired && reply.Request().GetHeaderFlags() != 0) {
    core.session.ParkRequestAndUpdateSession(r, reply.Request());
  }
}

// What has happened to a user.

Draft Pull(CNVWebServiceContext& context, const Welm::CStringT& server, const PullRequest& r,
           std::string_view path) {
  Draft draft = Post(context, server, path);
  draft.Query("from", r.m_from)
      .Query("to", r.m_to)
      .Query("limit", r.m_limit)
      .Header("user", r.m_user)
      .EndsWithOwner();
  return draft;
}

RequestPtr CreateNotificationPullRequest(CNVWebServiceContext& context,
                                         NotificationPullRequest& r) {
  return Pull(context, WithHttps(r.m_serverUrl), r, "notification/pull/timestamp")
      .Query("pos_order", r.m_ascending ? "true" : "false")
      .HeaderLine("Content-Type: application/json")
      .Finish();
}

RequestPtr CreateEventPullRequest(CNVWebServiceContext& context, EventPullRequest& r) {
  return Pull(context, r.m_serverUrl, r, "event/pull/timestamp").Finish();
}

constexpr auto KeepPulled = KeepBody<&PullRequest::m_reply, EmptyBody::IsUnusable>;

// Others, by their chat addresses.

RequestPtr CreateGetProfileByJidRequest(HubCore& core, ProfileByJidRequest& r) {
  return CreateProfileByJidRequest(core, r.m_jid, "profile/proto/getbyjid");
}

void ReadProfile(ProfileByJidRequest& r, const Response& reply) {
  if (!reply.has_profile()) return;
  FromProtoToData(reply.profile(), r.m_profile);
  if (reply.has_phone()) FromProtoToData(reply.phone(), r.m_phone);
}

RequestPtr CreateGetManagerInfoByJidRequest(HubCore& core, ManagerByJidRequest& r) {
  return CreateProfileByJidRequest(core, r.m_jid, "profile/proto/getManagerInfoByjid");
}

void ReadManager(ManagerByJidRequest& r, const Response& reply) {
  if (reply.contacts().contacts().empty()) return;
  const auto& manager = reply.contacts().contacts(0);
  if (manager.has_jid()) r.m_managerJid = manager.jid();
  if (manager.has_displayname()) r.m_managerName = manager.displayname();
}

// What the user is known by.

RequestPtr CreateUserBirthdayRequest(CNVWebServiceContext& context, UserBirthdayRequest& r) {
  return Post(context, "user/birthday").Version().Param("birthday", r.m_birthday).Finish();
}

RequestPtr CreateCheckVanityUrlRequest(CNVWebServiceContext& context, CheckVanityUrlRequest& r) {
  return Post(context, WithHttps(r.m_vanityUrl), "check_vanity_url")
      .Version()
      .Param("vanity_url", r.m_vanityUrl)
      .Finish();
}

void ReadVanityUrl(CheckVanityUrlRequest& r, const Response& reply) {
  if (reply.has_ssovanityurl()) r.m_matches = r.m_vanityUrl == reply.ssovanityurl();
  Take(reply.keyvaloptions54(), {{"login_options", r.m_loginOptions}});
}

template <class Request>
RequestPtr CreateHumanAvatarRequest(CNVWebServiceContext& context, Request& r) {
  const bool isNew = std::same_as<Request, SaveHumanAvatarRequest>;
  const bool isOld = std::same_as<Request, DeleteHumanAvatarRequest>;
  com::norvane::webapp::proto::HumanAvatarPersonal avatar;
  FromDataToProto(r.m_avatar, avatar);
  return Post(context, "profile/human_avatar")
      .Path(isNew   ? "save"
            : isOld ? "delete"
                    : "update")
      .Proto(avatar)
      .Finish();
}

RequestPtr CreateIssuePermissionForClientRequest(CNVWebServiceContext& context,
                                                 IssuePermissionForClientRequest&) {
  return Post(context, "user/issue_permission_for_client").Finish();
}

void ReadPermission(IssuePermissionForClientRequest& r, const Response& reply) {
  FromProtoToData(reply.pelkawebtoken(), r.m_permission);
}

constexpr TypedRow kRows[] = {
    Row<CreateGetProfileByJidRequest>(2, FromMessage<ReadProfile>),
    Row<CreateDownloadUrlRequest>(10, FromReply<ReadDownload>),
    Row<CreateGetManagerInfoByJidRequest>(40, FromMessage<ReadManager>),
    Row<CreateNotificationPullRequest>(75, FromReply<KeepPulled>),
    Row<CreateEventPullRequest>(76, FromReply<KeepPulled>),
    Row<CreateUserBirthdayRequest>(205),
    Row<CreateCheckVanityUrlRequest>(210, FromMessage<ReadVanityUrl>),
    Row<CreateHumanAvatarRequest<SaveHumanAvatarRequest>>(244),
    Row<CreateHumanAvatarRequest<DeleteHumanAvatarRequest>>(245),
    Row<CreateHumanAvatarRequest<UpdateHumanAvatarRequest>>(246),
    Row<CreateIssuePermissionForClientRequest>(247, FromMessage<ReadPermission>),
};

}  // namespace

const std::span<const TypedRow> g_accountRequests = kRows;
