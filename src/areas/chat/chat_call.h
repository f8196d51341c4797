// Requests whose bodies and replies are JSON, as three services have them: messages, keys and
// contacts. One function writes the body, one reads the reply, and a row joins them:
//
//   std::optional<Text> Write(const FetchReminderRequest& r);  // no value: nothing is sent
//   void Read(FetchReminderRequest& r, const ChatReply& reply);
//
//   constexpr ChatRow kRows[] = {Row<FetchReminderRequest>("/xms/reminder/fetch", kQuiet)};
//
// They stand in the namespace of the records, where the row finds them.
//
// Without the first the request has no body. Without the second the owner gets the reply as it
// stands, if the record has a place for it.
#pragma once

#include <optional>
#include <span>

#include "core/reply.h"
#include "platform/json.h"
#include "requests/draft.h"

namespace NV_webservice {

using Text = Welm::CStringT;
using Secret = Welm::CSensitiveStringT;
using Welm::ListOf;
using Welm::Member;
using Welm::Take;

struct ChatReply {
  const Json::Value& json;  // null when the request has failed
  std::string_view text;    // the same as it came, without blanks around it
};

enum ChatTrait : uint32_t {
  kZipped = 1,           // its reply may be long
  kQuiet = 2,            // its reply is left out of the log
  kInMeetings = 4,       // the running meeting's own service knows it, too
  kWaitsForSession = 8,  // is sent again when the web session has been renewed
  kWithGet = 16,
};

struct ChatRow {
  int32_t id;
  const char* path;
  uint32_t traits;
  std::optional<Text> (*write)(BaseRequest& typed, const Secret& secret);
  void (*address)(Draft& draft, const BaseRequest& typed);   // null: nothing to add
  void (*read)(BaseRequest& typed, const ChatReply& reply);  // null: nobody reads the reply

  bool Has(ChatTrait trait) const { return traits & trait; }
};

/// With the line feed that the services' signatures cover.
Text ToBody(const Json::Value& json);

/// Proves that the body comes from one who knows the secret. `time` is what the request says beside
/// it.
Text Sign(const Text& time, std::string_view body, const Secret& secret);

/// A request that is sent again keeps its id.
Draft Begin(CNVWebServiceContext& context, const ChatRow& row, const Text& server,
            const BaseRequest& typed);

/// None when the server has answered something else than JSON.
std::optional<ChatReply> ParseReply(Reply& reply);

const ChatRow* FindRow(std::initializer_list<std::span<const ChatRow>> tables, int32_t id);

// What the record's functions take decides how they are called. Hosts may pass any request: one of
// another class is not sent.

template <class Request>
std::optional<Text> WriteAny(BaseRequest& typed, [[maybe_unused]] const Secret& secret) {
  auto* const r = dynamic_cast<Request*>(&typed);
  if (!r) return {};
  std::optional<Text> body = Text();
  if constexpr (requires { Write(*r, secret); }) {
    body = Write(*r, secret);
  } else if constexpr (requires { Write(*r); }) {
    body = Write(*r);
  }
  if constexpr (requires { r->sentBody; }) {
    if (body) r->sentBody = *body;
  }
  return body;
}

template <class Request>
void ReadAny(BaseRequest& typed, const ChatReply& reply) {
  auto& r = static_cast<Request&>(typed);
  if constexpr (requires { Read(r, reply); }) {
    Read(r, reply);
  } else {
    r.replyText = reply.text;
  }
}

template <class Request>
void AddressAny(Draft& draft, const BaseRequest& typed) {
  Address(draft, static_cast<const Request&>(typed));
}

template <class Request>
constexpr ChatRow Row(const char* path, uint32_t traits = 0) {
  ChatRow row{Request::kTypedId, path, traits, WriteAny<Request>, nullptr, nullptr};
  if constexpr (requires(Draft & draft, const Request& r) { Address(draft, r); }) {
    row.address = AddressAny<Request>;
  }
  if constexpr (
      requires(Request & r, const ChatReply& reply) { Read(r, reply); } ||
      requires(Request & r) { r.replyText; }) {
    row.read = ReadAny<Request>;
  }
  return row;
}

// The tables, each in the file of its topic: of the services of messages and keys, and of the
// contact service.

extern const std::span<const ChatRow> g_historyRequests, g_pinRequests, g_threadRequests,
    g_commentRequests, g_reactionRequests, g_channelRequests, g_memberRequests, g_personalRequests,
    g_cardRequests, g_keyRequests;
extern const std::span<const ChatRow> g_buddyGroupRequests, g_profileRequests, g_vipGroupRequests,
    g_lookupRequests;

}  // namespace NV_webservice
