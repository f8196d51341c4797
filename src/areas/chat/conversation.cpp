#include "areas/chat/conversation.h"

namespace NV_webservice {

Text ConversationId(const Text& jid) {
  const int at = jid.Find("@");
  return at > 0 ? Text(jid.substr(0, at)) : jid;
}

bool IsGroup(const Text& jid) {
  return jid.Find("@conference") >= 0;
}

Json::Value SessionOf(const Text& jid) {
  Json::Value session;
  session["session"] = ConversationId(jid);
  if (IsGroup(jid)) session["type"] = "groupchat";
  return session;
}

Text Since(int64_t time) {
  return std::to_string(time) + ":";
}

Text UpTo(int64_t time) {
  return Between(0, time);
}

Text Between(int64_t begin, int64_t end) {
  return std::to_string(begin) + ":" + std::to_string(end);
}

int64_t NowInMs() {
  return Welm::Time::MM_Now().ToTimeTInMS();
}

void ReadJson(const Json::Value& json, FollowState& state) {
  if (json.isBool()) state = json.asBool() ? FollowState::kFollowed : FollowState::kNotFollowed;
}

}  // namespace NV_webservice
