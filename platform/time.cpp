#include "platform/time.h"

#include <atomic>
#include <chrono>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <mutex>
#include <sstream>

#include "platform/files.h"

namespace Welm {
namespace {

struct Clock {
  std::function<Time()> now;
  std::function<TimeDelta()> uptime;
};

std::atomic<bool> g_testClockSet = false;
std::mutex g_testClockMutex;
std::shared_ptr<const Clock> g_testClock;

std::atomic<int64_t> g_serverAheadUs = 0;

Time SystemNow() {
  using namespace std::chrono;
  const auto since1970 = system_clock::now().time_since_epoch();
  return Time::FromMicroseconds(duration_cast<microseconds>(since1970).count());
}

/// Null for the system's.
std::shared_ptr<const Clock> TestClock() {
  if (!g_testClockSet.load(std::memory_order_acquire)) return nullptr;
  std::lock_guard lock(g_testClockMutex);
  return g_testClock;
}

}  // namespace

Time Time::Now() {
  const auto clock = TestClock();
  return clock ? clock->now() : SystemNow();
}

TimeDelta Time::Uptime() {
  if (const auto clock = TestClock())
    return clock->uptime ? clock->uptime() : clock->now() - Time();
  timespec on{};
  clock_gettime(CLOCK_BOOTTIME, &on);
  return TimeDelta::FromSeconds(on.tv_sec) + TimeDelta::FromMicroseconds(on.tv_nsec / 1000);
}

void Time::SetClockForTesting(std::function<Time()> clock, std::function<TimeDelta()> uptime) {
  std::lock_guard lock(g_testClockMutex);
  g_testClock =
      clock ? std::make_shared<const Clock>(Clock{std::move(clock), std::move(uptime)}) : nullptr;
  g_testClockSet.store(g_testClock != nullptr, std::memory_order_release);
}

Time Time::MM_Now() {
  return Now() + TimeDelta::FromMicroseconds(g_serverAheadUs);
}

void Time::SetServerTime(Time now) {
  g_serverAheadUs = now.IsNull() ? 0 : (now - Now()).InMicroseconds();
}

void Time::Explode(bool local, Exploded& parts) const {
  // Floor, so that times before 1970 keep a positive millisecond.
  int64_t seconds = m_us / 1000000;
  int64_t us = m_us % 1000000;
  if (us < 0) {
    us += 1000000;
    --seconds;
  }
  const time_t t = seconds;
  tm fields{};
  if (local) tzset();  // people travel; localtime_r may keep the zone of the start
  local ? localtime_r(&t, &fields) : gmtime_r(&t, &fields);
  parts.year = fields.tm_year + 1900;
  parts.month = fields.tm_mon + 1;
  parts.day_of_month = fields.tm_mday;
  parts.hour = fields.tm_hour;
  parts.minute = fields.tm_min;
  parts.second = fields.tm_sec;
  parts.millisecond = int(us / 1000);
  parts.day_of_week = fields.tm_wday;
}

Time Time::FromExploded(bool local, const Exploded& parts) {
  tm fields{};
  fields.tm_year = parts.year - 1900;
  fields.tm_mon = parts.month - 1;
  fields.tm_mday = parts.day_of_month;
  fields.tm_hour = parts.hour;
  fields.tm_min = parts.minute;
  fields.tm_sec = parts.second;
  fields.tm_isdst = -1;
  const tm given = fields;
  const time_t seconds = local ? mktime(&fields) : timegm(&fields);
  // The library turns 31 February into a day of March; such parts name no time.
  const bool exists = fields.tm_mon == given.tm_mon && fields.tm_mday == given.tm_mday;
  if (!exists) return {};
  return Time(int64_t(seconds) * 1000000 + int64_t(parts.millisecond) * 1000);
}

CStringT GetCurrentTimeZone() {
  const char* const set = getenv("TZ");
  const std::string zone = !set ? "/etc/localtime" : *set == ':' ? set + 1 : set;
  if (zone.empty()) return "UTC";  // so it counts for the C library, too
  if (!zone.starts_with('/')) return zone;

  // A file of the time zone database, or a link to one.
  std::error_code isNoLink;
  const std::string target = std::filesystem::read_symlink(zone, isNoLink);
  for (const std::string& path : {zone, target}) {
    constexpr std::string_view kZones = "/zoneinfo/";
    const size_t at = path.find(kZones);
    if (at != path.npos) return path.substr(at + kZones.size());
  }

  // Where it is a copy of one, the name may stand beside it, perhaps below comments.
  std::string text, name;
  const bool isFile = isNoLink == std::errc::invalid_argument;
  if (isFile) ReadFile(std::filesystem::path(zone).replace_filename("timezone"), text);
  std::istringstream words(text);
  while (words >> name && name.starts_with('#')) std::getline(words, name);
  return words ? name : "UTC";
}

CStringT GetCurrentTimeZone_DisplayName() {
  const time_t now = Time::Now().ToTimeT();
  tm fields{};
  tzset();
  localtime_r(&now, &fields);
  return fields.tm_zone ? fields.tm_zone : "UTC";
}

}  // namespace Welm
