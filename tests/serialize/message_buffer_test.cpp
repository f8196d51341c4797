#include "serialize/message_buffer.h"

#include <google/protobuf/stubs/logging.h>
#include <gtest/gtest.h>

#include "meeting.pb.h"
#include "pbx.pb.h"
#include "qurobase-web-service.pb.h"
#include "request.pb.h"
#include "serialize/utf8.h"

using namespace com::norvane::webapp::proto;

namespace {

std::string Hex(std::string_view bytes) {
  std::string hex;
  for (const unsigned char byte : bytes) {
    const char digits[] = "0123456789ABCDEF";
    if (!hex.empty()) hex += ' ';
    hex += digits[byte >> 4];
    hex += digits[byte & 15];
  }
  return hex;
}

std::string Bytes(const google::protobuf::MessageLite& message) {
  std::string bytes;
  EXPECT_TRUE(SerializeProtoToBuffer(message, bytes));
  return bytes;
}

TEST(MessageBuffer, UnknownFieldsSurviveAndPresenceIsKept) {
  using namespace std::string_view_literals;
  MeetingProto meeting;
  ASSERT_TRUE(ParseProtoFromBuffer(meeting, "\x82\x06\x01\x7A\x22\x01\x41\x08\x05\xE2\x0F\x00"sv));

  EXPECT_EQ(meeting.topic(), "A");
  EXPECT_FALSE(meeting.has_id());  // it came with the wire type of a number
  EXPECT_TRUE(meeting.has_recordingdisclaimer252());
  EXPECT_EQ(Hex(Bytes(meeting)), "22 01 41 E2 0F 00 82 06 01 7A 08 05");
}

TEST(MessageBuffer, NumbersOfAListAreReadInBothFormsAndWrittenPacked) {
  RecordingProto recording;
  ASSERT_TRUE(ParseProtoFromBuffer(recording, "\x28\x01\x2A\x02\x02\x03\x28\x04"));
  EXPECT_EQ(Hex(Bytes(recording)), "2A 04 01 02 03 04");
}

TEST(MessageBuffer, ZeroIsWrittenWhereTheFieldKnowsPresence) {
  com::norvane::pbx::proto::ProxyServerIP server;
  server.set_priority(0);
  EXPECT_EQ(Hex(Bytes(server)), "");

  com::norvane::pbx::proto::ResponseEx response;
  response.set_result(0);
  EXPECT_EQ(Hex(Bytes(response)), "08 00");
}

TEST(MessageBuffer, TextsOfTheHostChannelCarryAnyBytes) {
  qurobase_web_service::Response response;
  auto& http = *response.mutable_http_response();
  http.set_id("r1");
  http.set_error("");
  http.set_status_code(404);
  http.set_body("\xC3\x28");
  const std::string bytes = Bytes(response);
  EXPECT_EQ(Hex(bytes), "12 0D 0A 02 72 31 12 00 18 94 03 2A 02 C3 28");

  qurobase_web_service::Response back;
  ASSERT_TRUE(ParseProtoFromBuffer(back, bytes));
  EXPECT_EQ(back.http_response().body(), "\xC3\x28");
}

TEST(MessageBuffer, NoTextMakesAMessageUnreadable) {
  const std::string good[] = {"", "longer than one block",
                              "caf\u00E9 \u20AC \U0001F600 \U0010FFFF"};
  for (const std::string& text : good) EXPECT_EQ(Utf8(text), text);
  const struct {
    const char* text;
    std::string passes;
  } cases[] = {
      {"cut caf\xC3", "cut caf\uFFFD"},
      {"Latin caf\xE9, longer", "Latin caf\uFFFD, longer"},
      {"\xC0\x80", "\uFFFD\uFFFD"},                      // longer than it must be
      {"\xE0\x9F\xBF.", "\uFFFD\uFFFD\uFFFD."},          // so is this
      {"\xED\xA0\x80", "\uFFFD\uFFFD\uFFFD"},            // half a pair of UTF-16
      {"\xF4\x90\x80\x80", "\uFFFD\uFFFD\uFFFD\uFFFD"},  // beyond the last character
      {"\xF0\x9F\x98 \xE2\x82\xAC", "\uFFFD\uFFFD\uFFFD \u20AC"},
  };
  for (const auto& [text, passes] : cases) {
    MeetingProto meeting, read;
    meeting.set_topic(Utf8(text));
    EXPECT_EQ(meeting.topic(), passes);
    EXPECT_TRUE(ParseProtoFromBuffer(read, Bytes(meeting)));
  }
}

TEST(MessageBuffer, OnlyWholeMessagesAreAccepted) {
  const google::protobuf::LogSilencer quiet;
  const struct {
    const char* about;
    std::string bytes;
    bool accepted;
  } cases[] = {
      {"a message", {"\x0A\x01m", 3}, true},
      {"zero bytes that pad it", {"\x0A\x01m\0\0", 5}, true},
      {"no bytes", "", false},
      {"a text cut short", "\x0A\x05m", false},
      {"a stray end of a group", "\x0A\x01m\x0C", false},
      {"a text that is not UTF-8", "\x0A\x01\xC3", false},
  };
  for (const auto& c : cases) {
    MeetingProto meeting;
    EXPECT_EQ(ParseProtoFromBuffer(meeting, c.bytes), c.accepted) << c.about;
  }
}

}  // namespace
