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
    {42, kShort}, {158, kNone}, {171, kLong}, {201, kLong}, {12012, kNone}};

/// By its own type. Business calls (890) have limits of their own.
constexpr Limit kTypes[] = {
    {17, kNone},  {22, kNone},   {24, kNone},   {26, kNone},  {65, kLong},  {77, kNone},
    {81, kNone},  {82, kNone},   {83, kLong},   {87, kNone},  {96, kNone},  {97, kNone},
    {98, kNone},  {99, kNone},   {127, kLong},  {128, kLong}, {192, kLong}, {193, kLong},
    {197, kLong}, {250, kShort}, {251, kShort}, {252, kLong}, {315, kNone}, {317, kNone},
    {320, kNone}, {321, kNone},  {322, kNone},  {324, kNone}, {325, kNone}, {326, kLong},
    {327, kNone}, {890, kNone},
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
