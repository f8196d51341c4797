// Replies whose body is the answer as it stands.
#pragma once

#include "core/reply.h"
#include "requests/typed_row.h"

template <class>
struct OwnerOf;
template <class Request, class Text>
struct OwnerOf<Text Request::*> {
  using Type = Request;
};

/// FromReply<KeepBody<&EventPullRequest::m_reply>>: an empty body is unusable.
template <auto member, class Request = typename OwnerOf<decltype(member)>::Type>
void KeepBody(Request& r, Reply& reply) {
  if (reply.Body().empty()) {
    r.m_result = kUnusableJson;
  } else if (r.m_result == 0) {
    r.*member = reply.Body();
  }
}
