// How a request of the marketplace is written and its reply read, as a row. The function that reads
// stands under the one that writes:
//
//   RequestPtr AskBots(CMarketplace& client, MarketplaceChatAppsGetBotsList& r);
//   void ReadBots(MarketplaceChatAppsGetBotsList& r, const Json::Value& reply);
//
// One that returns a truth value says whether the request goes out once more, for what is left.
#pragma once

#include <json/value.h>

#include <algorithm>
#include <concepts>
#include <span>

#include "areas/marketplace/client.h"

struct MarketplaceRow {
  int32_t id;
  RequestPtr (*build)(CMarketplace& client, MarketplaceBaseRequest& r);
  bool (*read)(MarketplaceBaseRequest& r, const Json::Value& reply) = nullptr;
};

template <auto Build>
struct MarketplaceBuilder;
/// Hosts may pass any record; one of another class is not sent, so none comes back.
template <class Request, RequestPtr (*Build)(CMarketplace&, Request&)>
struct MarketplaceBuilder<Build> {
  static RequestPtr Call(CMarketplace& client, MarketplaceBaseRequest& r) {
    auto* const request = dynamic_cast<Request*>(&r);
    return request ? Build(client, *request) : nullptr;
  }
};

template <auto Read>
struct MarketplaceReader;
template <class Request, class Result, Result (*Read)(Request&, const Json::Value&)>
struct MarketplaceReader<Read> {
  static bool Call(MarketplaceBaseRequest& r, const Json::Value& reply) {
    if constexpr (std::same_as<Result, bool>) {
      return Read(static_cast<Request&>(r), reply);
    } else {
      Read(static_cast<Request&>(r), reply);
      return false;
    }
  }
};

template <auto Build>
constexpr MarketplaceRow MarketRow(int32_t id) {
  return {id, MarketplaceBuilder<Build>::Call};
}
template <auto Build, auto Read>
constexpr MarketplaceRow MarketRow(int32_t id) {
  return {id, MarketplaceBuilder<Build>::Call, MarketplaceReader<Read>::Call};
}

std::span<const MarketplaceRow> ChatAppRows();  // 3001 to 3009
std::span<const MarketplaceRow> AppRows();      // 3502 to 3520

inline const MarketplaceRow* FindMarketplaceRow(int32_t id) {
  for (const auto rows : {ChatAppRows(), AppRows()}) {
    const auto row = std::ranges::find(rows, id, &MarketplaceRow::id);
    if (row != rows.end()) return &*row;
  }
  return nullptr;
}

/// How an app is started.
RequestPtr LaunchApp(CMarketplace& client, MarketplaceQappLaunch& r);
/// How a chat is called in which an app was opened; empty for any other place.
Welm::CStringT ChatTypeOf(int32_t contextKind);

/// Only what has a value.
inline void PutIfSet(Json::Value& json, const char* name, const Welm::CStringT& value) {
  if (!value.empty()) json[name] = value;
}
