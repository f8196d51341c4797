#include "areas/chat/chat_call.h"

#include <algorithm>

#include "crypto/core/hashes.h"
#include "crypto/encodings.h"

namespace NV_webservice {

Text ToBody(const Json::Value& json) {
  return Welm::WriteJson(json) + "\n";
}

Text Sign(const Text& time, std::string_view body, const Secret& secret) {
  return crypto::ToBase64(crypto::HmacSha256("timestamp=" + time + ":" + body, secret.View()));
}

Draft Begin(CNVWebServiceContext& context, const ChatRow& row, const Text& server,
            const BaseRequest& typed) {
  const auto method = row.Has(kWithGet) ? httprequest::kGet : httprequest::kPost;
  Draft draft(context, method, WithHttps(server), row.path, httprequest::kTypedRequest);
  if (typed.m_flags & BaseRequest::kRequestParked) draft.Id(typed.m_requestId);
  return draft;
}

std::optional<ChatReply> ParseReply(Reply& reply) {
  constexpr std::string_view kBlanks = "\n\r \t";
  if (reply.HasFailed() || reply.Status() != 200) {
    return ChatReply{Json::Value::nullSingleton(), {}};
  }
  const Json::Value* const json = reply.Json();
  if (!json) return {};
  std::string_view text = reply.Body();
  text.remove_prefix(std::min(text.find_first_not_of(kBlanks), text.size()));
  return ChatReply{*json, text.substr(0, text.find_last_not_of(kBlanks) + 1)};
}

const ChatRow* FindRow(std::initializer_list<std::span<const ChatRow>> tables, int32_t id) {
  for (const std::span<const ChatRow> rows : tables) {
    const auto row = std::ranges::find(rows, id, &ChatRow::id);
    if (row != rows.end()) return &*row;
  }
  return nullptr;
}

}  // namespace NV_webservice
