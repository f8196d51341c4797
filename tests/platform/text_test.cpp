#include "platform/text.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <vector>

#include "platform/guid.h"
#include "platform/numbers.h"
#include "tests/support/freed_memory.h"

using Welm::CStringT;

TEST(Text, ComparesLikeCStrings) {
  const CStringT empty, a("a");
  EXPECT_EQ(empty.Compare(nullptr), 0);
  EXPECT_EQ(empty.Compare(""), 0);
  EXPECT_EQ(empty.Compare("a"), -1);
  EXPECT_EQ(a.Compare(nullptr), 1);
  EXPECT_EQ(a.CompareNoCase("A"), 0);

  const CStringT longer("a\0b", 3);
  EXPECT_EQ(longer.Compare("a"), 0) << "ends at the first zero byte";
  EXPECT_NE(longer, a);
}

TEST(Text, FindsFromAStart) {
  const CStringT abc("abc");
  const struct {
    const char* pattern;
    int start, found;
  } cases[] = {{"", 3, 3}, {"", 4, -1}, {"c", 3, -1}, {"bc", 0, 1}, {"a", -1, -1}};
  for (const auto& c : cases) EXPECT_EQ(abc.Find(c.pattern, c.start), c.found) << c.pattern;
  EXPECT_EQ(CStringT().FindSz(""), -1);
  EXPECT_EQ(abc.FindSz(""), 0);
}

TEST(Text, TokenizeWalksAList) {
  const auto tokens = [](const CStringT& text) {
    std::vector<std::string> all;
    CStringT token;
    for (int at = 0; (at = text.Tokenize(',', at, token)) != 0;) all.push_back(token);
    return all;
  };
  using List = std::vector<std::string>;
  EXPECT_EQ(tokens("a,,b"), (List{"a", "", "b"}));
  EXPECT_EQ(tokens("a,b,"), (List{"a", "b"}));
  EXPECT_EQ(tokens(""), List());
}

TEST(Text, TrimsFormatsAndJoins) {
  CStringT text(" \t\r\n");
  text.TrimRight();
  EXPECT_EQ(text, "");
  text = "\n \va \f";
  text.TrimLeft();
  text.TrimRight();
  EXPECT_EQ(text, "\va \f") << "vertical tab and form feed stay";

  text.Format("%s-%d", "x", 7);
  text.Format("%s/%s", text.c_str(), "y");
  EXPECT_EQ(text, "x-7/y") << "an argument may be the text itself";

  const char* none = nullptr;
  const std::string plain("p");
  EXPECT_EQ(none + (text + none), text);
  EXPECT_EQ(plain + CStringT("q") + 'r' + "s", "pqrs");
}

TEST(Text, SecretsAreClearedWhole) {
  Welm::CSensitiveStringT secret("x");
  secret.Append(" battery staple, which makes it grow");
  EXPECT_EQ(secret.View(), "x battery staple, which makes it grow");

  std::string plain("a secret that is longer than a short text");
  const char* const first = plain.data();
  plain.resize(3);
  Welm::Cleanse(plain);
  EXPECT_EQ(std::string_view(first, 41), std::string_view(std::string(41, '\0')));

  constexpr std::string_view kText = "correct horse battery staple";
  EXPECT_EQ(CountFreedWith(kText, [&] { std::string held(kText); }), 1) << "as usual";
  EXPECT_EQ(CountFreedWith(kText,
                           [&] {
                             Welm::CSensitiveStringT held(kText), other = held;
                             held.Append("!");
                             other = "short";
                           }),
            0);
}

TEST(Numbers, ReadTheWholeTextOrNothing) {
  int32_t n = 5;
  for (const char* wrong : {"12x", "", " 1", "2147483648", "0x1", "+1"}) {
    EXPECT_FALSE(Welm::StringToInt(wrong, n)) << wrong;
  }
  EXPECT_EQ(n, 5);
  EXPECT_TRUE(Welm::StringToInt("-2147483648", n));
  EXPECT_EQ(n, INT32_MIN);
}

TEST(Guid, HasTwoFormsAndKeepsOddTexts) {
  const Welm::WelmGUID guid;
  EXPECT_EQ(guid.GetStr(0), "{" + guid.GetStr(1) + "}");
  EXPECT_NE(guid.GetStr(), Welm::WelmGUID().GetStr());
  EXPECT_EQ(Welm::WelmGUID(guid.GetStr(1)).GetStr(0), guid.GetStr(0));
  EXPECT_EQ(Welm::WelmGUID("0a1b2c3d-4e5f-6071-8293-a4b5c6d7e8f9").GetStr(1),
            "0A1B2C3D-4E5F-6071-8293-A4B5C6D7E8F9");
  EXPECT_EQ(Welm::WelmGUID("no guid").GetStr(0), "no guid");
}

TEST(Guid, IsAnotherOneInAForkedProcess) {
  const Welm::WelmGUID before;
  int ends[2];
  ASSERT_EQ(pipe(ends), 0);
  const pid_t child = fork();
  if (child == 0) {
    const CStringT own = Welm::WelmGUID().GetStr(1);
    _exit(write(ends[1], own.data(), own.size()) == ssize_t(own.size()) ? 0 : 1);
  }
  int status = 1;
  waitpid(child, &status, 0);
  ASSERT_EQ(status, 0);
  std::string theirs(36, ' ');
  EXPECT_EQ(read(ends[0], theirs.data(), theirs.size()), 36);
  EXPECT_NE(theirs, Welm::WelmGUID().GetStr(1));
  close(ends[0]);
  close(ends[1]);
}
