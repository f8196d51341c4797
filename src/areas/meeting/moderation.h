// Holds chat texts against sets of rules: keywords and patterns, which are compiled once.
#pragma once

#include <memory>

#include "core/hub_core.h"
#include "meeting/moderation_api.h"

/// The first rule that a text breaks. The most important ones stand first.
class ModerationRuleSet {
 public:
  explicit ModerationRuleSet(const std::vector<ModerationRuleRecord>& rules);
  ~ModerationRuleSet();
  ModerationRuleSet(ModerationRuleSet&&) noexcept;
  ModerationRuleSet& operator=(ModerationRuleSet&&) noexcept;

  void Match(const Welm::CStringT& text, ModerationMatchResult& result) const;

 private:
  struct Entry;

  std::vector<ModerationRuleRecord> m_rules;
  std::vector<Entry> m_entries;
};

class Moderation : public virtual INVWebServiceChatModerationAPI,
                   public virtual IModerationPolicies {
 public:
  using Policies = IModerationPolicies::Policies;
  using Rules = std::vector<ModerationRuleRecord>;
  using Text = Welm::CStringT;

  bool AddModerationRuleSet(const Rules& rules, Text& ruleSetId) override;
  void RemoveModerationRuleSet(const Text& ruleSetId) override { m_sets.erase(ruleSetId); }
  bool UpdateModerationRuleSet(const Rules& rules, const Text& ruleSetId) override;
  bool MatchModerationRules(const ModerationMatchRequest& request,
                            ModerationMatchResult& result) override;

  bool SerializeModerationPolicyList(const Policies& policies, std::string& bytes) override;
  bool ParseModerationPolicyList(const std::string& bytes, Policies& policies) override;
  void PolicyRecordsToRuleRecords(const Policies& policies, Rules& rules) override;
  void RuleRecordsToPolicyRecords(const Rules& rules, Policies& policies) override;

 private:
  std::map<Text, ModerationRuleSet> m_sets;
};
