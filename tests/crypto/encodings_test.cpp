#include "crypto/encodings.h"

#include <gtest/gtest.h>

#include "tests/crypto/openssl_command.h"

using Welm::CStringT;

TEST(Encodings, Base64) {
  const struct {
    const char *bytes, *text;
  } cases[] = {{"", ""}, {"A", "QQ=="}, {"AB", "QUI="}, {"ABC", "QUJD"}};
  std::string bytes;
  for (const auto& c : cases) {
    EXPECT_EQ(crypto::ToBase64(c.bytes), c.text);
    ASSERT_TRUE(crypto::FromBase64(c.text, bytes));
    EXPECT_EQ(bytes, c.bytes);
  }
  EXPECT_TRUE(crypto::FromBase64(" QQ==\n", bytes));
  EXPECT_EQ(bytes, "A");
  for (const char* wrong : {"QQ=", "QQ", "Q*==", "QQ\n=="}) {
    EXPECT_FALSE(crypto::FromBase64(wrong, bytes)) << wrong;
  }
  EXPECT_EQ(bytes, "A");

  const std::string long_bytes(4 << 20, 'A');  // more than one step of the encoder
  ASSERT_TRUE(crypto::FromBase64(crypto::ToBase64(long_bytes), bytes));
  EXPECT_TRUE(bytes == long_bytes);
}

TEST(Encodings, Base64Url) {
  const std::string bytes = Hex("fbff3f00");
  EXPECT_EQ(crypto::ToBase64(bytes), "+/8/AA==");
  EXPECT_EQ(crypto::ToBase64Url(bytes), "-_8_AA");
  std::string back;
  ASSERT_TRUE(crypto::FromBase64Url("-_8_AA", back));
  EXPECT_EQ(back, bytes);
}

TEST(Encodings, UrlEscaping) {
  EXPECT_EQ(crypto::UrlEscape("aZ0-._~ /+%\xc3\xbc"), "aZ0-._~%20%2F%2B%25%C3%BC");
  EXPECT_EQ(crypto::UrlEscape(""), "");

  CStringT text;
  ASSERT_TRUE(crypto::UrlUnescape("a+b%2Bc%3d", text));
  EXPECT_EQ(text, "a+b+c=");
  ASSERT_TRUE(crypto::UrlUnescape("a+b%2Bc", text, true));
  EXPECT_EQ(text, "a b c");
  ASSERT_TRUE(crypto::UrlUnescape("ab%00cd", text));
  EXPECT_EQ(text, "ab") << "the text ends at a zero byte";
  ASSERT_TRUE(crypto::UrlUnescape("", text));
  EXPECT_EQ(text, "");
}
