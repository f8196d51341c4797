// Events as Google writes them.
#pragma once

#include <json/value.h>

#include "calendar_mail/providers/google.h"

/// False for an event without an id, and for one that the user has declined; what was read until
/// then stays in the record.
bool ReadGoogleEvent(const Json::Value& json, GoogleCalendarEvent& event);
