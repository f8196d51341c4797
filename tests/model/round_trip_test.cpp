// Which fields of a message survive their way through the object and out again.
#include <gtest/gtest.h>
#include <meeting.pb.h>
#include <profile.pb.h>

#include <random>

#include "model/meeting_item.h"
#include "model/user_profile.h"

namespace {

using com::norvane::webapp::proto::MeetingProto;
using com::norvane::webapp::proto::UserProfile;

std::string Varint(uint64_t number) {
  std::string bytes;
  for (; number > 127; number >>= 7) bytes += char(number | 128);
  return bytes + char(number);
}

/// All fields of a message with their values as they stand in the bytes.
std::map<int, std::string> FieldsOf(const std::string& bytes) {
  std::map<int, std::string> fields;
  const auto read = [&](size_t& at) {
    uint64_t number = 0;
    for (int shift = 0;; shift += 7) {
      const unsigned char byte = bytes[at++];
      number |= uint64_t(byte & 127) << shift;
      if (byte < 128) return number;
    }
  };
  for (size_t at = 0; at < bytes.size();) {
    const uint64_t tag = read(at);
    const size_t begin = at;
    const bool isText = (tag & 7) == 2;
    const uint64_t value = read(at);
    if (isText) at += value;
    fields[int(tag >> 3)] += bytes.substr(begin, at - begin);
  }
  return fields;
}

template <class Message>
std::string Through(const std::string& bytes);

template <>
std::string Through<MeetingProto>(const std::string& bytes) {
  MeetingProto message;
  message.ParseFromString(bytes);
  CNVMeetingItem item;
  item.ReadFromProto(message);
  MeetingProto written;
  item.WriteToProto(written, false);
  return written.SerializeAsString();
}

template <>
std::string Through<UserProfile>(const std::string& bytes) {
  UserProfile message;
  message.ParseFromString(bytes);
  CNVUserProfile profile;
  profile.ReadFromProto(message);
  UserProfile written;
  profile.WriteToProto(written);
  return written.SerializeAsString();
}

/// Known fields are written before unknown ones, also when their number is higher.
template <class Message>
bool IsKnown(const std::string& bytes, const std::string& lastKnown) {
  Message message;
  message.ParseFromString(bytes + lastKnown);
  return message.SerializeAsString().ends_with(lastKnown);
}

/// Each field gets a good number, a plain text, and a text that is a message with something in its
/// first fields. Single numbers and texts that don't arrive stand before the "|"; lists and
/// messages, of which many only want another value, behind it.
template <class Message>
std::string ThoseThatAreLost(int last) {
  // Two texts ("?:") that are messages as well, and a message that is a text ("…:…") as well.
  const std::string parts = "\x0a\x02\x08:\x12\x02\x08:";
  const auto number = [](int field) { return Varint(uint64_t(field) << 3) + "\x01"; };
  const auto text = [](int field, const std::string& value) {
    return Varint(uint64_t(field) << 3 | 2) + Varint(value.size()) + value;
  };
  std::string single, others;
  for (int field = 1; field < last; ++field) {
    bool isKnown = false, isSingle = false, arrives = false;
    for (const std::string& bytes : {number(field), text(field, "1"), text(field, parts)}) {
      if (!IsKnown<Message>(bytes, text(last, parts))) continue;
      Message twice;
      isKnown = true;
      isSingle |= bytes != text(field, parts) && twice.ParseFromString(bytes + bytes) &&
                  twice.SerializeAsString() == bytes;
      arrives |= FieldsOf(Through<Message>(bytes)).contains(field);
    }
    if (isKnown && !arrives) (isSingle ? single : others) += std::to_string(field) + " ";
  }
  return single + "| " + others;
}

TEST(RoundTrip, OfAMeetingLosesTheseFields) {
  EXPECT_EQ(ThoseThatAreLost<MeetingProto>(274),
            "15 19 35 66 72 77 80 82 89 105 106 107 108 110 111 113 114 147 154 211 234 263 "
            "| 83 86 87 91 100 115 156 170 198 206 241 243 248 250 253 268 ");
}

TEST(RoundTrip, OfAProfileLosesTheseFields) {
  EXPECT_EQ(ThoseThatAreLost<UserProfile>(205),
            "20 33 46 55 62 75 79 80 84 95 106 109 110 111 112 119 120 150 152 160 161 166 174 "
            "180 182 183 "
            "| 43 48 51 58 74 88 96 97 107 117 122 130 131 133 148 149 155 158 164 165 175 176 "
            "178 179 186 191 192 193 194 196 199 200 203 ");
}

TEST(RoundTrip, SurvivesRandomBytes) {
  std::mt19937 random(7);
  for (int i = 0; i < 3000; ++i) {
    std::string bytes;
    for (int fields = int(random() % 20); fields > 0; --fields) {
      std::string text(random() % 12, 0);
      for (char& c : text) c = char(random() % 128);
      bytes += Varint(uint64_t(random() % 290 + 1) << 3 | 2) + Varint(text.size()) + text;
      bytes += Varint(uint64_t(random() % 290 + 1) << 3) + Varint(uint64_t(random()) << 31);
    }
    Through<MeetingProto>(bytes);
    Through<UserProfile>(bytes);
  }
}

}  // namespace
