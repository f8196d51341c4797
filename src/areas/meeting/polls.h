// A poll in a meeting: its questions, what this participant answers, and how many have answered
// what. Documents are values; a copy has questions of its own.
#pragma once

#include "records/polls_proto.h"

namespace com::norvane::webapp::proto {
class PollingQuestionResultProto;
class SubmitPollingProto;
class SubmitPollingQuestionProto;
}  // namespace com::norvane::webapp::proto

class CQuroPollingAnswer final : public PollAnswerAccessors {
 public:
  using Text = Welm::CStringT;

  CQuroPollingAnswer() = default;
  explicit CQuroPollingAnswer(const Text& id) { answerID = id; }
  explicit CQuroPollingAnswer(const com::norvane::webapp::proto::PollingQuestionOptionProto& m) {
    FromProtoToData(m, *this);
  }

  /// Whoever writes something has chosen.
  void SetTextAnswer(const Text& text) override;
  void ResetResult(int32_t resetOwnAnswer) override;
};

class CQuroPollQuestion final : public PollQuestionAccessors {
 public:
  using Text = Welm::CStringT;
  using Answer = com::norvane::webapp::proto::SubmitPollingQuestionProto;
  using Result = com::norvane::webapp::proto::PollingQuestionResultProto;

  /// False for a kind of question that this client doesn't know.
  bool ReadFromProto(const com::norvane::webapp::proto::PollingQuestionProto& question);

  void GetQuestionValues9And10(int32_t& first, int32_t& second) const override;
  void GetQuestionValues13And14(int32_t& first, int32_t& second) const override;

  // Answers, further options, and questions below this one. Null: there is none.

  uint32_t GetAnswerCount() const override { return uint32_t(m_answers.size()); }
  IQuroPollAnswer* GetAnswerAt(uint32_t index) const override;
  IQuroPollAnswer* FindAnswerByID(const Text& id) const override;
  uint32_t GetExtraOptionCount() const override { return uint32_t(m_extraOptions.size()); }
  IQuroPollAnswer* GetExtraOptionAt(uint32_t index) const override;
  IQuroPollAnswer* FindExtraOptionByID(const Text& id) const override;
  uint32_t GetSubQuestionCount() const override { return uint32_t(m_subQuestions.size()); }
  IQuroPollQuestion* GetSubQuestionAt(uint32_t index) const override;
  IQuroPollQuestion* FindSubQuestionByID(const Text& id) const override { return FindBelow(id); }
  CQuroPollQuestion* FindBelow(const Text& id) const;

  uint32_t GetTextResponseCount() const override { return uint32_t(textResponses.size()); }
  Text GetTextResponseAt(uint32_t index) const override {
    return index < textResponses.size() ? textResponses[index] : Text();
  }
  void AddTextResponse(const Text& text) override { textResponses.push_back(text); }

  // What this participant answers.

  bool SelectAnswer(const Text& id, int32_t chosen) override;
  bool SetTextAnswerOfQuestion(const Text& text) override;
  Text GetTextAnswerOfQuestion() const override;
  bool IsAnswered() const override;
  bool SerializeMyAnswer(std::string& bytes) const override;
  /// False for a question that can't be named.
  bool Write(Answer& answer) const;
  void RestoreMyAnswer(const std::string& submission) override;
  void Restore(const Answer& answer);

  // What all participants have answered.

  void ApplyResult(const std::string& result) override;
  void Apply(const Result& result);
  void AddSubmission(const std::string& submission) override;
  void Add(const Answer& answer);
  void ResetResult(int32_t resetOwnAnswer) override;

 private:
  bool IsText() const;

  // Hosts change them through questions that they only read.
  mutable std::vector<CQuroPollingAnswer> m_answers, m_extraOptions;
  mutable std::vector<CQuroPollQuestion> m_subQuestions;
};

class CQuroPollingDoc final : public PollAccessors {
 public:
  using Text = Welm::CStringT;

  CQuroPollingDoc() = default;
  explicit CQuroPollingDoc(const com::norvane::webapp::proto::PollingProto& poll);

  void ClearElapseTime() override { elapseTime = 0; }
  uint32_t GetQuestionCount() const override { return uint32_t(m_questions.size()); }
  IQuroPollQuestion* GetQuestionAt(uint32_t index) const override;
  IQuroPollQuestion* FindQuestionByID(const Text& id) const override { return Find(id); }

  bool SerializeMyAnswers(std::string& bytes) const override;
  void RestoreMyAnswers(const std::string& submission) override;

  void ApplyPollingResult(const std::string& result) override;
  void AddSubmission(const std::string& submission) override;
  void ResetResult(int32_t resetOwnAnswer) override;

 private:
  CQuroPollQuestion* Find(const Text& id) const;

  mutable std::vector<CQuroPollQuestion> m_questions;
};
