// Whether the assistant helps in meetings and on the phone.
#pragma once

#include <vector>

#include "callbackable_entity.h"

/// The caller hears only of a failure.
struct qUpdateQuroAssistantRequestEntity : NV_webservice::CallbackableEntity {
  qUpdateQuroAssistantRequestEntity() { m_entityType = 50005; }

  enum Kind : int32_t { kInMeetings = 1, kOnPhone = 2 };
  struct Feature {
    int32_t kind = 0;
    bool isOn = false;
  };
  std::vector<Feature> m_features;
};
