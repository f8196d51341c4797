#include "areas/chat/gifs.h"

#include <response.pb.h>

#include "chat/gif_requests.h"
#include "platform/json.h"
#include "requests/draft.h"
#include "requests/typed_row.h"

using namespace NV_webservice;
using Welm::ListOf;
using Welm::Member;
using Welm::TextOf;

namespace {

constexpr int32_t kFirst = 2000, kLast = 2010;

template <class Request>
RequestPtr FinishFor(Draft& draft, const Request& r) {
  if (!r.hasCommonHeaders) draft.NoCommonHeaders();
  return draft.Finish();
}

RequestPtr Create(CNVWebServiceContext& context, const Text& server, const GetGIFByStrRequest& r) {
  Draft draft = Get(context, server, "/v1/gifs/search");
  draft.Query("q", Escaped(r.searchText));
  if (!r.limit.empty()) draft.Query("limit", r.limit);
  if (!r.rating.empty()) draft.Query("rating", r.rating);
  return FinishFor(draft, r);
}

RequestPtr Create(CNVWebServiceContext& context, const Text& server,
                  const GetGiphyInfoByGiphyIDListRequest& r) {
  Text ids;
  for (const Text& id : r.ids) ids += (ids.empty() ? "" : ",") + Escaped(id).text;
  Draft draft = Get(context, server, "/v1/gifs?");
  draft.Needs(ids).Query("ids", AsGiven(ids));
  return FinishFor(draft, r);
}

template <class Request>
RequestPtr CreateAny(CNVWebServiceContext& context, const Text& server, const Request& r) {
  RequestPtr request = Create(context, r.baseUrl.empty() ? context.Announce(server) : r.baseUrl, r);
  if (!request || !r.hasCommonHeaders || r.cookieName.empty()) return request;
  Text value;
  if (!request->GetCookieValue(r.cookieName, value)) return nullptr;
  request->AddCookie("qmk", value);
  return request;
}

GiphyInfo ReadGif(const Json::Value& json) {
  GiphyInfo gif;
  Welm::Take(json, {{"type", gif.type}, {"id", gif.id}, {"url", gif.url}, {"tags", gif.tags}});
  for (const char* name : {"fixed_height_small", "fixed_width_small", "fixed_height"}) {
    const Json::Value& image = Member(Member(json, "images"), name);
    const GiphyRendition rendition{TextOf(Member(image, "url")), TextOf(Member(image, "size"))};
    const bool hasSize = !Member(image, "size").isNull();
    if (hasSize && !rendition.url.empty()) gif.renditions[name] = rendition;
  }
  return gif;
}

template <class Request>
void ReadAny(Request& r, Reply& reply) {
  if (!r.wantsReply || r.m_result != 0) return;
  const Json::Value* const json = reply.Json();
  if (!json) {
    r.m_result = kUnusableJson;
    return;
  }
  const Json::Value& status = Member(Member(*json, "meta"), "status");
  if (!status.isNull() && TextOf(status) != "200") return;
  for (const Json::Value& gif : ListOf(Member(*json, "data"))) {
    if (gif.isObject()) r.results.push_back(ReadGif(gif));
  }
}

}  // namespace

Gifs::Gifs(HubCore& core) : m_core(core) {
  core.typedRequests.Add(kFirst, kLast, *this);
}

RequestPtr Gifs::BuildRequest(BaseRequest& typed) {
  const Text& server = m_core.useStoredServerURL ? m_core.user.urls.giphy_server_domain : m_server;
  if (const auto* const search = dynamic_cast<GetGIFByStrRequest*>(&typed)) {
    return CreateAny(m_core.context, server, *search);
  }
  const auto* const lookup = dynamic_cast<GetGiphyInfoByGiphyIDListRequest*>(&typed);
  return lookup ? CreateAny(m_core.context, server, *lookup) : nullptr;
}

void Gifs::ReadReply(BaseRequest& typed, Reply& reply) {
  constexpr int32_t kSessionWanted = 490;
  const auto& request = reply.Request();
  if (reply.Status() == kSessionWanted && request.GetHeaderFlags()) {
    m_core.session.ParkRequestAndUpdateSession(typed, request);
  } else if (auto* const search = dynamic_cast<GetGIFByStrRequest*>(&typed)) {
    ReadAny(*search, reply);
  } else {
    ReadAny(static_cast<GetGiphyInfoByGiphyIDListRequest&>(typed), reply);
  }
}

void Gifs::ServerSettings(const com::norvane::webapp::proto::Response& reply, bool inMeeting) {
  if (inMeeting || !reply.has_profile()) return;
  m_server = reply.profile().messengeroptions().giphy_server_domain();
}
