// The frames of WebSockets, whole, in pieces, and broken.
#include <gmock/gmock.h>

#include <random>

#include "qNet/channel/frames.h"
#include "tests/support/websocket_peer.h"

using namespace NV_webservice;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

std::string FromServer(const std::string& payload, int opcode = 1) {
  return WebSocketFrame{.opcode = opcode, .payload = payload}.Encode();
}

/// What a reader finds: payloads, and "!" for frames that are left out.
std::vector<std::string> Found(FrameReader& reader) {
  std::vector<std::string> found;
  while (const auto frame = reader.Next()) {
    found.push_back(frame->refusal ? "!" : std::string(frame->payload));
  }
  return found;
}
std::vector<std::string> Found(FrameReader& reader, const std::string& bytes) {
  reader.Add(bytes);
  return Found(reader);
}

TEST(Frames, SayTheirLengthInThreeWays) {
  const struct {
    size_t length;
    std::string head;
  } kCases[] = {{125, "\x82\xfd"},
                {126, {"\x82\xfe\x00\x7e", 4}},
                {65'536, {"\x82\xff\x00\x00\x00\x00\x00\x01\x00\x00", 10}}};
  for (const auto& c : kCases) {
    const std::string payload(c.length, 'x'), frame = WriteFrame(kBinaryFrame, payload);
    EXPECT_EQ(frame.substr(0, c.head.size()), c.head);
    EXPECT_EQ(frame.size(), c.head.size() + 4 + c.length);
    FrameReader reader;
    EXPECT_THAT(Found(reader, frame), ElementsAre(payload));
  }
}

TEST(Frames, ArriveInAnyPieces) {
  const std::string large(70'000, 'l'), medium(200, 'm');
  const std::string all =
      FromServer("a") + FromServer(large) + WriteFrame(kTextFrame, "masked") + FromServer(medium);
  for (const size_t piece : {1, 2, 3, 1000, 100'000}) {
    FrameReader reader;
    std::vector<std::string> found;
    for (size_t i = 0; i < all.size(); i += piece) {
      std::ranges::move(Found(reader, all.substr(i, piece)), std::back_inserter(found));
    }
    EXPECT_THAT(found, ElementsAre("a", large, "masked", medium)) << piece;
  }
}

TEST(Frames, AreLeftOutWholeWhenTheyAreRefused) {
  const std::string text = FromServer("text"), next = FromServer("next");
  const std::string refused[] = {
      char(text[0] | 0x40) + text.substr(1),
      char(text[0] & ~0x80) + text.substr(1),
      std::string("\x81\x7e\x00\x64", 4) + std::string(100, '\x81'),
      std::string("\x81\x7f\0\0\0\0\0\0\x03\xe8", 10) + std::string(1000, '\x81'),
  };
  for (const std::string& frame : refused) {
    FrameReader whole;
    EXPECT_THAT(Found(whole, frame + next), ElementsAre("!", "next"));
    FrameReader split;
    EXPECT_THAT(Found(split, frame.substr(0, frame.size() - 1)), ElementsAre("!"));
    EXPECT_THAT(Found(split, frame.substr(frame.size() - 1) + next), ElementsAre("next"));
  }
  FrameReader reader;
  EXPECT_THAT(Found(reader, {"\x81\x7f\0\0\0\0\x80\0\0\0", 10}), ElementsAre("!"));
  EXPECT_THAT(Found(reader, next), IsEmpty()) << "it belongs to a frame of 2 GB";
}

TEST(Frames, MayBeAnything) {
  std::mt19937 random(1);
  for (int i = 0; i < 20'000; ++i) {
    FrameReader reader;
    for (int piece = 0; piece < 4; ++piece) {
      std::string bytes(random() % 40, 0);
      for (char& byte : bytes) byte = char(random() % 3 ? random() : random() % 12);
      Found(reader, bytes);
    }
  }
}

}  // namespace
