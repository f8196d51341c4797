// How one typed request is written and its reply read, as a row. The function that reads stands
// under the one that writes:
//
//   RequestPtr CreateConfInviteesRequest(CNVWebServiceContext& context, ConfInviteesRequest& r);
//   void ReadInvitees(ConfInviteesRequest& r, const Response& reply);
//
//   constexpr TypedRow kMeetingRequests[] = {
//       Row<CreateConfInviteesRequest>(110, FromMessage<ReadInvitees>),
//       Row<CreateHdJmakRequest>(62, FromJson<ReadHdJmak, kOnlyAfterSuccess>),
//       Row<CreateConfSubscribeRequest>(111),  // only its result counts
//   };
//
// A function that needs more than the request takes the HubCore first.
#pragma once

#include <concepts>

#include "core/hub_core.h"
#include "core/typed_requests.h"

/// What a JSON reply means that can't be read, or lacks what it needs.
constexpr int32_t kUnusableJson = ResultCode::kIncomplete;

/// Nothing in the reply matters, only that it has come.
inline void TakeTransferResult(HubCore&, BaseRequest&, Reply&) {}

/// The reply is the generic message. Its result counts, and kUnreadable when there is no message.
void ReadResult(HubCore& core, BaseRequest& typed, Reply& reply);

// What a function takes decides how it is called. Hosts may pass any request: one of another class
// is not sent, so none comes back.

template <auto Build>
struct TypedBuilder;
template <class Request, class Source, RequestPtr (*Build)(Source&, Request&)>
struct TypedBuilder<Build> {
  static RequestPtr Call(HubCore& core, BaseRequest& typed) {
    auto* const request = dynamic_cast<Request*>(&typed);
    if (!request) return nullptr;
    if constexpr (std::same_as<Source, HubCore>) {
      return Build(core, *request);
    } else {
      return Build(core.context, *request);
    }
  }
};

template <auto Read>
struct TypedReader;
template <class Request, class Result, class Body, Result (*Read)(Request&, Body&)>
struct TypedReader<Read> {
  static Result Call(HubCore&, BaseRequest& typed, Body& body) {
    return Read(static_cast<Request&>(typed), body);
  }
};
template <class Request, class Result, class Body, Result (*Read)(HubCore&, Request&, Body&)>
struct TypedReader<Read> {
  static Result Call(HubCore& core, BaseRequest& typed, Body& body) {
    return Read(core, static_cast<Request&>(typed), body);
  }
};

/// void (Request&, const Response&), asked when the server's result is 0.
template <auto Read>
void FromMessage(HubCore& core, BaseRequest& typed, Reply& reply) {
  ReadResult(core, typed, reply);
  if (typed.m_result == 0) TypedReader<Read>::Call(core, typed, *reply.Message());
}

/// The same, whatever the server's result is.
template <auto Read>
void FromAnyMessage(HubCore& core, BaseRequest& typed, Reply& reply) {
  ReadResult(core, typed, reply);
  if (const auto* const message = reply.GoodMessage()) {
    TypedReader<Read>::Call(core, typed, *message);
  }
}

/// What becomes of replies that aren't a success with a body. Without a word they are unusable.
struct JsonRule {
  bool keepsFailure = false;   // the result of the transfer stays
  bool emptyIsStatus = false;  // without a body the status is the result
  bool readsErrors = false;    // bodies that come with an error are read, too
};
constexpr JsonRule kAfterSuccess{.keepsFailure = true}, kOnlyAfterSuccess{};
constexpr JsonRule kUnlessEmpty{.emptyIsStatus = true};
constexpr JsonRule kAtAnyStatus{.emptyIsStatus = true, .readsErrors = true};

/// Whether there is something to read. If not, the result is final.
bool IsToBeRead(BaseRequest& typed, const Reply& reply, JsonRule rule);

/// int32_t (Request&, const Json::Value&) gives the result.
template <auto Read, JsonRule rule = kAfterSuccess>
void FromJson(HubCore& core, BaseRequest& typed, Reply& reply) {
  if (!IsToBeRead(typed, reply, rule)) return;
  const Json::Value* const json = reply.Json();
  typed.m_result = json ? TypedReader<Read>::Call(core, typed, *json) : kUnusableJson;
}

template <class Request>
void TellUnreadable(BaseRequest& typed, Welm::CStringT Request::*message) {
  static_cast<Request&>(typed).*message = "parse json error!";
}

/// void (Request&, const Json::Value&) only fills the request. No body at all is fine, too. Some
/// requests have a `message` for their owner that says when the body can't be read.
template <auto Read, auto message = nullptr>
void FillFromJson(HubCore& core, BaseRequest& typed, Reply& reply) {
  if (typed.m_result != 0 || reply.Body().empty()) return;
  if (const Json::Value* const json = reply.Json()) {
    TypedReader<Read>::Call(core, typed, *json);
  } else {
    typed.m_result = kUnusableJson;
    if constexpr (message != nullptr) TellUnreadable(typed, message);
  }
}

/// void (Request&, Reply&) has rules of its own.
template <auto Read>
void FromReply(HubCore& core, BaseRequest& typed, Reply& reply) {
  TypedReader<Read>::Call(core, typed, reply);
}

template <auto Build>
constexpr TypedRow Row(int32_t id, TypedRow::Reader* read = ReadResult) {
  return {id, TypedBuilder<Build>::Call, read};
}
