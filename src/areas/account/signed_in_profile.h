#pragma once

#include <memory>

#include "model/user_profile.h"

namespace com::norvane::webapp::proto {
class Response;
}

/// The profile of a reply, with all that stands beside it there. Null without one.
std::shared_ptr<CNVUserProfile> MakeSignedInProfile(
    const com::norvane::webapp::proto::Response& reply);
