#include "platform/time.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "tests/support/temp_folder.h"

using Welm::Time;
using Welm::TimeDelta;

TEST(Time, ExplodesAndComesBack) {
  Time::Exploded parts;
  const Time time = Time::FromTimeTInMS(1792567680123);
  time.Explode(false, parts);
  EXPECT_EQ(parts.year, 2026);
  EXPECT_EQ(parts.month, 10);
  EXPECT_EQ(parts.day_of_month, 21);
  EXPECT_EQ(parts.hour, 7);
  EXPECT_EQ(parts.millisecond, 123);
  EXPECT_EQ(Time::FromExploded(false, parts), time);

  // On a journey, the zone changes while the process runs.
  for (const auto& [zone, hour] : {std::pair("EST5EDT,M3.2.0,M11.1.0", 3), {"JST-9", 16}}) {
    setenv("TZ", zone, 1);
    EXPECT_EQ(Welm::GetCurrentTimeZone(), zone);
    time.Explode(true, parts);
    EXPECT_EQ(parts.hour, hour) << zone;
    EXPECT_EQ(Time::FromExploded(true, parts), time);
  }
  unsetenv("TZ");

  parts.month = 2;
  parts.day_of_month = 31;
  EXPECT_TRUE(Time::FromExploded(false, parts).IsNull());
}

TEST(Time, ZonesHaveTheirNameHoweverTheyAreSet) {
  const TempFolder folder;
  std::filesystem::create_symlink("/usr/share/zoneinfo/Asia/Tokyo", folder / "localtime");
  std::ofstream(folder / "copy") << "TZif";
  std::ofstream(folder / "timezone") << "# of this machine\n Asia/Seoul \r\n";
  const std::string ofMachine = Welm::GetCurrentTimeZone();
  const std::pair<std::string, std::string> kCases[] = {
      {"Europe/Berlin", "Europe/Berlin"},
      {":Europe/Berlin", "Europe/Berlin"},
      {"/usr/share/zoneinfo/Europe/Berlin", "Europe/Berlin"},
      {":" + folder / "localtime", "Asia/Tokyo"},
      {":" + folder / "copy", "Asia/Seoul"},
      {":" + folder / "missing", "UTC"},
      {":/etc/localtime", ofMachine},
      {"/nowhere", "UTC"},
      {"", "UTC"},
      {":", "UTC"},
  };
  for (const auto& [set, name] : kCases) {
    setenv("TZ", set.c_str(), 1);
    EXPECT_EQ(Welm::GetCurrentTimeZone(), name) << set;
  }
  unsetenv("TZ");
}

TEST(Time, StaysWithinTheCalendar) {
  const Time end = Time::FromTimeTInMS(INT64_MAX), begin = Time::FromTimeT(INT64_MIN);
  EXPECT_GT(end + TimeDelta::FromSeconds(86400), end);
  EXPECT_GT(end - begin, TimeDelta::FromSeconds(86400));
}

TEST(Time, TestsSetTheClock) {
  Time now = Time::FromTimeT(1000);
  Time::SetClockForTesting([&] { return now; });
  EXPECT_EQ(Time::Now().ToTimeT(), 1000);

  Time::SetServerTime(Time::FromTimeT(1060));
  now = now + TimeDelta::FromSeconds(5);
  EXPECT_EQ(Time::MM_Now().ToTimeT(), 1065);

  Time::SetServerTime({});
  EXPECT_EQ(Time::MM_Now(), now) << "there is no server any more";
  Time::SetClockForTesting({});
  EXPECT_GT(Time::Now().ToTimeT(), 1700000000);
}
