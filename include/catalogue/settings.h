// What the web server has to say about settings that have changed.
#pragma once

#include <map>
#include <optional>

#include "base_request.h"
#include "records/catalogue.h"

struct GetWebSettingsRequest : BaseRequest {
  GetWebSettingsRequest() : BaseRequest(43) {}

  struct Version {
    int32_t m_type = 0;  // the server's own number
    Welm::CStringT m_version;
    std::vector<Welm::CStringT> m_featureIds;
  };
  std::vector<Version> m_versions;  // those that the client has

  ClassificationListData m_classifications;
  std::vector<ChatModerationPolicyItem> m_chatPolicies;
  std::vector<ChatModerationPolicyItem> m_meetingPolicies;
  Welm::CStringT m_setting1;
  Welm::CStringT m_setting2;
  Welm::CStringT m_setting7;
  Welm::CStringT m_setting8;
  Welm::CStringT m_setting9;
  Welm::CStringT m_announcementInfo;
  // The server's own numbers, passed on as they are.
  std::optional<int64_t> m_messengerOption7;
  std::optional<int64_t> m_messengerOption28;
  std::vector<int64_t> m_field191;
  std::map<Welm::CStringT, std::vector<Welm::CStringT>> m_changedOptions;  // with their features
};
