// The codes that sinks and records bring. Others are the server's own and pass through as they are,
// or tell where a transfer has failed (from 100,000 on).
#pragma once

#include <cstdint>

namespace ResultCode {

constexpr int32_t kGood = 0;
constexpr int32_t kUnreadable = 100;   // the reply
constexpr int32_t kIncomplete = 5002;  // the reply lacks what was asked for
constexpr int32_t kNoReply = 5003;

}  // namespace ResultCode
