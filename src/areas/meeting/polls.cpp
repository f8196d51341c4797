#include "areas/meeting/polls.h"

#include <polling.pb.h>

#include <algorithm>

#include "serialize/message_buffer.h"
#include "serialize/utf8.h"

using namespace com::norvane::webapp::proto;
using Text = Welm::CStringT;

namespace {

enum QuestionType : int32_t {
  kManyAnswers = 1,
  kFirstText = 4,
  kLastText = 6,  // the one that may consist of others
  kLastType = 8,
};

template <class Item>
Item* At(std::vector<Item>& items, uint32_t index) {
  return index < items.size() ? &items[index] : nullptr;
}

CQuroPollingAnswer* FindAnswer(std::vector<CQuroPollingAnswer>& answers, const Text& id) {
  const auto answer = std::ranges::find(answers, id, &CQuroPollingAnswer::GetAnswerID);
  return id.empty() || answer == answers.end() ? nullptr : &*answer;
}

/// The question with that id, here or below.
CQuroPollQuestion* FindQuestion(std::vector<CQuroPollQuestion>& questions, const Text& id) {
  for (CQuroPollQuestion& question : questions) {
    if (question.GetQuestionID() == id) return &question;
    if (CQuroPollQuestion* const below = question.FindBelow(id)) return below;
  }
  return nullptr;
}

template <class Questions>
void ReadQuestions(const Questions& messages, std::vector<CQuroPollQuestion>& questions) {
  for (const PollingQuestionProto& message : messages) {
    if (!questions.emplace_back().ReadFromProto(message)) questions.pop_back();
  }
}

}  // namespace

// Answers.

void CQuroPollingAnswer::SetTextAnswer(const Text& text) {
  textAnswer = text;
  chosen = !text.empty();
}

void CQuroPollingAnswer::ResetResult(int32_t resetOwnAnswer) {
  selectedCount = 0;
  if (resetOwnAnswer) SetTextAnswer("");
}

// Questions.

bool CQuroPollQuestion::ReadFromProto(const PollingQuestionProto& question) {
  if (question.questiontype() < 0 || question.questiontype() > kLastType) return false;
  FromProtoToData(question, *this);
  questionType = question.questiontype();
  ReadQuestions(question.subquestions(), m_subQuestions);
  for (const auto& option : question.extraoptions()) m_extraOptions.emplace_back(option);

  const bool consistsOfOthers = questionType == kLastText && !question.subquestions().empty();
  if (IsText() && !consistsOfOthers) m_answers.emplace_back(Text("1"));
  for (const auto& option : question.options()) {
    if (IsText()) {
      AddTextResponse(option.answer());
    } else {
      m_answers.emplace_back(option);
    }
  }
  return true;
}

bool CQuroPollQuestion::IsText() const {
  return questionType >= kFirstText && questionType <= kLastText;
}

void CQuroPollQuestion::GetQuestionValues9And10(int32_t& first, int32_t& second) const {
  first = value9;
  second = value10;
}

void CQuroPollQuestion::GetQuestionValues13And14(int32_t& first, int32_t& second) const {
  first = value13;
  second = value14;
}

IQuroPollAnswer* CQuroPollQuestion::GetAnswerAt(uint32_t index) const {
  return At(m_answers, index);
}

IQuroPollAnswer* CQuroPollQuestion::FindAnswerByID(const Text& id) const {
  return FindAnswer(m_answers, id);
}

IQuroPollAnswer* CQuroPollQuestion::GetExtraOptionAt(uint32_t index) const {
  return At(m_extraOptions, index);
}

IQuroPollAnswer* CQuroPollQuestion::FindExtraOptionByID(const Text& id) const {
  return FindAnswer(m_extraOptions, id);
}

IQuroPollQuestion* CQuroPollQuestion::GetSubQuestionAt(uint32_t index) const {
  return At(m_subQuestions, index);
}

CQuroPollQuestion* CQuroPollQuestion::FindBelow(const Text& id) const {
  return FindQuestion(m_subQuestions, id);
}

bool CQuroPollQuestion::SelectAnswer(const Text& id, int32_t chosen) {
  if (id.empty() || questionType < 0 || IsText() || !m_subQuestions.empty()) return false;
  if (questionType == kManyAnswers) {
    if (auto* const answer = FindAnswer(m_answers, id)) answer->SetChosen(chosen);
  } else if (chosen) {
    for (auto& answer : m_answers) answer.SetChosen(answer.GetAnswerID() == id);
  }
  return true;
}

bool CQuroPollQuestion::SetTextAnswerOfQuestion(const Text& text) {
  if (!IsText() || m_answers.empty()) return false;
  m_answers.front().SetTextAnswer(text);
  return true;
}

Text CQuroPollQuestion::GetTextAnswerOfQuestion() const {
  return IsText() && !m_answers.empty() ? m_answers.front().GetTextAnswer() : Text();
}

bool CQuroPollQuestion::IsAnswered() const {
  if (!m_subQuestions.empty()) {
    return std::ranges::any_of(m_subQuestions, &CQuroPollQuestion::IsAnswered);
  }
  return std::ranges::any_of(m_answers, &CQuroPollingAnswer::IsChosen);
}

bool CQuroPollQuestion::Write(Answer& answer) const {
  if (questionID.empty() || questionType < 0) return false;
  answer.set_questionid(Utf8(questionID));
  answer.set_questiontype(questionType);
  for (const auto& question : m_subQuestions) {
    if (!question.Write(*answer.add_subanswers())) return false;
  }
  if (!m_subQuestions.empty()) return true;
  for (const auto& chosen : m_answers) {
    if (!chosen.IsChosen()) continue;
    if (!chosen.GetAnswerID().empty()) answer.add_optionid(Utf8(chosen.GetAnswerID()));
    if (!chosen.GetTextAnswer().empty()) answer.set_answer(Utf8(chosen.GetTextAnswer()));
  }
  return true;
}

void CQuroPollQuestion::Restore(const Answer& answer) {
  if (answer.questionid() != questionID) return;
  for (const auto& part : answer.subanswers()) {
    if (auto* const question = FindBelow(part.questionid())) question->Restore(part);
  }
  if (!answer.subanswers().empty()) return;
  if (IsText()) SetTextAnswerOfQuestion(answer.answer());
  for (const Text id : answer.optionid()) {
    if (FindAnswer(m_answers, id)) SelectAnswer(id, 1);
  }
}

void CQuroPollQuestion::Apply(const Result& result) {
  if (!result.has_questionid() || result.questionid() != questionID) return;
  answeredCount = result.answeredcount();
  for (const auto& part : result.subresults()) {
    if (auto* const question = FindBelow(part.questionid())) question->Apply(part);
  }
  if (!result.subresults().empty()) return;
  for (const auto& option : result.optionresults()) {
    if (IsText()) {
      if (option.has_answer()) AddTextResponse(option.answer());
    } else if (auto* const answer = FindAnswer(m_answers, option.optionid())) {
      if (option.has_selectedcount()) answer->SetSelectedCount(option.selectedcount());
    }
  }
}

void CQuroPollQuestion::Add(const Answer& submitted) {
  if (submitted.questionid() != questionID) return;
  ++answeredCount;
  for (const auto& part : submitted.subanswers()) {
    if (auto* const question = FindBelow(part.questionid())) question->Add(part);
  }
  if (!submitted.subanswers().empty() || IsText()) return;
  for (const auto& id : submitted.optionid()) {
    auto* const answer = FindAnswer(m_answers, id);
    if (answer) answer->SetSelectedCount(answer->GetSelectedCount() + 1);
  }
}

void CQuroPollQuestion::ResetResult(int32_t resetOwnAnswer) {
  answeredCount = 0;
  textResponses.clear();
  for (auto& question : m_subQuestions) question.ResetResult(resetOwnAnswer);
  if (!m_subQuestions.empty()) return;
  for (auto& answer : m_answers) answer.ResetResult(resetOwnAnswer);
}

// Documents.

CQuroPollingDoc::CQuroPollingDoc(const PollingProto& poll) {
  FromProtoToData(poll, *this);
  ReadQuestions(poll.questions(), m_questions);
}

IQuroPollQuestion* CQuroPollingDoc::GetQuestionAt(uint32_t index) const {
  return At(m_questions, index);
}

CQuroPollQuestion* CQuroPollingDoc::Find(const Text& id) const {
  return id.empty() ? nullptr : FindQuestion(m_questions, id);
}

void CQuroPollingDoc::ResetResult(int32_t resetOwnAnswer) {
  for (auto& question : m_questions) question.ResetResult(resetOwnAnswer);
}

// Bytes, which stand only at the interface.

bool CQuroPollQuestion::SerializeMyAnswer(std::string& bytes) const {
  Answer answer;
  return Write(answer) && SerializeProtoToBuffer(answer, bytes);
}

void CQuroPollQuestion::RestoreMyAnswer(const std::string& submission) {
  Answer answer;
  if (ParseProtoFromBuffer(answer, submission)) Restore(answer);
}

void CQuroPollQuestion::ApplyResult(const std::string& bytes) {
  Result result;
  if (ParseProtoFromBuffer(result, bytes)) Apply(result);
}

void CQuroPollQuestion::AddSubmission(const std::string& submission) {
  Answer answer;
  if (ParseProtoFromBuffer(answer, submission)) Add(answer);
}

bool CQuroPollingDoc::SerializeMyAnswers(std::string& bytes) const {
  SubmitPollingProto answers;
  for (const auto& question : m_questions) {
    if (question.IsAnswered() && !question.Write(*answers.add_questions())) return false;
  }
  return SerializeProtoToBuffer(answers, bytes);
}

void CQuroPollingDoc::RestoreMyAnswers(const std::string& submission) {
  SubmitPollingProto answers;
  if (!ParseProtoFromBuffer(answers, submission)) return;
  for (const auto& answer : answers.questions()) {
    if (auto* const question = Find(answer.questionid())) question->Restore(answer);
  }
}

void CQuroPollingDoc::ApplyPollingResult(const std::string& bytes) {
  PollingResultProto result;
  if (!ParseProtoFromBuffer(result, bytes)) return;
  if (result.has_submittedcount()) submittedCount = result.submittedcount();
  if (result.questionresults().empty()) return;
  ResetResult(0);
  for (const auto& part : result.questionresults()) {
    if (auto* const question = Find(part.questionid())) question->Apply(part);
  }
}

void CQuroPollingDoc::AddSubmission(const std::string& submission) {
  SubmitPollingProto answers;
  if (!ParseProtoFromBuffer(answers, submission) || answers.questions().empty()) return;
  ++submittedCount;
  for (const auto& answer : answers.questions()) {
    if (auto* const question = Find(answer.questionid())) question->Add(answer);
  }
}
