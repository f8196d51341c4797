#pragma once

#include <memory>

#include "model/reply_models.h"
#include "model/user_profile.h"
#include "requests/classic_call.h"

constexpr Conduct kProfileConduct{.badStatus = Notice::After,
                                  .unreadable = Notice::After,
                                  .refused = Notice::After,
                                  .isSentAgain = true,
                                  .replyFlag = 0};

/// For a call whose reply is the profile.
template <auto operation>
void TellProfile(const ClassicReply& r) {
  r.hub.sinks.Notify(operation, r.id, r.code, UserProfilePtr(MakeProfile(r.message)));
}

/// The profile of a reply, with all that stands beside it there. Null without one.
std::shared_ptr<CNVUserProfile> MakeSignedInProfile(
    const com::norvane::webapp::proto::Response& reply);
