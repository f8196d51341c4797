#include "areas/chat/reaction_key.h"

#include "crypto/encodings.h"

namespace NV_webservice {
namespace {

/// Up to its first zero byte; empty for what is no Base64.
Text Decode(std::string_view text) {
  std::string bytes;
  crypto::FromBase64(text, bytes);
  return bytes.c_str();
}

}  // namespace

Text ReactionKey(const Text& reaction) {
  return crypto::ToBase64(reaction);
}

Text ReactionKey(const Text& customFirstPart, const Text& customSecondPart) {
  return "v1:" + crypto::ToBase64(customFirstPart) + ":" + customSecondPart;
}

Reaction ReadReactionKey(const std::string& key) {
  const size_t first = key.find(':'), last = key.rfind(':');
  const bool isCustom = first != last && last + 1 < key.size();
  if (!isCustom) return {.name = Decode(key)};
  const Text name = key.substr(last + 1);
  return {name, Decode(key.substr(first + 1, last - first - 1)), name};
}

void ReadSummary(const Reaction& reaction, const Json::Value& json, XmsEmojiSummary& summary) {
  Take(json, {{"count", summary.count},
              {"firstEmojiTime", summary.firstReactionTime},
              {"haveIEmojied", summary.isMine}});
  summary.customFirstPart = reaction.customFirstPart;
  summary.customSecondPart = reaction.customSecondPart;
}

}  // namespace NV_webservice
