#include "areas/chat/rich_message.h"

#include <gmock/gmock.h>

namespace {

using testing::ElementsAre;

struct RichMessage : testing::Test {
  RichMessages api;
  Welm::CStringT text = "old";
};

}  // namespace

TEST_F(RichMessage, AnEmptyOneIsNoText) {
  EXPECT_FALSE(api.EncodeRichMessage({.mailTitle = "t"}, 0, text));
  EXPECT_EQ(text, "old");
  EXPECT_EQ(api.GetChatAppCapability(), 1752852);
}

TEST_F(RichMessage, ADeclinedMeetingTravels) {
  ASSERT_TRUE(api.EncodeRichMessage({.declineMeetingId = "abc"}, 0, text));
  EXPECT_EQ(text, "IgUKA2FiYw==");
  RichMessageStyle style{.mailTitle = "old", .mailId = "kept"};
  ASSERT_TRUE(api.DecodeRichMessage(text, style));
  EXPECT_EQ(style.declineMeetingId, "abc");
  EXPECT_EQ(style.mailTitle, "");
  EXPECT_EQ(style.mailId, "kept");
}

TEST_F(RichMessage, StylesMailAndPreviewsComeBack) {
  RichMessageStyle style;
  style.items[7] = {{.value2 = 1, .fileName = "/home/a/plan.pdf", .value6 = 2},
                    {.fileName = "C:\\plan.doc", .imageNumber1 = 3}};
  style.mailNumber = 5;
  style.mailBody = "b";
  style.previews = {"p"};
  for (const int32_t nameOnly : {0, 1}) {
    ASSERT_TRUE(api.EncodeRichMessage(style, nameOnly, text));
    RichMessageStyle read;
    read.previews = {"older"};
    ASSERT_TRUE(api.DecodeRichMessage(text, read));
    ASSERT_EQ(read.items[7].size(), 2u);
    EXPECT_EQ(read.items[7][0].fileName, nameOnly ? "plan.pdf" : "/home/a/plan.pdf");
    EXPECT_EQ(read.items[7][1].fileName, nameOnly ? "plan.doc" : "C:\\plan.doc");
    EXPECT_EQ(read.items[7][1].imageNumber1, 3u);
    EXPECT_EQ(read.mailBody, "b");
    EXPECT_THAT(read.previews, ElementsAre("older", "p"));
  }
}

TEST_F(RichMessage, WhatIsNoneLeavesNothing) {
  for (const char* wrong : {"", "%%%", "/////w=="}) {
    RichMessageStyle style{.mailNumber = 3, .declineMeetingId = "m"};
    style.items[1];
    EXPECT_FALSE(api.DecodeRichMessage(wrong, style)) << wrong;
    EXPECT_TRUE(style.items.empty() && !style.mailNumber && style.declineMeetingId.empty());
  }
}
