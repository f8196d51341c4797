// Reactions to messages, as they travel: a standard one is the Base64 of its text, a custom one is
// "v1:", the Base64 of its first part, ":" and its second part.
#pragma once

#include "areas/chat/chat_call.h"
#include "chat/chat_requests.h"

namespace NV_webservice {

struct Reaction {
  Text name;  // empty when the key can't be read
  Text customFirstPart;
  Text customSecondPart;
};

Text ReactionKey(const Text& reaction);
Text ReactionKey(const Text& customFirstPart, const Text& customSecondPart);
Reaction ReadReactionKey(const std::string& key);

void ReadSummary(const Reaction& reaction, const Json::Value& json, XmsEmojiSummary& summary);

/// read(reaction, value, key) for each member of the object.
template <class Function>
void ForEachReaction(const Json::Value& list, Function read) {
  if (!list.isObject()) return;
  for (const std::string& key : list.getMemberNames()) read(ReadReactionKey(key), list[key], key);
}

}  // namespace NV_webservice
