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

enum class EmptyBody { IsFine, IsUnusable };

/// FromReply<KeepBody<&EventPullRequest::m_reply, EmptyBody::IsUnusable>>. That of an error isn't
/// kept.
template <auto member, EmptyBody empty = EmptyBody::IsFine,
          class Request = typename OwnerOf<decltype(member)>::Type>
void KeepBody(Request& r, Reply& reply) {
  if (empty == EmptyBody::IsUnusable && reply.Body().empty()) r.m_result = kUnusableJson;
  if (r.m_result == 0) r.*member = reply.Body();
}
