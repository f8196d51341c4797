// The packets of MQTT, to the byte.
#include <gmock/gmock.h>

#include <random>

#include "areas/chat/mqtt/packets.h"

using namespace mqtt;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::string operator""_b(const char* bytes, size_t length) {
  return {bytes, length};
}

/// "type result id topic source data" of each packet.
std::vector<std::string> Found(PacketReader& reader, const std::string& bytes) {
  std::vector<std::string> found;
  reader.Add(bytes);
  while (const auto p = reader.Next()) {
    std::string text = std::to_string(p->type) + " " + std::to_string(p->result) + " " +
                       std::to_string(p->packetId);
    if (p->type == kPublish)
      text += " " + p->topic + " " + p->sourceId + " " + std::string(p->data);
    found.push_back(text);
  }
  return found;
}
std::vector<std::string> Found(const std::string& bytes) {
  PacketReader reader;
  return Found(reader, bytes);
}

TEST(Packets, Leave) {
  EXPECT_EQ(WriteUnsubscribe(2, {"t/1"}), "\xa2\x08\x00\x02\x00\x00\x03t/1"_b);
  EXPECT_EQ(WritePing(), "\xc0\x00"_b);
  EXPECT_EQ(WriteDisconnect(), "\xe0\x00"_b);

  // "messageId" and a GUID in braces take 52 bytes.
  const std::string connect = WriteConnect({.clientId = "me", .keepAlive = 60});
  EXPECT_EQ(connect.substr(0, 15), "\x10\x4d\x00\x04MQTT\x05\x02\x00\x3c\x3e\x26\x00"_b);
  EXPECT_TRUE(connect.ends_with("\x26\x00\x05token\x00\x00\x00\x02me"_b));
  const std::string publish = WritePublish("t", "s", kWithSource, "data");
  EXPECT_EQ(publish.substr(0, 7), "\x30\x40\x00\x01t\x34\x26"_b);
  EXPECT_TRUE(publish.ends_with("}\x01\x00\x01sdata"_b));
  EXPECT_TRUE(WritePublish("t", "s", kPlain, "data")
                  .ends_with("}\x00"
                             "data"_b));
  const std::string subscribe = WriteSubscribe(1, {"t"});
  EXPECT_EQ(subscribe.substr(0, 5), "\x82\x3b\x00\x01\x34"_b);
  EXPECT_TRUE(subscribe.ends_with("}\x00\x01t\x00"_b));

  const std::string tooLong(65'536, 'x');
  EXPECT_EQ(WritePublish(tooLong, "", kPlain, ""), "");
  EXPECT_EQ(WritePublish("t", tooLong, kWithSource, ""), "");
  EXPECT_EQ(WriteSubscribe(1, {"t", tooLong}), "");
  EXPECT_EQ(WriteConnect({.clientId = "me", .token = tooLong}), "");

  PacketIds ids;
  for (int i = 0; i < 65'535; ++i) ids.Next();
  EXPECT_EQ(ids.Next(), 1);
}

TEST(Packets, Arrive) {
  const struct {
    std::string bytes;
    const char* found;
  } kCases[] = {
      {"\x20\x03\x00\x87\x00"_b, "2 135 0"},
      {"\x20\x00"_b, "2 128 0"},
      {"\x40\x02\x01\x02"_b, "4 0 258"},
      {"\x40\x00"_b, "4 129 0"},
      {"\x90\x05\x00\x01\x00\x00\x80"_b, "9 128 1"},
      {"\x90\x05\x00\x01\x00\x00\x01"_b, "9 0 1"},
      {"\x90\x00"_b, "9 129 0"},
      {"\xb0\x04\x00\x01\x00\x00"_b, "11 128 0"},
      {"\xd0\x00"_b, "13 0 0"},
      {"\xe0\x01\x8e"_b, "14 142 0"},
      {"\xe0\x00"_b, "14 0 0"},
      {"\x30\x0a\x00\x01t\x00\x01\x00\x01sda"_b, "3 128 0 t s da"},
      {"\x32\x09\x00\x01t\x00\x07\x00\x00\x00\x00"_b, "3 128 7 t  "},
      // Its properties hold bytes that look like known ones.
      {"\x30\x0c\x00\x01t\x05\x02\x26\x1f\x26\x1f\x00\x00\x00"_b, "3 128 0 t  "},
  };
  for (const auto& c : kCases) EXPECT_THAT(Found(c.bytes), ElementsAre(c.found));
}

TEST(Packets, AreReadBehindOthers) {
  const std::string good = "\xe0\x01\x8e"_b;
  for (const std::string& other : {"\x30\x07\x00\x01t\x00\x03\x00\x00"_b,  // an unknown wrapping
                                   "\x30\x07\x00\x01t\x00\x01\x00\x09"_b,  // cut inside it
                                   "\xf0\x01x"_b}) {                       // an unknown kind
    EXPECT_THAT(Found(other + good), ElementsAre("14 142 0"));
  }
}

TEST(Packets, AreNotLookedForBehindBrokenOnes) {
  const std::string good = "\xe0\x01\x8e"_b;
  for (const std::string& broken :
       {"\x30\x00"_b, "\x30\x04\x00\x07t\x00"_b, "\x00\x00"_b, "\xe1\x00"_b, "\x36\x00"_b,
        "\xd0\xff\xff\xff\xff"_b, "{\"error\":1}"_b}) {
    PacketReader reader;
    EXPECT_THAT(Found(reader, good + broken + good), ElementsAre("14 142 0"));
    EXPECT_TRUE(reader.IsBroken());
    EXPECT_THAT(Found(reader, good), IsEmpty());
  }
}

TEST(Packets, ArriveInAnyPieces) {
  const std::string data(300, 'd');
  const std::string all = WritePublish("t", "s", kWithSource, data) + WritePing() +
                          "\xe0\x01\x8e"_b + WritePublish("u", "", kCompressed, "x");
  for (const size_t piece : {1, 2, 7, 200, 1000}) {
    PacketReader reader;
    std::vector<std::string> found;
    for (size_t i = 0; i < all.size(); i += piece) {
      std::ranges::move(Found(reader, all.substr(i, piece)), std::back_inserter(found));
    }
    EXPECT_THAT(found, ElementsAre("3 128 0 t s " + data, "14 142 0", "3 128 0 u  x")) << piece;
  }
}

TEST(Packets, MayBeAnything) {
  std::mt19937 random(1);
  for (int i = 0; i < 50'000; ++i) {
    std::string bytes(random() % 60, 0);
    for (char& byte : bytes) byte = char(random() % 3 ? random() % 8 : random());
    if (!bytes.empty()) bytes[0] = char(random());
    Found(bytes);
  }
}

}  // namespace
