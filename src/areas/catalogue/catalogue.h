// The typed requests that belong to no service, by topic. The rows of a topic stand in the source
// of its name, and its records in the header that hosts include.
#pragma once

#include <span>

#include "core/typed_requests.h"

extern const std::span<const TypedRow> g_accountRequests;
extern const std::span<const TypedRow> g_brandingRequests;
extern const std::span<const TypedRow> g_chatRequests;
extern const std::span<const TypedRow> g_contactRequests;
extern const std::span<const TypedRow> g_deviceRequests;
extern const std::span<const TypedRow> g_eventRequests;
extern const std::span<const TypedRow> g_fileRequests;
extern const std::span<const TypedRow> g_joinRequests;
extern const std::span<const TypedRow> g_logRequests;
extern const std::span<const TypedRow> g_meetingRequests;
extern const std::span<const TypedRow> g_roomRequests;
extern const std::span<const TypedRow> g_settingRequests;
extern const std::span<const TypedRow> g_tokenRequests;

void AddCatalogue(TypedRequests& requests);
