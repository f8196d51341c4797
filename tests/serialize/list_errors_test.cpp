// A wrong row of a field list stops the build and names its line.
#include <gmock/gmock.h>

#include <cstdio>
#include <fstream>

#include "tests/support/temp_folder.h"

namespace {

std::string Generate(const std::string& list) {
  const TempFolder folder;
  const std::string path = folder / "wrong.fields";
  std::ofstream(path) << "messages com.norvane.webapp.proto\n" << list;
  const std::string command = GENERATOR " " + path + " " SCHEMAS " " + (folder / "out") + " 2>&1";
  std::string output;
  FILE* generator = popen(command.c_str(), "r");
  for (int c; (c = fgetc(generator)) != EOF;) output += static_cast<char>(c);
  return pclose(generator) == 0 ? "accepted" : output;
}

TEST(WrongLists, AreRefusedWithTheirLine) {
  const struct {
    const char* list;
    const char* complaint;
  } cases[] = {
      {"record R : AuthProto\n  authId authName", "accepted"},
      {"record R : AuthProto\n  authId\n  nickname", ":4: error: AuthProto has no field nickname"},
      {"record R : MeetingTemplate\n  meetingField4", ":3: error: meetingField4 does not belong"},
      {"record R : AuthProto\n  authField9", ":3: error: AuthProto has no field authField9"},
      {"record R : MeetingProto\n  startTime:int32_t", "error: startTime is int32_t"},
      {"record R : MeetingProto\n  topic:int32_t", "error: topic is int32_t"},
      {"record R : MeetingProto\n  authproto", "error: no record for AuthProto"},
      {"record R : AuthProto\n  authId\n  optinal: authId", ":4: error: what is \"optinal\"?"},
      {"record R : AuthProto\n  authId\n  optional: authName", ":4: error: R has no authName"},
      {"record R : NoProto\n  id", ":2: error: no message com.norvane.webapp.proto.NoProto"},
      {"record R\n  own int32_t: bits\ncalls I C R\n  IsBitsBit32",
       ":5: error: bits has no bit 32"},
  };
  for (const auto& c : cases) EXPECT_THAT(Generate(c.list), testing::HasSubstr(c.complaint));
}

}  // namespace
