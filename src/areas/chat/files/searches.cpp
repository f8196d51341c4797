#include <search.pb.h>

#include "areas/chat/files/chat_files.h"
#include "areas/chat/files/messages.h"
#include "core/constants.h"
#include "platform/log.h"
#include "records/chat_search_proto.h"

using namespace com::norvane::webapp::proto;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

bool ChatFiles::SearchFileContent(const CSearchFileContentRequest& request, Text& requestId) {
  auto message = Message<FileSearchRequest>(request);
  message.set_clientversion(kServiceVersion);
  Draft draft = ToMessaging(91, "nws/asyncim/1.0/api/v2/search/file");
  return Submit(m_hub, requestId, draft.Proto(message));
}

bool ChatFiles::SearchMessageContent(const CSearchMessageContentRequest& request, Text& requestId) {
  Draft draft = ToMessaging(92, "nws/asyncim/1.0/api/v2/search/message");
  return Submit(m_hub, requestId, draft.Proto(Message<MsgSearchRequest>(request)));
}

/// The log tells what became of a search.
template <class Message>
static void AddSearch(HubCore& hub, const ClassicRowOf<Message>& row, const char* handler) {
  hub.completions.Add(
      row.type, [&hub, &row, handler](Completions::CHttpRequest& request, bool failed) {
        const auto log = [handler](const auto&... pieces) {
          Welm::Log(Welm::LogLevel::Info, "[CNVWebService::", handler, "]", pieces...);
        };
        log(", overtime:", failed);
        Judge(hub, row, request, failed, [&](const ClassicReplyOf<Message>& r) {
          const bool isUnreadable = !r.isReadable && r.code == ResultCode::kUnreadable;
          if (isUnreadable) log(" returned is not a validate response PB");
          row.tell(r);
        });
      });
}

void ChatFiles::AddSearches() {
  static constexpr Conduct kSearch{.readsAnyStatus = true,
                                   .unreadable = Notice::Before,
                                   .isSentAgain = true,
                                   .tellsWhyItFailed = true};
  static constexpr ClassicRowOf<FileSearchResponse> kFileSearch{
      91, "NVWS::RDFSearchFileContent", kSearch,
      Tell<CSearchFileContentResponse, &Sink::OnSearchFileContentDone>};
  static constexpr ClassicRowOf<MsgSearchResponse> kMessageSearch{
      92, "NVWS::RDFSearchMessageContent", kSearch,
      Tell<CSearchMessageContentResponse, &Sink::OnSearchMessageContentDone>};
  AddSearch(m_hub, kFileSearch, "RequestDoneForSearchFileContent");
  AddSearch(m_hub, kMessageSearch, "RequestDoneForSearchMessageContent");
}

// Records that the host wants. Nobody reads in the log what a user has looked for.

ChatFiles::Made<CSearchFileContentRequest> ChatFiles::CreateSearchFileContentRequest(
    const CSearchFileContentRequest& r) {
  Welm::Log(Welm::LogLevel::Info,
            "[CNVWebService::CreateSearchFileContentRequest] page size: ", r.pageSize,
            ", session id: ", r.sessionId, ", only p2p: ", r.onlyP2P, ", start time: ", r.startTime,
            ", mynotes start time: ", r.myNotesStartTime, ", end time:", r.endTime,
            ", origin time:", r.originTime, ", search after:", r.searchAfter,
            ", sort type: ", r.sortType, ", file type: ", r.fileType, ", starred:", r.starred,
            ", parent_id: ", r.parentId,
            ", channel_type: ", r.channelTypes.empty() ? -1 : r.channelTypes.front(),
            ", event_id: ", r.eventId, ", event_session_id: ", r.eventSessionId,
            ", archived_status: ", r.archivedStatus, ", cmc channel scope: ", r.cmcChannelScope);
  return std::make_unique<CSearchFileContentRequest>(r);
}

ChatFiles::Made<CSearchMessageContentRequest> ChatFiles::CreateSearchMessageContentRequest(
    const CSearchMessageContentRequest& r) {
  Welm::Log(Welm::LogLevel::Info,
            "[CNVWebService::CreateSearchMessageContentRequest] page size: ", r.pageSize,
            ", page num: ", r.pageNum, ", key word: *****", ", start time: ", r.startTime,
            ", p2p start time: ", r.p2PStartTime, ", muc start time: ", r.mucStartTime,
            ", channel start time: ", r.channelStartTime,
            ", mynotes start time: ", r.myNotesStartTime, ", end time:", r.endTime,
            ", sort type: ", r.sortType, ", scope: ", r.scope, ", starred: ", r.starred,
            ", search after:", r.searchAfter, ", event id: ", r.eventId,
            ", event session id: ", r.eventSessionId, ", archived status: ", r.archivedStatus,
            ", cmc channel scope: ", r.cmcChannelScope);
  return std::make_unique<CSearchMessageContentRequest>(r);
}

ChatFiles::Made<CSearchFileContentResponse> ChatFiles::CloneFileContentResponse(
    const CFileContentResponse& file) {
  auto result = std::make_unique<CSearchFileContentResponse>();
  result->results.push_back(file);
  return result;
}
