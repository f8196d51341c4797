// What a running meeting asks of the web: polls, panelists and practice sessions.
#pragma once

#include "core/hub_core.h"
#include "meeting/poll_api.h"
#include "requests/draft.h"

struct qStarPollRequestHandler;

class CQuroMeetAppWebAPI final : public IQuroMeetingAppWebAPI {
 public:
  explicit CQuroMeetAppWebAPI(HubCore& core);

  bool PracticeSession(int64_t meetingNumber, const Text& email, Text& requestId) override;
  bool ExpelAttendee(const Text& wjid, const Secret& tk, Text& requestId) override;
  bool PromotePanelist(const Text& wjid, const Secret& tk, const Secret& mtk, Text& requestId,
                       int32_t bksg) override;
  bool DePromotePanelist(const Text& wjid, const Secret& tk, const Secret& mtk,
                         Text& requestId) override;

  bool FetchPoll(const PollRequestParams& params, Text& requestId) override;
  bool StartPoll(const Text& pid, const Secret& tk, const Secret& utk, Text& requestId) override;
  bool ReopenPoll(const Text& pid, const Secret& tk, const Secret& utk, Text& requestId) override;
  bool EndPoll(const Text& pid, const Secret& tk, const Secret& utk, Text& requestId) override;
  bool SharePoll(const Text& pid, const Secret& tk, const Secret& utk, Text& requestId) override;
  bool StopSharePoll(const Text& pid, const Secret& tk, const Secret& utk,
                     Text& requestId) override;
  bool PollGetSecret(const PollRequestParams& params, Text& requestId) override;
  bool SubmitPoll(const Text& pid, const Secret& tk, const Secret& utk, const IQuroPollingDoc* poll,
                  Text& requestId) override;
  bool DuplicatePoll(const Text& firstId, const Text& secondId, const Secret& tk, const Secret& utk,
                     int32_t addToLibrary, Text& requestId) override;
  bool DeletePoll(const Text& firstId, const Text& secondId, const Secret& tk, const Secret& utk,
                  int32_t isSavedPoll, Text& requestId) override;
  bool StarPoll(const Text& pathId, const Secret& tk, const Secret& utk, const Text& surveyId,
                int32_t fromModule, Text& requestId) override;
  bool UnStarPoll(const Text& pathId, const Secret& tk, const Secret& utk, const Text& surveyId,
                  int32_t fromModule, Text& requestId) override;

  PollPtr CreatePollingDoc() override;
  void ReleasePollingDoc(PollPtr) override {}
  PollPtr CopyPollingDoc(const PollPtr& poll) override;

  bool BindConfKeyValue(const Text& id, int64_t mn, const Text& ikey, const Text& ivalue,
                        Text& requestId) override;

 private:
  // Without somebody to tell, nothing is sent.
  Draft ToMeeting(int32_t type, const char* path);
  Draft ToPolls(int32_t type, const char* path, const Secret& tk, const Secret& utk);

  bool Act(int32_t type, const char* path, const Text& pid, const Secret& tk, const Secret& utk,
           Text& requestId);

  bool SendStar(BizOperation operation, std::shared_ptr<qStarPollRequestHandler> star,
                Text& requestId);

  HubCore& m_core;
};

class MeetingApp : public virtual IMeetingApp {
 public:
  explicit MeetingApp(HubCore& core) : m_core(core), m_api(core) {}

  void SetMeetAppSink(IQuroMeetingAppWebAPISink* sink) override { m_core.meetingAppSink = sink; }
  IQuroMeetingAppWebAPI* GetMeetAppWebAPI() override {
    return m_core.meetingAppSink ? &m_api : nullptr;
  }

 private:
  HubCore& m_core;
  CQuroMeetAppWebAPI m_api;
};
