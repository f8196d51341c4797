// Calls of the host that become one HTTP request, and later one call of its sinks. Each is a chain
// that writes the request, and a row that says what becomes of the reply:
//
//   bool UserApi::MM_RevokeXmppToken(const Text& token, Text& id) {
//     return Submit(m_core, id, Post(m_core.context, …, kRevokeToken).Param("token", token));
//   }
//
//   constexpr ClassicRow kTokenCalls[] = {
//       {79, "NVWS::RDF_MM_RevokeXmppToken", kUsual, [](const ClassicReply& r) {
//          r.hub.sinks.Notify(&INVWebServiceSink::OnRevokeXmppToken, r.id, r.code); }},
//   };
//   AddCalls(core, kTokenCalls);
#pragma once

#include <optional>
#include <span>

#include "core/hub_core.h"
#include "platform/perf.h"
#include "qNet/url_request_client.h"
#include "requests/draft.h"
#include "serialize/message_buffer.h"

/// False: there is no request, or it was refused.
bool Submit(HubCore& core, Welm::CStringT& id, RequestPtr request);
/// Finishes the draft first.
inline bool Submit(HubCore& core, Welm::CStringT& id, Draft& draft) {
  return Submit(core, id, draft.Finish());
}
inline bool Submit(HubCore& core, Welm::CStringT& id, Draft&& draft) {
  return Submit(core, id, draft);
}

/// What became of a call. Without a readable reply `message` is empty, so one function serves every
/// outcome.
template <class Message>
struct ClassicReplyOf {
  HubCore& hub;
  const Completions::CHttpRequest& request;
  const Welm::CStringT& id;  // by which the host knows the call
  int32_t code;
  const Message& message;
  bool isReadable;  // else `message` says nothing
};

// A call ends in one of four ways: the transfer has failed, the status is bad, the reply can't be
// read, or it brings the server's result. Its conduct says what the host hears of each beside the
// call's own sink operation.

/// The code of a redirect, where it has one of its own.
constexpr int32_t kMoved = 112;
/// When `OnRequestIssue` comes, seen from the call's own sink operation.
enum class Notice : uint8_t { None, Before, After };

/// In which notices it takes the place of the status.
enum class TransferCode : uint8_t { NotTold, OfBadStatus, Always };

struct Conduct {
  Notice badStatus = Notice::None;
  TransferCode transferCode = TransferCode::NotTold;
  bool readsAnyStatus = false;
  int32_t movedCode = 0;  // of a redirect; 0: that of any bad status

  Notice unreadable = Notice::None;
  int32_t unreadableCode = ResultCode::kUnreadable;  // 0: that of the transfer

  Notice refused = Notice::None;     // the server's result isn't 0
  bool isSentAgain = false;          // when the server asks for another session id
  std::optional<int32_t> replyFlag;  // what `OnReplyFlag` gets when the server has set its flag
  bool flagFirst = false;            // before the result, and also when the call is sent again

  bool tellsWhyItFailed = false;  // the code of a failed transfer in place of kNoReply
  bool isUnnoticed = false;       // the host hears of the call's result alone
};
constexpr Conduct kUsual{.badStatus = Notice::After,
                         .unreadable = Notice::After,
                         .refused = Notice::Before,
                         .isSentAgain = true};

template <class Message>
struct ClassicRowOf {
  int32_t type;
  const char* label;  // of its performance scope
  Conduct conduct;
  void (*tell)(const ClassicReplyOf<Message>&) = nullptr;
  bool (Message::*carries)() const = nullptr;  // a reply without it is unusable
  Welm::PerfEvent event{};                     // what its performance scope measures, if anything
};

using ClassicReply = ClassicReplyOf<com::norvane::webapp::proto::Response>;
using ClassicRow = ClassicRowOf<com::norvane::webapp::proto::Response>;

/// What the call has kept for its reply. An empty record when it has kept none.
template <class Record>
Record Kept(const Completions::CHttpRequest& request) {
  const auto* const record = std::any_cast<std::shared_ptr<const Record>>(&request.m_userData);
  return record && *record ? **record : Record();
}

/// For a call of whose reply only the code counts.
template <auto operation>
void TellCode(const ClassicReply& r) {
  r.hub.sinks.Notify(operation, r.id, r.code);
}

template <class Message>
void TellFlag(HubCore& hub, const Conduct& conduct, const Message& message) {
  if constexpr (requires { message.int32value8(); }) {
    if (conduct.replyFlag && message.int32value8()) {
      hub.sinks.Notify(&INVWebServiceSink::OnReplyFlag, *conduct.replyFlag);
    }
  }
}

/// What a call's own sink operation is told, and what `OnRequestIssue` says around it.
struct Verdict {
  int32_t code;
  Notice notice = Notice::None;
  int32_t issue = INVWebServiceSink::kRefused;
  int32_t detail = 0;
};
/// Nothing when there is a reply to read.
std::optional<Verdict> JudgeTransfer(const Conduct& conduct,
                                     const Completions::CHttpRequest& request, bool failed);
Verdict JudgeUnreadable(const Conduct& conduct, const Completions::CHttpRequest& request);
/// `isWhole`: the message carries what was asked for.
Verdict JudgeMessage(const Conduct& conduct, int32_t result, bool isWhole);

/// `tell` stands in for that of the row, and may know more than the hub.
template <class Message, class Tell>
void Judge(HubCore& hub, const ClassicRowOf<Message>& row, Completions::CHttpRequest& request,
           bool failed, const Tell& tell) {
  const CWelmPerfTelemetryEventWStack scope("webservice", row.label, row.event);
  const Conduct& conduct = row.conduct;
  if (!conduct.isUnnoticed) hub.OnHttpRequestFinished(request, failed);

  Message message;
  std::optional<Verdict> verdict = JudgeTransfer(conduct, request, failed);
  const bool isReadable =
      !verdict &&
      ParseProtoFromBuffer(message, {request.GetResponseData(), request.GetResponseDataSize()});
  if (isReadable) {
    const int32_t result = message.result();
    if (conduct.flagFirst) TellFlag(hub, conduct, message);
    if (conduct.isSentAgain && hub.session.ResendForResultCode(request, result)) return;
    verdict = JudgeMessage(conduct, result, !row.carries || (message.*row.carries)());
  } else if (!verdict) {
    message.Clear();
    verdict = JudgeUnreadable(conduct, request);
  }

  const auto notify = [&](Notice when) {
    if (verdict->notice != when) return;
    hub.sinks.Notify(&INVWebServiceSink::OnRequestIssue, request.GetURL(), verdict->issue,
                     verdict->detail);
  };
  notify(Notice::Before);
  tell(ClassicReplyOf<Message>{hub, request, qNet::ReportedId(request), verdict->code, message,
                               isReadable});
  notify(Notice::After);
  if (!conduct.flagFirst) TellFlag(hub, conduct, message);
}

template <class Message>
void Judge(HubCore& hub, const ClassicRowOf<Message>& row, Completions::CHttpRequest& request,
           bool failed) {
  Judge(hub, row, request, failed, row.tell);
}

/// The rows must outlive the hub.
template <class Message, size_t Count>
void AddCalls(HubCore& hub, const ClassicRowOf<Message> (&rows)[Count]) {
  for (const auto& row : rows) {
    hub.completions.Add(row.type, [&hub, &row](Completions::CHttpRequest& request, bool failed) {
      Judge(hub, row, request, failed);
    });
  }
}

// For calls whose reply is no message, or that have rules of their own.

/// 0 for status 200, else what went wrong.
int32_t CodeOfTransfer(const Completions::CHttpRequest& request, bool failed);
/// The same, but a redirect is no answer, and has a code of its own.
int32_t CodeOfAnswer(const Completions::CHttpRequest& request, bool failed);

/// The result of the message in a reply that must have one. Every refusal is told to the host with
/// the status. Nothing when the request is sent again.
std::optional<int32_t> ReadMessage(HubCore& hub, Reply& reply);

/// The server has refused the request.
void TellRefusal(HubCore& hub, const Completions::CHttpRequest& request);
