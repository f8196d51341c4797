// Polls as participants answer them and organisers watch them.
#include <gmock/gmock.h>
#include <polling.pb.h>

#include "areas/meeting/polls.h"

namespace {

using namespace com::norvane::webapp::proto;
using Text = Welm::CStringT;

PollingQuestionProto Question(const char* id, int32_t type, std::vector<const char*> options = {}) {
  PollingQuestionProto question;
  question.set_questionid(id);
  question.set_questiontype(type);
  for (const char* option : options) question.add_options()->set_optionid(option);
  return question;
}

/// One of several, a text, and one that consists of two.
CQuroPollingDoc Example() {
  PollingProto poll;
  *poll.add_questions() = Question("q1", 0, {"a", "b"});
  *poll.add_questions() = Question("q2", 4);
  *poll.add_questions() = Question("q3", 0);
  *poll.mutable_questions(2)->add_subquestions() = Question("q3a", 1, {"x", "y"});
  *poll.mutable_questions(2)->add_subquestions() = Question("q3b", 0);
  return CQuroPollingDoc(poll);
}

std::string Answered(CQuroPollingDoc& poll) {
  EXPECT_TRUE(poll.FindQuestionByID("q1")->SelectAnswer("a", 1));
  EXPECT_TRUE(poll.FindQuestionByID("q1")->SelectAnswer("b", 1));
  EXPECT_TRUE(poll.FindQuestionByID("q2")->SetTextAnswerOfQuestion("hi"));
  EXPECT_TRUE(poll.FindQuestionByID("q3a")->SelectAnswer("x", 1));
  std::string bytes;
  EXPECT_TRUE(poll.SerializeMyAnswers(bytes));
  return bytes;
}

std::string Hex(const std::string& bytes) {
  std::string hex;
  for (const unsigned char c : bytes) {
    char digits[3];
    snprintf(digits, sizeof digits, "%02x", c);
    hex += digits;
  }
  return hex;
}

TEST(Polls, TellServersWhatAParticipantHasAnswered) {
  CQuroPollingDoc poll = Example();
  EXPECT_EQ(Hex(Answered(poll)),
            "0a090a02713112016218000a0d0a0271321201311804220268690a1b0a02713318002a0a0a0371336112"
            "017818012a070a037133621800");
  poll.ResetResult(0);
  EXPECT_TRUE(poll.FindQuestionByID("q3")->IsAnswered());
  poll.ResetResult(1);
  std::string bytes;
  EXPECT_TRUE(poll.SerializeMyAnswers(bytes));
  EXPECT_EQ(bytes, "");
}

TEST(Polls, TakeEarlierAnswersUpAndCountThoseOfOthers) {
  CQuroPollingDoc first = Example(), poll = Example();
  const std::string answers = Answered(first);
  poll.RestoreMyAnswers(answers);
  std::string again;
  EXPECT_TRUE(poll.SerializeMyAnswers(again));
  EXPECT_EQ(Hex(again), Hex(answers));

  poll.AddSubmission(answers);
  poll.AddSubmission(answers);
  poll.AddSubmission("");
  EXPECT_EQ(poll.GetSubmittedCount(), 2);
  EXPECT_EQ(poll.FindQuestionByID("q1")->FindAnswerByID("b")->GetSelectedCount(), 2);
  EXPECT_EQ(poll.FindQuestionByID("q3a")->FindAnswerByID("x")->GetSelectedCount(), 2);
  EXPECT_EQ(poll.FindQuestionByID("q2")->GetAnsweredCount(), 2);
}

TEST(Polls, ShowTheResultsThatServersCount) {
  CQuroPollingDoc poll = Example();
  poll.AddSubmission(Answered(poll));
  PollingResultProto result;
  result.set_submittedcount(9);
  poll.ApplyPollingResult(result.SerializeAsString());
  EXPECT_EQ(poll.GetSubmittedCount(), 9);
  EXPECT_EQ(poll.FindQuestionByID("q1")->GetAnsweredCount(), 1) << "no results, nothing cleared";

  auto& text = *result.add_questionresults();
  text.set_questionid("q2");
  text.set_answeredcount(3);
  text.add_optionresults()->set_answer("hello");
  auto& whole = *result.add_questionresults();
  whole.set_questionid("q3");
  whole.add_subresults()->set_questionid("q3a");
  whole.mutable_subresults(0)->add_optionresults()->set_optionid("y");
  whole.mutable_subresults(0)->mutable_optionresults(0)->set_selectedcount(4);
  poll.ApplyPollingResult(result.SerializeAsString());
  EXPECT_EQ(poll.FindQuestionByID("q1")->GetAnsweredCount(), 0);
  EXPECT_TRUE(poll.FindQuestionByID("q1")->IsAnswered()) << "own answers stay";
  EXPECT_EQ(poll.FindQuestionByID("q2")->GetTextResponseAt(0), "hello");
  EXPECT_EQ(poll.FindQuestionByID("q3a")->FindAnswerByID("y")->GetSelectedCount(), 4);
}

TEST(Polls, HaveQuestionsOfManyKinds) {
  PollingProto poll;
  poll.set_firstkind(7);
  poll.set_thirdkind(4);
  *poll.add_questions() = Question("unknown", 9);
  *poll.add_questions() = Question("text", 5, {"o"});
  poll.mutable_questions(1)->mutable_options(0)->set_answer("earlier");
  *poll.add_questions() = Question("group", 6);
  *poll.mutable_questions(2)->add_subquestions() = Question("below", 4);
  *poll.mutable_questions(2)->add_subquestions() = Question("unknown", -1);
  *poll.add_questions() = Question("one", 2, {"a", "b"});
  const CQuroPollingDoc document(poll);
  EXPECT_EQ(document.GetPollField4() + document.GetPollField9(), 0);
  ASSERT_EQ(document.GetQuestionCount(), 3u);
  EXPECT_EQ(document.GetQuestionAt(3), nullptr);

  IQuroPollQuestion& text = *document.FindQuestionByID("text");
  EXPECT_EQ(text.GetAnswerCount(), 1u);
  EXPECT_EQ(text.GetAnswerAt(0)->GetAnswerID(), "1");
  EXPECT_EQ(text.GetTextResponseAt(0), "earlier");
  EXPECT_FALSE(text.SelectAnswer("1", 1));

  IQuroPollQuestion& group = *document.FindQuestionByID("group");
  EXPECT_EQ(group.GetAnswerCount(), 0u);
  EXPECT_EQ(group.GetSubQuestionCount(), 1u);
  EXPECT_FALSE(group.SetTextAnswerOfQuestion("x"));
  EXPECT_FALSE(group.SelectAnswer("1", 1));

  IQuroPollQuestion& one = *document.FindQuestionByID("one");
  one.SelectAnswer("a", 1);
  EXPECT_TRUE(one.SelectAnswer("a", 0));
  EXPECT_TRUE(one.IsAnswered());
  EXPECT_EQ(document.FindQuestionByID(""), nullptr);

  // A copy has answers of its own.
  const CQuroPollingDoc copy = document;
  copy.FindQuestionByID("one")->SelectAnswer("b", 1);
  EXPECT_TRUE(one.FindAnswerByID("a")->IsChosen());
}

TEST(Polls, CantBeSentWithAnAnswerToANamelessQuestion) {
  PollingProto poll;
  *poll.add_questions() = Question("", 0, {"a"});
  const CQuroPollingDoc document(poll);
  document.GetQuestionAt(0)->SelectAnswer("a", 1);
  std::string bytes;
  EXPECT_FALSE(document.SerializeMyAnswers(bytes));
}

}  // namespace
