#include "areas/meeting/moderation.h"

#include <re2/re2.h>
#include <response.pb.h>

#include <bitset>

#include "platform/guid.h"
#include "records/moderation_proto.h"
#include "serialize/record.h"

using com::norvane::webapp::proto::ChatModerationPolicyListProto;
using Text = Welm::CStringT;

namespace {

enum RuleType : int32_t { kKeywords = 1, kPattern = 2 };
enum MaskMode : int32_t { kMaskAll = 1, kMaskBeginning = 2 };

struct Place {
  size_t position = std::string::npos;
  size_t length = 0;
};

bool IsWordByte(char c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}

/// Only where the word stands alone.
size_t FindWord(std::string_view text, std::string_view word) {
  for (size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
    const size_t end = at + word.size();
    const bool begins = at == 0 || !IsWordByte(text[at - 1]);
    if (begins && (end == text.size() || !IsWordByte(text[end]))) return at;
  }
  return text.npos;
}

/// Which pairs of bytes a text holds. Nearly all words are ruled out by one that it lacks.
class Pairs {
 public:
  explicit Pairs(std::string_view text) {
    for (size_t i = 1; i < text.size(); ++i) m_held.set(At(text, i));
  }
  bool MayHold(std::string_view word) const {
    for (size_t i = 1; i < word.size(); ++i) {
      if (!m_held[At(word, i)]) return false;
    }
    return true;
  }

 private:
  static size_t At(std::string_view text, size_t i) {
    return uint8_t(text[i - 1]) << 8 | uint8_t(text[i]);
  }
  std::bitset<65'536> m_held;
};

/// Where its last `count` characters begin; characters may have several bytes.
size_t LastCharacters(std::string_view text, size_t count) {
  size_t at = text.size();
  while (count > 0 && at > 0) {
    const bool goesOn = (text[--at] & 0xC0) == 0x80;
    if (!goesOn) --count;
  }
  return at;
}

size_t CountCharacters(std::string_view text) {
  return std::ranges::count_if(text, [](char c) { return (c & 0xC0) != 0x80; });
}

Text Masked(std::string_view found, int32_t mode) {
  constexpr size_t kMostKept = 3;
  const size_t length = CountCharacters(found);
  const size_t kept = mode == kMaskBeginning && length ? std::min(length - 1, kMostKept) : 0;
  return Text(length - kept, '*') + found.substr(LastCharacters(found, kept));
}

}  // namespace

struct ModerationRuleSet::Entry {
  size_t rule;
  Text keyword;                  // or else
  std::unique_ptr<RE2> pattern;  // one that can't be understood matches nothing

  /// What a pattern finds runs to the end of the text.
  Place Find(const Text& text, const Text& lowered) const {
    if (pattern) {
      re2::StringPiece found;
      if (!pattern->Match(text, 0, text.size(), RE2::UNANCHORED, &found, 1)) return {};
      const size_t position = found.data() - text.data();
      return {position, text.size() - position};
    }
    const bool isWord = std::ranges::all_of(keyword, IsWordByte);
    return {isWord ? FindWord(lowered, keyword) : lowered.find(keyword), keyword.size()};
  }
};

ModerationRuleSet::ModerationRuleSet(const std::vector<ModerationRuleRecord>& rules) {
  for (const int32_t priority : {3, 2, 1}) {
    std::ranges::copy_if(rules, std::back_inserter(m_rules),
                         [&](const auto& rule) { return rule.priority == priority; });
  }
  for (size_t i = 0; i < m_rules.size(); ++i) {
    if (m_rules[i].ruleType == kPattern) {
      m_entries.push_back({i, "", std::make_unique<RE2>(m_rules[i].ruleValue.c_str(), RE2::Quiet)});
    } else if (m_rules[i].ruleType == kKeywords) {
      Text list = m_rules[i].ruleValue, keyword;
      Welm::welm_astr_lwr(list);
      for (int next = list.Tokenize(',', 0, keyword); next;
           next = list.Tokenize(',', next, keyword)) {
        keyword.TrimLeft();
        keyword.TrimRight();
        if (!keyword.empty()) m_entries.push_back({i, keyword, nullptr});
      }
    }
  }
}

ModerationRuleSet::~ModerationRuleSet() = default;
ModerationRuleSet::ModerationRuleSet(ModerationRuleSet&&) noexcept = default;
ModerationRuleSet& ModerationRuleSet::operator=(ModerationRuleSet&&) noexcept = default;

void ModerationRuleSet::Match(const Text& text, ModerationMatchResult& result) const {
  Text lowered = text;
  Welm::welm_astr_lwr(lowered);
  const Pairs pairs(lowered);
  for (const Entry& entry : m_entries) {
    if (!pairs.MayHold(entry.keyword)) continue;
    const auto [position, length] = entry.Find(text, lowered);
    if (position == text.npos) continue;
    result.matched = 1;
    result.rule = m_rules[entry.rule];
    result.text = text;
    result.matchedText = entry.pattern ? Text(text.substr(position)) : entry.keyword;
    const int32_t mode = result.rule.maskMode;
    if (mode != kMaskAll && mode != kMaskBeginning) return;
    result.matchedText = Masked(std::string_view(text).substr(position, length), mode);
    result.text.replace(position, length, result.matchedText);
    return;
  }
}

bool Moderation::AddModerationRuleSet(const Rules& rules, Text& ruleSetId) {
  ruleSetId = Welm::WelmGUID().GetStr();
  return UpdateModerationRuleSet(rules, ruleSetId);
}

bool Moderation::UpdateModerationRuleSet(const Rules& rules, const Text& ruleSetId) {
  m_sets.insert_or_assign(ruleSetId, ModerationRuleSet(rules));
  return true;
}

bool Moderation::MatchModerationRules(const ModerationMatchRequest& request,
                                      ModerationMatchResult& result) {
  result.matched = 0;
  const auto set = m_sets.find(request.ruleSetId);
  if (set == m_sets.end()) return false;
  set->second.Match(request.text, result);
  return true;
}

// The servers' list, the host's records of it, and rules.

bool Moderation::SerializeModerationPolicyList(const Policies& policies, std::string& bytes) {
  ChatModerationPolicyListProto list;
  Put(policies, list.mutable_policies(), How::All);
  return list.SerializeToString(&bytes);
}

bool Moderation::ParseModerationPolicyList(const std::string& bytes, Policies& policies) {
  ChatModerationPolicyListProto list;
  if (!list.ParseFromString(bytes)) return false;
  policies.clear();
  Append(list.policies(), policies);
  return true;
}

void Moderation::PolicyRecordsToRuleRecords(const Policies& policies, Rules& rules) {
  for (const auto& p : policies) {
    rules.push_back({p.id, p.name, p.description, p.ruleType, p.ruleValue, p.priority, p.maskMode});
  }
}

void Moderation::RuleRecordsToPolicyRecords(const Rules& rules, Policies& policies) {
  for (const auto& r : rules) {
    policies.push_back(
        {r.id, r.name, r.description, r.ruleType, r.ruleValue, r.priority, r.maskMode});
  }
}
