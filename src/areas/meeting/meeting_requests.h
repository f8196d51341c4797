#pragma once

#include "core/typed_requests.h"

/// Those of include/meeting/meeting_requests.h.
void AddMeetingRequests(TypedRequests& requests);
