// How a meeting looks: the order of its gallery, name tags, backgrounds and scenes; and what the
// product tells its users in banners and dialogs.
#pragma once

#include "base_request.h"
#include "records/catalogue.h"

/// The meeting, and the tokens of the user who is in it.
struct MeetingPass {
  Welm::CStringT m_meetingNumber;
  Welm::CSensitiveStringT m_userToken;
  Welm::CSensitiveStringT m_token;
};

struct SaveGalleryViewRequest : BaseRequest {
  SaveGalleryViewRequest() : BaseRequest(71) {}

  MeetingPass m_pass;
  Welm::CStringT m_galleryOrder;
};

struct LoadGalleryViewRequest : BaseRequest {
  LoadGalleryViewRequest() : BaseRequest(72) {}

  MeetingPass m_pass;

  Welm::CStringT m_galleryOrder;
};

struct LoadSessionBrandingRequest : BaseRequest {
  LoadSessionBrandingRequest() : BaseRequest(73) {}

  MeetingPass m_pass;

  std::vector<NameTagTemplateItem> m_nameTags;
  std::vector<VirtualBackgroundTemplateItem> m_backgrounds;
};

struct UpdateSessionBrandingRequest : BaseRequest {
  UpdateSessionBrandingRequest() : BaseRequest(74) {}

  MeetingPass m_pass;
  bool m_hasVirtualBackground = false;
  Welm::CStringT m_virtualBackgroundId;
  bool m_hasNameTag = false;
  Welm::CStringT m_nameTagTemplateId;
  Welm::CStringT m_pronoun;
  Welm::CStringT m_userId;
  Welm::CStringT m_name;
  Welm::CStringT m_description;

  std::string m_nameTag;  // as ParseNameTag takes it
};

struct PslScenesRequest : BaseRequest {
  PslScenesRequest() : BaseRequest(78) {}

  MeetingPass m_pass;

  std::vector<PslSceneItem> m_scenes;
};

/// Of each scene, only its id and its new state count.
struct PslScenesModifyRequest : BaseRequest {
  PslScenesModifyRequest() : BaseRequest(83) {}

  MeetingPass m_pass;
  std::vector<PslSceneItem> m_scenes;
};
