#include "areas/calendar_mail/providers/google/client.h"

#include <algorithm>

#include "core/constants.h"
#include "result_codes.h"

using namespace NV_webservice::httprequest;

namespace {

/// When the host hears that Google wants a new token.
enum class NewToken : uint8_t { Never, WithText, Always };

struct Row {
  ReaderRow reader;
  NewToken newToken = NewToken::Never;
  bool isSilenceFailure = false;  // of the transfer, in place of its own code
};

constexpr Row kRows[] = {
    {{32, "QGWAPI::RDF_GA_GetAccessToken"}},
    {{33, "QGWAPI::RDF_GA_RefreshAccessToken"}, NewToken::Never, true},
    {{34, "QGWAPI::RDF_GA_GetUserProfile"}, NewToken::Never, true},
    {{119, "QGWAPI::RDF_GA_GetMyCalendar"}},
    {{120, "QGWAPI::RDF_GA_ListCalendar"}, NewToken::WithText},
    {{121, "QGWAPI::RDF_GA_GetMyCalendarList"}},
    {{122, "QGWAPI::RDF_GA_Events_Insert"}, NewToken::Always},
    {{123, "QGWAPI::RDF_GA_Events_Update"}, NewToken::Always},
    {{124, "QGWAPI::RDF_GA_Events_Delete"}, NewToken::Always},
    {{125, "QGWAPI::RDF_GA_Events_Patch"}, NewToken::Always},
    {{126, "QGWAPI::RDF_GA_Events_Batch"}, NewToken::Always},
    {{127, "QGWAPI::RDF_GA_Contacts"}, NewToken::Always},
    {{128, "QGWAPI::RDF_GA_Contacts"}, NewToken::Always},
    {{129, "QGWAPI::RDF_GA_Contacts"}, NewToken::Always},
    {{130, "QGWAPI::RDF_GA_Contacts"}, NewToken::Always},
    {{131, "QGWAPI::RDF_GA_Contacts"}, NewToken::Always},
    {{132, "QGWAPI::RDF_GA_GetFreeBusyStatus"}, NewToken::WithText},
    {{133, "QGWAPI::RDF_GA_Events_Get"}, NewToken::Always},
    {{515, "QGWAPI::RDF_GA_RefreshAccessTokenEx"}, NewToken::Never, true},
};

}  // namespace

CQuroGoogleWebAPI::CQuroGoogleWebAPI(HubCore& core) : m_core(core) {
  for (const Row& row : kRows) AddReaders(core, {&row.reader, 1});
}

Draft CQuroGoogleWebAPI::Ask(HttpMethod method, const Text& server, const char* path,
                             int32_t type) {
  Draft draft(m_core.context, method, server, path, type);
  draft.ReplyHeaders().RefuseIf(!m_sink);
  return draft;
}

Draft CQuroGoogleWebAPI::AskAs(const Secret& token, HttpMethod method, const char* path,
                               int32_t type) {
  Draft draft = Ask(method, g_GoogleApisHost, path, type);
  draft.NoCommonHeaders().Needs(token).Bearer(token.Reveal());
  return draft;
}

bool CQuroGoogleWebAPI::Send(Draft& draft, Text& id, ReplyReader read) {
  return Submit(m_core, id, draft.Finish(), std::move(read));
}

int32_t CodeOfGoogle(const Reply& reply) {
  constexpr int32_t kNewTokenWanted = 5018;
  const Row& row =
      *std::ranges::find(kRows, reply.Request().m_type, [](const Row& r) { return r.reader.type; });
  const bool hasText = !reply.Body().empty();
  if (reply.HasFailed()) return ResultCode::kNoReply;
  if (reply.Status() == 401 &&
      (row.newToken == NewToken::Always || (row.newToken == NewToken::WithText && hasText))) {
    return kNewTokenWanted;
  }
  if (hasText) return 0;
  return row.isSilenceFailure && !reply.Status() ? ResultCode::kNoReply
                                                 : UnreadableFromGoogle(reply);
}

int32_t ReadFromGoogle(Reply& reply, const std::function<bool(const Json::Value& json)>& read) {
  if (const int32_t code = CodeOfGoogle(reply)) return code;
  return reply.Json() && read(*reply.Json()) ? 0 : UnreadableFromGoogle(reply);
}
