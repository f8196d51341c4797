// The profile and the meeting item as areas and hosts hand them around.
#pragma once

#include <memory>

namespace NV_webservice {
class INVUserProfile;
}
namespace quro_data {
class INVMeetingItem;
}

/// Its start is told in seconds since 1970, its duration in minutes.
using MeetingItemPtr = std::shared_ptr<quro_data::INVMeetingItem>;
using UserProfilePtr = std::shared_ptr<NV_webservice::INVUserProfile>;
