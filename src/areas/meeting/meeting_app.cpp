#include "areas/meeting/meeting_app.h"

#include <polling.pb.h>
#include <response.pb.h>

#include "areas/meeting/polls.h"
#include "areas/meeting/web_calls.h"
#include "biz/web_services.h"
#include "platform/json.h"

using com::norvane::webapp::proto::PollingProto;
using com::norvane::webapp::proto::PollingResponse;
using NV_webservice::httprequest::CHttpRequest;
using Secret = Welm::CSensitiveStringT;
using Sink = IQuroMeetingAppWebAPISink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kBindValue = 155,
  kDePromote = 159,
  kPromote = 160,
  kFetch = 161,
  kStart = 162,
  kEnd = 163,
  kShare = 164,
  kSubmit = 165,
  kStopShare = 166,
  kPractice = 167,
  kExpel = 168,
  kReopen = 169,
  kGetSecret = 170,
  kDuplicate = 171,
  kDelete = 172,
};

/// These calls have a sink of their own, which the host may take away.
template <class Reply, class Operation, class... Arguments>
void Tell(const Reply& r, Operation operation, const Arguments&... arguments) {
  if (Sink* const sink = r.hub.meetingAppSink) {
    std::invoke(operation, *sink, r.id, r.code, arguments...);
  }
}

}  // namespace

// The meeting.

Draft CQuroMeetAppWebAPI::ToMeeting(int32_t type, const char* path) {
  Draft draft = ToWeb(m_core, type, path);
  draft.RefuseIf(!m_core.meetingAppSink);
  return draft;
}

bool CQuroMeetAppWebAPI::PracticeSession(int64_t meetingNumber, const Text& email, Text& id) {
  Draft draft = ToMeeting(kPractice, "conf/practice");
  draft.RefuseIf(meetingNumber == 0).VersionQuery().Query("id", meetingNumber);
  if (!email.empty()) draft.Query("email", Escaped(email));
  return Submit(m_core, id, draft);
}

static void TellPractice(const ClassicReply& r) {
  Tell(r, &Sink::OnPracticeSessionResult, r.message.meeting().meetingnumber());
}

bool CQuroMeetAppWebAPI::ExpelAttendee(const Text& wjid, const Secret& tk, Text& id) {
  return Submit(m_core, id,
                ToMeeting(kExpel, "conf/expel").Version().Param("wjid", wjid).Param("tk", tk));
}

bool CQuroMeetAppWebAPI::PromotePanelist(const Text& wjid, const Secret& tk, const Secret& mtk,
                                         Text& id, int32_t bksg) {
  return Submit(m_core, id,
                ToMeeting(kPromote, "conf/promote")
                    .Version()
                    .Param("wjid", wjid)
                    .Param("tk", tk)
                    .Param("mtk", mtk)
                    .Param("bksg", bksg ? 1 : 0));
}

bool CQuroMeetAppWebAPI::DePromotePanelist(const Text& wjid, const Secret& tk, const Secret& mtk,
                                           Text& id) {
  return Submit(m_core, id,
                ToMeeting(kDePromote, "conf/depromote")
                    .Version()
                    .Param("wjid", wjid)
                    .Param("tk", tk)
                    .Param("mtk", mtk));
}

template <auto operation>
static void TellAddress(const ClassicReply& r) {
  Tell(r, operation, Text(r.message.jid()));
}

bool CQuroMeetAppWebAPI::BindConfKeyValue(const Text& meetingId, int64_t mn, const Text& ikey,
                                          const Text& ivalue, Text& id) {
  return Submit(m_core, id,
                ToMeeting(kBindValue, "conf/uext")
                    .RefuseIf(meetingId.empty() && mn == 0)
                    .Needs(ikey)
                    .Version()
                    .Param("id", meetingId)
                    .ParamIfSet("mn", mn)
                    .Param("ikey", ikey)
                    .Param("ivalue", ivalue));
}

static void TellBound(const ClassicReply& r) {
  Tell(r, &Sink::OnBindConfKeyValueResult);
}

constexpr Conduct kSimple{.unreadableCode = 0};
constexpr Conduct kMovable{.movedCode = kMoved, .unreadableCode = 0};

constexpr ClassicRow kMeetingCalls[] = {
    {kBindValue, "BindConfKeyValue", kSimple, TellBound},
    {kPractice, "PracticeSession", kSimple, TellPractice},
    {kExpel, "ExpelAttendee", kMovable, TellAddress<&Sink::OnExpelAttendeeResult>},
    {kPromote, "PromotePanelist", kMovable, TellAddress<&Sink::OnPromotePanelistResult>},
    {kDePromote, "DePromotePanelist", kMovable, TellAddress<&Sink::OnDePromotePanelistResult>},
};

// Its polls.

Draft CQuroMeetAppWebAPI::ToPolls(int32_t type, const char* path, const Secret& tk,
                                  const Secret& utk) {
  Draft draft = Post(m_core.context, m_core.context.GetPollingServerURL(), path, type);
  draft.RefuseIf(!m_core.meetingAppSink).Version().Param("tk", tk).Param("utk", utk);
  return draft;
}

using PollReply = ClassicReplyOf<PollingResponse>;
using PollRow = ClassicRowOf<PollingResponse>;

bool CQuroMeetAppWebAPI::FetchPoll(const PollRequestParams& params, Text& id) {
  return Submit(m_core, id,
                ToPolls(kFetch, "polling/fetch", params.tk, params.utk)
                    .Param("secret", params.secret)
                    .Param("mmrSupportQuiz", params.supportQuiz ? 1 : 0));
}

static void TellPolls(const PollReply& r) {
  std::vector<PollPtr> polls;
  for (const PollingProto& poll : r.message.pollings()) {
    polls.push_back(std::make_shared<CQuroPollingDoc>(poll));
  }
  PollFetchInfo info{.editPollUrl = r.message.editpollurl(),
                     .liveReportUrl = r.message.pollingresult().livepollingreporturl(),
                     .viewDetailsUrl = r.message.viewdetailsurl()};
  if (r.message.has_firstint()) info.value10 = r.message.firstint();
  if (r.message.has_secondint()) info.value11 = r.message.secondint();
  if (r.message.has_thirdint()) info.value12 = r.message.thirdint();
  if (r.message.has_fourthint()) info.value13 = r.message.fourthint();
  Tell(r, &Sink::OnFetchPollResult, polls, info);
}

bool CQuroMeetAppWebAPI::PollGetSecret(const PollRequestParams& params, Text& id) {
  return Submit(m_core, id, ToPolls(kGetSecret, "polling/getSecret", params.tk, params.utk));
}

static void TellSecret(const PollReply& r) {
  Tell(r, &Sink::OnGetPollSecretResult, Secret(r.message.pollingsecret()));
}

bool CQuroMeetAppWebAPI::Act(int32_t type, const char* path, const Text& pid, const Secret& tk,
                             const Secret& utk, Text& id) {
  return Submit(m_core, id, ToPolls(type, path, tk, utk).Param("pid", pid));
}

bool CQuroMeetAppWebAPI::StartPoll(const Text& pid, const Secret& tk, const Secret& utk, Text& id) {
  return Act(kStart, "polling/start", pid, tk, utk, id);
}

bool CQuroMeetAppWebAPI::ReopenPoll(const Text& pid, const Secret& tk, const Secret& utk,
                                    Text& id) {
  return Act(kReopen, "polling/reopen", pid, tk, utk, id);
}

bool CQuroMeetAppWebAPI::EndPoll(const Text& pid, const Secret& tk, const Secret& utk, Text& id) {
  return Act(kEnd, "polling/end", pid, tk, utk, id);
}

bool CQuroMeetAppWebAPI::SharePoll(const Text& pid, const Secret& tk, const Secret& utk, Text& id) {
  return Act(kShare, "polling/share", pid, tk, utk, id);
}

bool CQuroMeetAppWebAPI::StopSharePoll(const Text& pid, const Secret& tk, const Secret& utk,
                                       Text& id) {
  return Act(kStopShare, "polling/stopshare", pid, tk, utk, id);
}

/// The answers are the body, so everything else stands in the address.
bool CQuroMeetAppWebAPI::SubmitPoll(const Text& pid, const Secret& tk, const Secret&,
                                    const IQuroPollingDoc* poll, Text& id) {
  std::string answers;
  const bool hasAnswers = poll && poll->SerializeMyAnswers(answers);
  Draft draft =
      Post(m_core.context, m_core.context.GetPollingServerURL(), "polling/submit", kSubmit);
  const std::pair<const char*, Text> values[] = {
      {"pid", pid}, {"tk", draft.Reveal(tk)}, {"cuuid", m_core.context.GetClientGUID()}};
  for (const auto& [name, value] : values) {
    if (!value.empty()) draft.Query(name, Escaped(value));
  }
  return Submit(m_core, id,
                draft.RefuseIf(!m_core.meetingAppSink || !hasAnswers)
                    .Body(answers, NV_webservice::httprequest::kProtobuf));
}

/// Only the end of a poll brings its report.
template <PollAction action>
static void TellAction(const PollReply& r) {
  const Text report =
      action == kEndPoll ? r.message.pollingresult().livepollingreporturl() : std::string();
  const Text error = r.message.result() ? r.message.errormessage() : std::string();
  Tell(r, &Sink::OnPollActionResult, action, Text(r.message.pollingid()), report, error);
}

constexpr PollRow kPollCalls[] = {
    {kFetch, "FetchPoll", kMovable, TellPolls},
    {kStart, "StartPoll", kMovable, TellAction<kStartPoll>},
    {kEnd, "EndPoll", kMovable, TellAction<kEndPoll>},
    {kShare, "SharePoll", kMovable, TellAction<kSharePoll>},
    {kSubmit, "SubmitPoll", kMovable, TellAction<kSubmitPoll>},
    {kStopShare, "StopSharePoll", kMovable, TellAction<kStopSharePoll>},
    {kReopen, "ReopenPoll", kMovable, TellAction<kReopenPoll>},
    {kGetSecret, "PollGetSecret", kMovable, TellSecret},
};

// The library of polls, which answers in JSON.

bool CQuroMeetAppWebAPI::DuplicatePoll(const Text& firstId, const Text& secondId, const Secret& tk,
                                       const Secret& utk, int32_t addToLibrary, Text& id) {
  return Submit(m_core, id,
                ToPolls(kDuplicate, "client/rest/poll/duplicate_poll", tk, utk)
                    .Segment(AsGiven(firstId))
                    .Segment(AsGiven(secondId))
                    .Query("addToLibrary", addToLibrary ? "true" : "false"));
}

bool CQuroMeetAppWebAPI::DeletePoll(const Text& firstId, const Text& secondId, const Secret& tk,
                                    const Secret& utk, int32_t isSavedPoll, Text& id) {
  return Submit(m_core, id,
                ToPolls(kDelete, "client/rest/poll/delete_poll", tk, utk)
                    .Segment(AsGiven(firstId))
                    .Segment(AsGiven(secondId))
                    .Query("isSavedPoll", isSavedPoll ? "true" : "false"));
}

struct PollResult {
  HubCore& hub;
  const Text& id;
  int32_t code;
};

/// A refusal never counts as a success.
static int32_t CodeOfPoll(bool isGood, int64_t errorCode) {
  constexpr int32_t kUnknown = -1;
  return isGood ? 0 : errorCode ? int32_t(errorCode) : kUnknown;
}

static int32_t ReadCode(::Reply& reply, Text& error) {
  constexpr int32_t kGood = 200;
  if (reply.HasFailed() || reply.Status() != kGood) {
    return CodeOfAnswer(reply.Request(), reply.HasFailed());
  }
  bool isGood = false;
  int32_t errorCode = 0;
  if (const Json::Value* const json = reply.Json()) {
    Welm::Take(*json, {{"status", isGood}, {"errorCode", errorCode}});
    if (!isGood) Welm::Take(*json, {{"errorMessage", error}});
  } else if (!reply.Body().empty()) {
    error = "failed to parse jason data";
    return int32_t(reply.Request().GetErrorCode());
  }
  return CodeOfPoll(isGood, errorCode);
}

template <PollAction action>
static void ReadAction(HubCore& core, CHttpRequest& request, bool failed) {
  core.OnHttpRequestFinished(request, failed);
  ::Reply reply(request, failed);
  Text error;
  const int32_t code = ReadCode(reply, error);
  Tell(PollResult{core, request.GetRequestID(), code}, &Sink::OnPollActionResult, action, Text(),
       Text(), error);
}

// Stars.

/// A call that tells the sink how it has ended. Its caller fills it.
template <class Record>
static std::shared_ptr<Record> MakeStar(HubCore& core) {
  constexpr int32_t kGood = 200;
  return std::make_shared<NV_webservice::Callbackable2<Record>>([&core](const Record& r) {
    const bool hasReply = r.m_resultCode == 0 || r.m_resultCode == kGood;
    const int32_t code =
        hasReply ? CodeOfPoll(r.m_status || r.m_result, r.m_errorCodeValue) : r.m_resultCode;
    Tell(PollResult{core, r.m_requestId, code}, &Sink::OnPollActionResult, kStarPoll, Text(),
         Text(), r.m_errorMessage);
  });
}

static void Fill(qStarPollRequestHandler& star, const Text& pathId, const Secret& tk,
                 const Secret& utk, const Text& surveyId, int32_t fromModule) {
  star.m_pollPathId = pathId;
  star.m_tk = tk;
  star.m_utk = utk;
  star.m_surveyId = surveyId;
  star.m_fromModule = fromModule;
}

bool CQuroMeetAppWebAPI::SendStar(BizOperation operation,
                                  std::shared_ptr<qStarPollRequestHandler> star, Text& id) {
  star->m_pollingServer = m_core.context.GetPollingServerURL();
  const bool isSent =
      m_core.meetingAppSink && m_core.SendBizCall && m_core.SendBizCall(operation, star);
  if (isSent) id = star->m_requestId;
  return isSent;
}

bool CQuroMeetAppWebAPI::StarPoll(const Text& pathId, const Secret& tk, const Secret& utk,
                                  const Text& surveyId, int32_t fromModule, Text& id) {
  const auto star = MakeStar<qStarPollRequestHandler>(m_core);
  Fill(*star, pathId, tk, utk, surveyId, fromModule);
  return SendStar(BizOperation::StarPoll, star, id);
}

bool CQuroMeetAppWebAPI::UnStarPoll(const Text& pathId, const Secret& tk, const Secret& utk,
                                    const Text& surveyId, int32_t fromModule, Text& id) {
  const auto star = MakeStar<qUnStarPollRequestHandler>(m_core);
  Fill(*star, pathId, tk, utk, surveyId, fromModule);
  return SendStar(BizOperation::UnStarPoll, star, id);
}

// Documents.

PollPtr CQuroMeetAppWebAPI::CreatePollingDoc() {
  return std::make_shared<CQuroPollingDoc>();
}

PollPtr CQuroMeetAppWebAPI::CopyPollingDoc(const PollPtr& poll) {
  const auto* const ours = dynamic_cast<const CQuroPollingDoc*>(poll.get());
  return ours ? std::make_shared<CQuroPollingDoc>(*ours) : nullptr;
}

CQuroMeetAppWebAPI::CQuroMeetAppWebAPI(HubCore& core) : m_core(core) {
  AddCalls(core, kMeetingCalls);
  AddCalls(core, kPollCalls);
  core.completions.Add(kDuplicate, [&core](CHttpRequest& request, bool failed) {
    ReadAction<kDuplicatePoll>(core, request, failed);
  });
  core.completions.Add(kDelete, [&core](CHttpRequest& request, bool failed) {
    ReadAction<kDeletePoll>(core, request, failed);
  });
}
