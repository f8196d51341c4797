#include "requests/profile_requests.h"

#include <request.pb.h>

#include "serialize/utf8.h"

namespace {

com::norvane::webapp::proto::Request Written(HubCore& hub, const ProfileQuestion& question) {
  com::norvane::webapp::proto::Request body;
  for (const Welm::CStringT& key : question.optionKeys) {
    body.add_optionkeys(Utf8(key));
    if (key == "UserBookmarks") {
      body.mutable_bookmarklist()->set_hash(Utf8(hub.context.m_bookmarkHash));
    }
  }
  for (const Welm::CStringT& id : question.userIds) body.add_userids(Utf8(id));
  for (const auto& [key, value] : question.keyValues) {
    auto& option = *body.add_keyvaloptions();
    option.set_key(Utf8(key));
    option.set_val(Utf8(value));
  }
  return body;
}

}  // namespace

Draft AskForProfile(HubCore& hub, const ProfileQuestion& question, int32_t type) {
  Draft draft = Post(hub.context, hub.GetAccountServerURL(), "profile/get", type);
  draft.VersionQuery();
  if (!question.localAddress.empty()) draft.Query("localIP", Escaped(question.localAddress));
  const bool isForAll = question.optionKeys.empty() && question.keyValues.empty();
  return isForAll ? std::move(draft) : std::move(draft.Proto(Written(hub, question)));
}

RequestPtr CreateProfileByJidRequest(HubCore& hub, const Welm::CStringT& jid, const char* path) {
  return Post(hub.context, hub.GetAccountServerURL(), path).Version().Param("jid", jid).Finish();
}
