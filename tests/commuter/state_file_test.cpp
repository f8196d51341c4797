// What is remembered of transfers: files that other versions read, too.
#include "commuter/state_file.h"

#include <gtest/gtest.h>

#include "commuter/context.h"
#include "crypto/core/hashes.h"
#include "platform/host.h"
#include "tests/support/ranged_file.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_clock.h"

namespace commuter {
namespace {

const std::string kKey = "0123456789abcdef0123456789abcdef";
const Welm::Time kMade = Welm::Time::FromMicroseconds(1'700'000'000'000'000);

DownloadState HalfDone() {
  DownloadState state{.createdAt = kMade, .total = 10'000'000, .validator = "\"v1-etag\""};
  state.Divide(false, false);
  state.fragments[0].Advance(Pattern(131'072));
  state.fragments[0].isLoading = true;
  return state;
}

TEST(StateFile, ADownloadReadsAsItAlwaysDid) {
  EXPECT_EQ(crypto::ToHex(HalfDone().Write(kKey)),
            "434d54335cc5bd9e600002005000000000401e18240a060080969800000000000400010"
            "09d56e99a000002000000000000504a0000000000000000000000000000504c00000000"
            "0080464c0000000000b66615837a5b0f556bd22c1d467dae54");
}

TEST(StateFile, WhatCannotBeIsRefused) {
  const TestClock clock(kMade + Welm::TimeDelta::FromSeconds(21 * 86'400));
  const std::string good = HalfDone().Write(kKey);
  DownloadState read;
  ASSERT_TRUE(read.Read(good, kKey));
  EXPECT_EQ(read.fragments[0].next, 131'072);
  EXPECT_EQ(read.validator, "\"v1-etag\"");

  const std::pair<const char*, void (*)(DownloadState&)> cases[] = {
      {"too old", [](DownloadState& s) { s.createdAt = kMade - Welm::TimeDelta::FromSeconds(1); }},
      {"proves no version", [](DownloadState& s) { s.validator.clear(); }},
      {"a gap at the end", [](DownloadState& s) { ++s.total; }},
      {"an overlap", [](DownloadState& s) { ++s.fragments[0].remaining; }},
      {"beyond the end", [](DownloadState& s) { s.fragments[1].next = s.total + 1; }},
      {"a negative rest", [](DownloadState& s) { s.fragments[1].remaining = -1; }},
  };
  for (const auto& [name, spoil] : cases) {
    DownloadState state = HalfDone();
    spoil(state);
    EXPECT_FALSE(read.Read(state.Write(kKey), kKey)) << name;
  }
  EXPECT_FALSE(read.Read(good, "another key"));
  for (size_t length = 0; length < good.size(); ++length) {
    EXPECT_FALSE(read.Read(good.substr(0, length), kKey)) << length;
  }
  for (size_t at = 0; at < good.size(); ++at) {
    std::string flipped = good;
    flipped[at] ^= 0x41;
    EXPECT_FALSE(read.Read(flipped, kKey)) << at;
  }
}

TEST(StateFile, FilesAreDividedByTheWayTheyCome) {
  const struct {
    int64_t total;
    bool throughTunnel, singleStream;
    size_t count;
    int64_t first;
  } cases[] = {
      {3'145'728, false, false, 1, 3'145'728},
      {10'000'000, false, false, 2, 5'001'216},
      {104'857'600, true, false, 25, 4'194'304},
      {104'857'600, true, true, 1, 104'857'600},
      {0, false, false, 1, 0},
      {10'000'000'000, true, false, 680, 14'708'736},
  };
  for (const auto& each : cases) {
    DownloadState state{.createdAt = kMade, .total = each.total, .validator = "\"v1-etag\""};
    state.Divide(each.throughTunnel, each.singleStream);
    EXPECT_EQ(state.fragments.size(), each.count) << each.total;
    EXPECT_EQ(state.fragments[0].remaining, each.first) << each.total;
    EXPECT_EQ(state.fragments.back().End(), each.total);
    EXPECT_LE(state.Write(kKey).size(), 16'384u);
    EXPECT_FALSE(state.Write(kKey).empty());
  }
}

TEST(StateFile, UploadsAreReadAsTheyWereWritten) {
  const TestClock clock(kMade);
  UploadState state{.createdAt = kMade,
                    .fileSize = 11'000'000,
                    .fileTime = 5,
                    .ends = 2,
                    .lastResult = -14,
                    .digest = std::string(64, 'a'),
                    .metadata = "{\"a\":1}",
                    .uploadId = "0123456789abcdef",
                    .serverPath = "/x"};
  state.Divide();
  ASSERT_EQ(state.parts.size(), 2u);
  EXPECT_EQ(state.parts[0].length, 5'242'880u);
  EXPECT_EQ(state.parts[1].length, 5'757'120u);
  state.parts[1].tag = "the tag";
  const std::string good = state.Write(kKey);
  EXPECT_EQ(good.find("0123456789"), good.npos) << "it is a key to the upload";

  UploadState read;
  ASSERT_TRUE(read.Read(good, kKey));
  EXPECT_EQ(read.Write(kKey), good);
  EXPECT_EQ(read.parts[1].tag, "the tag");
  EXPECT_EQ(read.lastResult, -14);
  for (size_t at = 0; at < good.size(); ++at) {
    std::string flipped = good;
    flipped[at] ^= 0x41;
    EXPECT_FALSE(read.Read(flipped, kKey)) << at;
  }
}

TEST(StateFile, NamesStayInTheirFolders) {
  const TempFolder home;
  Welm::StartHost({.dataFolder = home.Path()});
  EXPECT_EQ(make_hidden_state_path("/a/b/file.bin", ".x"), "/a/b/.file.bin.x");
  EXPECT_EQ(make_hidden_state_path(".hidden", ".x"), ".hidden.x");
  for (const char* path : {"", "/file", "file", "/a/b/"}) {
    EXPECT_EQ(make_hidden_state_path(path, ".x"), "") << path;
  }

  const std::string hash = "df7a3cb6d0e8e6ef93491ca80785b8c29fd7642d5e47b27715cd1caa8f66310c";
  const auto pathFor = [](const std::string& user, const std::string& chat) {
    return make_upload_state_path(
        "/home/u/a b.bin", {.channelType = 2, .userJid = user, .shareJid = chat, .extra = "a:b"});
  };
  const std::string name = "/" + hash + "_2_a%3Ab.qmupldcfg";
  EXPECT_EQ(pathFor("ann@x", ""), home / "ann@x/commuter" + name);
  EXPECT_EQ(pathFor("..", "a/../../b"), home / "%2E%2E/a%2F..%2F..%2Fb" + name);
  EXPECT_EQ(pathFor("", "b"), "");
  const std::filesystem::path deep = pathFor(std::string(300, 'u'), "b");
  EXPECT_TRUE(std::filesystem::is_directory(deep.parent_path()));
  using std::filesystem::perms;
  for (const char* folder : {"ann@x", "ann@x/commuter"}) {
    EXPECT_EQ(std::filesystem::status(home / folder).permissions(), perms::owner_all);
  }
  Welm::StartHost({});
}

}  // namespace
}  // namespace commuter
