#include "qWebService/time_limits.h"

#include <algorithm>

#include "httprequest/http_request.h"

namespace {

constexpr int64_t kNone = 0, kShort = 15, kUsual = 30, kLong = 60;

struct Limit {
  int32_t number;
  int64_t seconds;
};

/// By the typed request that it was made from.
constexpr Limit kTypedRequests[] = {
    {42, kShort},    // what links in a channel show
    {158, kNone},    // an attachment of an event at Microsoft
    {171, kLong},    // contacts at Microsoft
    {201, kLong},    // the events of several clients
    {12012, kNone},  // an attachment of a mail
};

/// By its own type. Business calls (890) have limits of their own.
constexpr Limit kTypes[] = {
    {17, kNone},    // a download
    {22, kNone},    // the client's log files
    {24, kNone},    // a watched download
    {26, kNone},    // unused
    {65, kLong},    // the user's picture
    {77, kNone},    // an upload for an app's storage
    {81, kNone},    // an upload for the chat
    {82, kNone},    // a download for the chat, or from a link
    {83, kLong},    // the preview of a file
    {87, kNone},    // the deletion of one
    {96, kNone},    // a download that can go on where it stopped
    {97, kNone},    // the upload of a file's attachment
    {98, kNone},    // its download
    {99, kNone},    // a change of a file
    {127, kLong},   // folders of contacts at Google
    {128, kLong},   // the contacts there
    {192, kLong},   // the ids of contacts at Exchange
    {193, kLong},   // the contacts there
    {197, kLong},   // their folders
    {250, kShort},  // a plain GET
    {251, kShort},  // a plain POST
    {252, kLong},   // a diagnosis of the network
    {315, kNone},   // a file of the phone server
    {317, kNone},   // a part of a file, into memory
    // What 97, 98, 99, 81, 82, 83 and 87 are for the chat, these are for the phone.
    {320, kNone},
    {321, kNone},
    {322, kNone},
    {324, kNone},
    {325, kNone},
    {326, kLong},
    {327, kNone},
    {890, kNone},  // a business call
};

template <size_t Count>
const Limit* Find(const Limit (&limits)[Count], int32_t number) {
  const auto* const found = std::ranges::find(limits, number, &Limit::number);
  return found == std::end(limits) ? nullptr : found;
}

}  // namespace

int64_t TimeLimitOf(const NV_webservice::httprequest::CHttpRequest& request) {
  const Limit* const ofType = Find(kTypes, request.m_type);
  const Limit* const ofTyped = Find(kTypedRequests, request.GetTypedRequestId());
  if (ofTyped && (ofTyped->seconds || !ofType)) return ofTyped->seconds;
  return ofType ? ofType->seconds : kUsual;
}
