// Chat texts against the rules of a company.
#include "areas/meeting/moderation.h"

#include <gmock/gmock.h>

namespace {

using Text = Welm::CStringT;

constexpr int32_t kKeywords = 1, kPattern = 2;

struct ModerationTest : testing::Test {
  /// The text as others see it, and what was found; empty when nothing was.
  std::string Match(const std::vector<ModerationRuleRecord>& rules, const char* text) {
    Text id;
    ModerationMatchResult result;
    EXPECT_TRUE(moderation.AddModerationRuleSet(rules, id));
    EXPECT_TRUE(moderation.MatchModerationRules({text, id}, result));
    moderation.RemoveModerationRuleSet(id);
    EXPECT_FALSE(moderation.MatchModerationRules({text, id}, result));
    return result.text.empty() ? "" : result.text + "|" + result.matchedText;
  }
  Moderation moderation;
};

TEST_F(ModerationTest, FindsAndMasksWhatARuleForbids) {
  const struct {
    int32_t type;
    const char* value;
    int32_t mask;
    const char *text, *seen;
  } kCases[] = {
      {kKeywords, "bad", 2, "hé BAD bad", "hé *AD bad|*AD"},
      {kKeywords, "bad", 1, "Hello BAD world", "Hello *** world|***"},
      {kKeywords, "hello", 2, "hello", "**llo|**llo"},
      {kKeywords, "ab", 2, "ab", "*b|*b"},
      {kKeywords, "a", 2, "a", "*|*"},
      {kKeywords, "bad", 3, "bad", "bad|bad"},
      {kKeywords, "bad", 9, "bad", "bad|bad"},
      {kKeywords, " Foo , ,bar-baz,", 0, "xbar-bazx", "xbar-bazx|bar-baz"},
      {kKeywords, "cat", 1, "concatenate, the Cat!", "concatenate, the ***!|***"},
      {kKeywords, "cat", 1, "concatenate", ""},
      {kKeywords, "é", 1, "thé", "th*|*"},
      {kPattern, "b.d", 1, "a bad day", "a *******|*******"},
      {kPattern, "a$", 1, "banana", "banan*|*"},
      {kPattern, "BAD", 1, "bad", ""},
      {kPattern, "(", 1, "(", ""},
      {kPattern, "", 1, "aé", "**|**"},
      {7, "bad", 1, "bad", ""},
  };
  for (const auto& c : kCases) {
    const ModerationRuleRecord rule{
        .ruleType = c.type, .ruleValue = c.value, .priority = 1, .maskMode = c.mask};
    EXPECT_EQ(Match({rule}, c.text), c.seen) << c.value;
  }
}

TEST_F(ModerationTest, TriesTheMostImportantRulesFirst) {
  const auto rule = [](int32_t priority, const char* value) {
    return ModerationRuleRecord{
        .ruleType = kKeywords, .ruleValue = value, .priority = priority, .maskMode = 0};
  };
  EXPECT_EQ(Match({rule(1, "one"), rule(3, "three"), rule(2, "two"), rule(0, "zero")},
                  "zero one two three"),
            "zero one two three|three");
  EXPECT_EQ(Match({rule(0, "zero")}, "zero"), "");

  ModerationMatchResult result;
  EXPECT_TRUE(moderation.UpdateModerationRuleSet({rule(1, "a")}, "own id"));
  EXPECT_TRUE(moderation.UpdateModerationRuleSet({rule(1, "b")}, "own id"));
  EXPECT_TRUE(moderation.MatchModerationRules({"a", "own id"}, result));
  EXPECT_EQ(result.matched, 0);
}

TEST_F(ModerationTest, PassesPoliciesOnAsBytesAndAsRules) {
  std::vector<ModerationPolicyRecord> policies{{"i", "n", "d", 1, "v", 3, 2, 9}}, read;
  std::vector<ModerationRuleRecord> rules;
  std::string bytes;
  ASSERT_TRUE(moderation.SerializeModerationPolicyList(policies, bytes));
  ASSERT_TRUE(moderation.ParseModerationPolicyList(bytes, read));
  ASSERT_EQ(read.size(), 1u);
  EXPECT_EQ(read[0].ruleValue + std::to_string(read[0].extra), "v9");
  EXPECT_FALSE(moderation.ParseModerationPolicyList("\xff", read));
  EXPECT_EQ(read.size(), 1u);

  moderation.PolicyRecordsToRuleRecords(read, rules);
  moderation.PolicyRecordsToRuleRecords(read, rules);
  moderation.RuleRecordsToPolicyRecords(rules, read);
  ASSERT_EQ(read.size(), 3u);
  EXPECT_EQ(read[2].maskMode, 2);
  EXPECT_EQ(read[2].extra, 0);
  EXPECT_TRUE(moderation.ParseModerationPolicyList("", read));
  EXPECT_TRUE(read.empty());
}

}  // namespace
