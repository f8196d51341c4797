#include "catalogue/branding.h"

#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "records/catalogue_proto.h"
#include "requests/draft.h"
#include "requests/typed_row.h"
#include "serialize/message_buffer.h"
#include "serialize/record.h"

/// One without a key is none; an empty key is one.
void ReadSceneExtensions(const com::norvane::webapp::proto::WebinarPslScene& m, PslSceneItem& r) {
  for (const auto& extension : m.extensions()) {
    if (extension.has_key()) FromProtoToData(extension, r.extensions.emplace_back());
  }
}

namespace {

using com::norvane::webapp::proto::Response;

Draft ToMeeting(CNVWebServiceContext& context, std::string_view path) {
  constexpr int32_t kRunningMeetings = 6;
  return Post(context, context.GetWebServerURL(kRunningMeetings), path);
}

Draft ToMeeting(CNVWebServiceContext& context, std::string_view path, const MeetingPass& pass) {
  Draft draft = ToMeeting(context, path);
  draft.Param("number", pass.m_meetingNumber)
      .Param("utk", pass.m_userToken)
      .Param("tk", pass.m_token);
  return draft;
}

RequestPtr CreateSaveGalleryViewRequest(CNVWebServiceContext& context, SaveGalleryViewRequest& r) {
  return ToMeeting(context, "conf/saveGalleryView", r.m_pass)
      .Param("order_gallery_view", r.m_galleryOrder)
      .Finish();
}

RequestPtr CreateLoadGalleryViewRequest(CNVWebServiceContext& context, LoadGalleryViewRequest& r) {
  return ToMeeting(context, "conf/loadGalleryView", r.m_pass).Finish();
}

void ReadGalleryView(LoadGalleryViewRequest& r, const Response& reply) {
  if (reply.has_ordergalleryview()) r.m_galleryOrder = reply.ordergalleryview();
}

RequestPtr CreateLoadSessionBrandingRequest(CNVWebServiceContext& context,
                                            LoadSessionBrandingRequest& r) {
  return ToMeeting(context, "conf/loadSessionBranding", r.m_pass).Finish();
}

void ReadSessionBranding(LoadSessionBrandingRequest& r, const Response& reply) {
  Append(reply.nametagtemplates(), r.m_nameTags);
  Append(reply.virtualbackgroundtemplates(), r.m_backgrounds);
}

RequestPtr CreateUpdateSessionBrandingRequest(CNVWebServiceContext& context,
                                              UpdateSessionBrandingRequest& r) {
  constexpr int32_t kBackground = 1, kNameTag = 2;
  Draft draft = ToMeeting(context, "conf/updateSessionBranding", r.m_pass);
  if (r.m_hasNameTag) draft.Param("nameTagTempId", r.m_nameTagTemplateId);
  if (r.m_hasVirtualBackground) draft.Param("virtualBgId", r.m_virtualBackgroundId);
  return draft.Param("name", r.m_name)
      .Param("desc", r.m_description)
      .Param("pronoun", r.m_pronoun)
      .Param("userId", r.m_userId)
      .Param("updateOptions", r.m_hasNameTag * kNameTag + r.m_hasVirtualBackground * kBackground)
      .Finish();
}

void ReadNameTag(UpdateSessionBrandingRequest& r, const Response& reply) {
  std::string bytes;
  if (reply.has_nametag() && SerializeProtoToBuffer(reply.nametag(), bytes) && !bytes.empty()) {
    r.m_nameTag = bytes;
  }
}

RequestPtr CreatePslScenesRequest(CNVWebServiceContext& context, PslScenesRequest& r) {
  return ToMeeting(context, "conf/psl/scenes", r.m_pass).Version().Finish();
}

void ReadScenes(PslScenesRequest& r, const Response& reply) {
  Append(reply.webinarpslproto().scenes(), r.m_scenes);
}

/// Meeting and tokens stand in the query, since a form can't go beside the scenes.
RequestPtr CreatePslScenesModifyRequest(CNVWebServiceContext& context, PslScenesModifyRequest& r) {
  Json::Value body;
  Json::Value& list = body["sceneList"];
  for (const PslSceneItem& scene : r.m_scenes) {
    Json::Value& item = list.append({});
    item["sceneId"] = scene.id;
    item["state"] = scene.state;
  }
  Draft draft = ToMeeting(context, "conf/psl/scenes/modify");
  return draft.Query("number", Escaped(r.m_pass.m_meetingNumber))
      .Query("utk", Escaped(draft.Reveal(r.m_pass.m_userToken)))
      .Query("tk", Escaped(draft.Reveal(r.m_pass.m_token)))
      .VersionQuery()
      .Json(body)
      .Finish();
}

constexpr TypedRow kRows[] = {
    Row<CreateSaveGalleryViewRequest>(71),
    Row<CreateLoadGalleryViewRequest>(72, FromMessage<ReadGalleryView>),
    Row<CreateLoadSessionBrandingRequest>(73, FromMessage<ReadSessionBranding>),
    Row<CreateUpdateSessionBrandingRequest>(74, FromMessage<ReadNameTag>),
    Row<CreatePslScenesRequest>(78, FromMessage<ReadScenes>),
    Row<CreatePslScenesModifyRequest>(83),
};

}  // namespace

const std::span<const TypedRow> g_brandingRequests = kRows;
