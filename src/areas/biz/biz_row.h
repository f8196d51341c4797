// How one call of the business services is written and its reply read, as a row. The function that
// reads stands under the one that writes:
//
//   RequestPtr AskHuddleExists(HubCore& core, const qHuddleExistsRequestEntity& r);
//   void ReadHuddleExists(qHuddleExistsRequestEntity& r, const Json::Value& reply);
//
//   constexpr BizRow kRows[] = {
//       Row<AskHuddleExists, ReadHuddleExists>(BizOperation::HuddleExists),
//       Row<AskUpdateSetting>(BizOperation::UpdateAISettingToWeb),  // only success counts
//   };
//
// What the second function takes decides how the reply is parsed: JSON, a message, std::string (the
// body as it came), or Reply for rules of its own. A record with m_trackingId gets the server's.
//
// What comes of replies that aren't as they should be:
//
//                     | JSON                                | message
//   another status    | not read, but for kReadsFailures    | the same
//   no body           | not read; kNeedsBody: unreadable    | unreadable; kReadsFailures: not read
//   an unreadable one | result 6, no success                | the same
#pragma once

#include <json/value.h>

#include <span>
#include <type_traits>

#include "biz/web_services.h"
#include "core/hub_core.h"
#include "requests/draft.h"
#include "serialize/message_buffer.h"

enum BizWords : int32_t {
  kPlainly = 0,
  kRaces = 1,           // over all ways; the common headers are the client's matter then
  kRacesProxy = 2,      // the same without the other region
  kNoSessionCheck = 4,  // a reply that asks for another session id counts like any other
  kOwnResult = 8,       // the server's result isn't the record's
  kReadsFailures = 16,  // whatever the status is
  kNeedsBody = 32,      // no body at all counts as an unreadable one
  kLeavesAgent = 64,    // the call isn't ended with its agent
};

struct BizRow {
  using Record = NV_webservice::CallbackableEntity;

  BizOperation operation;
  RequestPtr (*write)(HubCore&, Record&);
  int32_t (*read)(Record&, Reply&, int32_t words);  // the server's result
  int32_t words;
};

// Three ways to begin. Whoever asks is told to the product's own servers only.

constexpr int32_t kMeetingServer = 6;
Draft ToWebServer(HubCore& core, Draft::HttpMethod method, std::string_view path,
                  int32_t serviceKind = 0);
/// Refuses an empty address and that of a stranger.
Draft ToOwnDomain(HubCore& core, Draft::HttpMethod method, const Welm::CStringT& domain,
                  std::string_view path = {});
/// Over https; the server learns the user's languages.
Draft ToAnyDomain(HubCore& core, Draft::HttpMethod method, const Welm::CStringT& domain,
                  std::string_view path = {});
/// The same for an address that may be in the clear.
Draft ToAnyURL(HubCore& core, Draft::HttpMethod method, const Welm::CStringT& url);

inline const char* TrueOrFalse(bool value) {
  return value ? "true" : "false";
}

template <auto Write>
struct BizWriter;
template <class Entity, RequestPtr (*Write)(HubCore&, Entity&)>
struct BizWriter<Write> {
  /// A record of another class is not sent, so none comes back.
  static RequestPtr Call(HubCore& core, BizRow::Record& record) {
    auto* const own = dynamic_cast<Entity*>(&record);
    RequestPtr request = own ? Write(core, *own) : nullptr;
    if constexpr (requires { own->m_trackingId; }) {
      if (request) request->EnableResponseHeaders();
    }
    return request;
  }
};

void SetUnreadable(BizRow::Record& record);

template <class Entity>
void TakeTrackingId(Entity& record, const Reply& reply) {
  if constexpr (requires { record.m_trackingId; }) {
    reply.Request().GetResponseHeader("x-qm-trackingid", record.m_trackingId);
  }
}

/// Messages name their result in two ways.
template <class Message>
int32_t TakeResult(const Message& message, BizRow::Record& record, int32_t words) {
  if (words & kOwnResult) return 0;
  if constexpr (requires { message.has_result(); }) {
    if (message.has_result()) record.m_resultCode = message.result();
    return message.result();
  } else {
    if (message.has_error_code()) record.m_resultCode = message.error_code();
    return message.error_code();
  }
}

template <auto Read>
struct BizReader;
template <class Entity, class Body, void (*Read)(Entity&, Body&)>
struct BizReader<Read> {
  static int32_t Call(BizRow::Record& record, Reply& reply, int32_t words) {
    auto& own = static_cast<Entity&>(record);
    if (!record.m_success && !(words & kReadsFailures)) return 0;
    if constexpr (std::is_same_v<Body, Reply>) {
      Read(own, reply);
      return 0;
    } else {
      return Parse(own, reply, words);
    }
  }

 private:
  static int32_t Parse(Entity& record, Reply& reply, int32_t words) {
    using Parsed = std::remove_const_t<Body>;
    const bool isEmpty = reply.Body().empty();
    int32_t result = 0;
    if constexpr (std::is_same_v<Parsed, std::string>) {
      if (!isEmpty) Read(record, std::string(reply.Body()));
    } else if constexpr (std::is_same_v<Parsed, Json::Value>) {
      const Json::Value* const json = reply.Json();
      if (json) {
        Read(record, json->isObject() ? *json : Json::Value(Json::objectValue));
      } else if (!isEmpty || words & kNeedsBody) {
        return SetUnreadable(record), 0;
      }
    } else {
      Parsed message;
      if (isEmpty && words & kReadsFailures) return 0;
      if (!ParseProtoFromBuffer(message, reply.Body())) return SetUnreadable(record), 0;
      result = TakeResult(message, record, words);
      Read(record, message);
    }
    TakeTrackingId(record, reply);
    return result;
  }
};

template <auto Write>
struct OnlySuccess;
template <class Entity, RequestPtr (*Write)(HubCore&, Entity&)>
struct OnlySuccess<Write> {
  static int32_t Call(BizRow::Record& record, Reply& reply, int32_t) {
    if (record.m_success) TakeTrackingId(static_cast<std::remove_const_t<Entity>&>(record), reply);
    return 0;
  }
};

template <auto Write>
constexpr BizRow Row(BizOperation operation, int32_t words = kPlainly) {
  return {operation, BizWriter<Write>::Call, OnlySuccess<Write>::Call, words};
}
template <auto Write, auto Read>
constexpr BizRow Row(BizOperation operation, int32_t words = kPlainly) {
  return {operation, BizWriter<Write>::Call, BizReader<Read>::Call, words};
}

/// For a reply whose result is all that counts.
template <class Entity>
void ReadResult(Entity&, const com::norvane::webapp::proto::Response&) {}

// The rows of each topic.
extern const std::span<const BizRow> g_clipCalls, g_timeCalls, g_huddleCalls, g_peopleCalls,
    g_settingCalls, g_assistantCalls, g_imageCalls, g_documentCalls, g_fileCalls, g_toggleCalls,
    g_noticeCalls, g_choiceCalls, g_roomCalls, g_recommendationCalls, g_deviceCalls, g_pluginCalls,
    g_securityCalls, g_reportCalls;
