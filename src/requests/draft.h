// How the module writes a request: one chain that begins with the method and ends with Finish.
//
//   return Post(context, context.GetWebServerURL(6), "conf/invitees")
//       .Param("mn", r.mn).ParamIfSet("tk", r.tk).Version().Finish();
//
//   return Get(context, r.server, "userfiles", kFileList)
//       .Segment(r.folder).Query("name", Escaped(r.name)).Finish();
//
// Texts from outside stay where they are put: none can leave its path segment, its query value or
// its header. A request that can't go out as it was meant is none: Finish gives null when there is
// no server, when a needed text is empty, when a header or the body was refused, and when nobody is
// signed in to answer for the request.
//
// Only servers that may know the user learn who asks; see context.h. In the clear, where others
// read along, secrets, cookies, logins and most headers stay at home.
#pragma once

#include <concepts>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "core/context.h"
#include "core/typed_requests.h"
#include "httprequest/http_request.h"
#include "httprequest/request_types.h"
#include "httprequest/url_parts.h"

namespace google::protobuf {
class MessageLite;
}

/// A number to be written in decimal. Truth values are written in several ways, so say which.
template <class T>
concept DecimalNumber = std::integral<T> && !std::same_as<T, bool>;

/// A text for a URL that keeps only letters, digits and "-._~". A text without this keeps all
/// characters that are harmless in its place, so that ids stay as they are.
struct Escaped {
  explicit Escaped(std::string_view text);
  Welm::CStringT text;
};

/// A text that its owner may have escaped already: his escapes stay, too.
struct AsGiven {
  explicit AsGiven(std::string_view given) : text(given) {}
  std::string_view text;
};

/// For a query value that stands inside a form.
Welm::CStringT QueryValueOf(const AsGiven& given);

class Draft {
 public:
  using ConnectionPolicy = NV_webservice::httprequest::ConnectionPolicy;
  using HttpBodyType = NV_webservice::httprequest::HttpBodyType;
  using HttpMethod = NV_webservice::httprequest::HttpMethod;

  Draft(CNVWebServiceContext& context, HttpMethod method, const Welm::CStringT& server,
        std::string_view path, int32_t type);

  /// An empty text refuses the request.
  Draft& Needs(std::string_view text) { return RefuseIf(text.empty()); }
  Draft& Needs(const std::same_as<Welm::CSensitiveStringT> auto& secret) {
    return RefuseIf(secret.IsEmpty() || !IsPrivate());
  }
  /// A secret that the request is all about, if it has one. In the clear, that refuses it.
  Draft& Carries(const Welm::CSensitiveStringT& secret) {
    return RefuseIf(!secret.IsEmpty() && !IsPrivate());
  }
  /// Any other secret, for the address or a body. In the clear it stays at home: an empty text.
  Welm::CStringT Reveal(const Welm::CSensitiveStringT& secret) const {
    return IsPrivate() ? secret.Reveal() : Welm::CStringT();
  }
  Draft& RefuseIf(bool refused);
  /// In place of the one that the draft began with.
  Draft& Method(HttpMethod method);

  // The address goes on behind the path: segments first, then the query.

  /// Another path behind the first, as it stands. Never a text from outside.
  Draft& Path(std::string_view path);
  /// A whole address, as a server has given it, in place of all so far.
  Draft& Link(const Welm::CStringT& url);

  /// An empty text refuses the request, since it would name something else.
  Draft& Segment(std::string_view text);
  Draft& Segment(const Escaped& text);
  Draft& Segment(const AsGiven& text);
  Draft& Segment(DecimalNumber auto number) { return Segment(std::to_string(number)); }
  /// For a path that stands inside a body. What can't be a segment refuses the request here, too,
  /// but for an empty text.
  Welm::CStringT SegmentOf(const AsGiven& text);

  Draft& Query(std::string_view name, std::string_view value);
  Draft& Query(std::string_view name, const Escaped& value);
  Draft& Query(std::string_view name, const AsGiven& value);
  Draft& Query(std::string_view name, DecimalNumber auto number) {
    return Query(name, std::to_string(number));
  }
  /// "cv", the version of the client, where a form can't carry it.
  Draft& VersionQuery();

  // The parameters of a form. Empty texts are not sent.

  Draft& Param(const char* name, const Welm::CStringT& value);
  Draft& Param(const char* name, const std::same_as<Welm::CSensitiveStringT> auto& secret) {
    return IsPrivate() ? Param(name, secret.Reveal()) : *this;
  }
  Draft& Param(const char* name, DecimalNumber auto number) {
    return Param(name, Welm::CStringT(std::to_string(number)));
  }
  Draft& ParamIfSet(const char* name, const Welm::CStringT& value) { return Param(name, value); }
  /// A number that is not 0.
  Draft& ParamIfSet(const char* name, DecimalNumber auto number) {
    return number ? Param(name, number) : *this;
  }
  /// "cv", the version of the client.
  Draft& Version();
  /// Sealed under the session key that the common headers bring.
  Draft& Secret(const char* name, Welm::CSensitiveStringT secret);

  // Any other body. An empty one is none.

  Draft& Json(const ::Json::Value& json);
  Draft& Proto(const google::protobuf::MessageLite& message);
  Draft& Body(std::string_view bytes, HttpBodyType type);

  // Files, as parts of a form. A part that lacks something refuses the request.

  Draft& FormFile(const Welm::CStringT& name, const Welm::CStringT& path,
                  const Welm::CStringT& contentType);
  Draft& FormBytes(const Welm::CStringT& name, const Welm::CStringT& fileName,
                   const Welm::CStringT& contentType, std::string_view bytes);
  /// Named "file"; an empty path adds nothing.
  Draft& UploadFile(const Welm::CStringT& path);
  /// Else they don't leave beside uploaded files.
  Draft& ParamsBesideFiles();

  // Headers.

  Draft& Header(const Welm::CStringT& name, const Welm::CStringT& value);
  Draft& HeaderIfSet(const Welm::CStringT& name, const Welm::CStringT& value) {
    return value.empty() ? *this : Header(name, value);
  }
  Draft& HeaderIfSet(const Welm::CStringT& name,
                     const std::same_as<Welm::CSensitiveStringT> auto& secret) {
    return HeaderIfSet(name, secret.Reveal());
  }
  /// A number that is not 0.
  Draft& HeaderIfSet(const Welm::CStringT& name, DecimalNumber auto number) {
    return number ? Header(name, std::to_string(number)) : *this;
  }
  Draft& HeaderLine(const Welm::CStringT& line);
  Draft& VersionHeader();
  /// The request's own id, by which servers and their logs know it.
  Draft& TrackingHeader();
  /// "Authorization: Bearer …", which redirects don't take to other servers.
  Draft& Bearer(const Welm::CStringT& token);
  /// With its value escaped.
  Draft& Cookie(const Welm::CStringT& name, std::string_view value);
  /// As it stands, for servers that don't unescape it. One with a ";" refuses the request.
  Draft& Cookie(const Welm::CStringT& name, const AsGiven& value);
  Draft& CookieIfSet(const Welm::CStringT& name, std::string_view value) {
    return value.empty() ? *this : Cookie(name, value);
  }
  /// In place of the client's own name; an empty one changes nothing.
  Draft& UserAgent(const Welm::CStringT& agent);

  /// The common headers are written in this way in place of the usual one.
  Draft& Common(const HeaderChoice& choice);
  /// For servers of others, which need none.
  Draft& NoCommonHeaders();

  /// What the context adds only to some requests, such as the versions of its keys.
  Draft& With(void (CNVWebServiceContext::*add)(NV_webservice::httprequest::CHttpRequest&));

  // What the request is known by.

  Draft& Id(const Welm::CStringT& id);
  Draft& TypedId(int32_t id);
  /// For whoever reads the reply, who gets it with `Kept`; see classic_call.h.
  template <class Record>
  Draft& Keep(Record record) {
    m_request->SetUserData(std::make_shared<const Record>(std::move(record)));
    return *this;
  }

  // The way there and back.

  Draft& Policy(const ConnectionPolicy& policy = ConnectionPolicy::ForBuilders());
  Draft& Gzip();
  Draft& ReplyHeaders();
  Draft& ReplyOfAnySize();
  /// Not even its size is worth a line in the log.
  Draft& QuietReply();
  /// The reply goes into that file. `option` not 0: under another name when that can't be replaced.
  Draft& ToFile(const Welm::CStringT& path, int32_t option,
                const NV_webservice::httprequest::ResponseOptions& options);
  /// The transfer ends when its owner gives up on the request.
  Draft& EndsWithOwner();
  Draft& FreshConnection();
  /// "host:port:address": where the host is to be found.
  Draft& Resolve(const Welm::CStringT& entry);
  Draft& NoRedirects();
  /// Business calls are given up after 30 seconds. Fewer change nothing.
  Draft& GiveUpAfter(int32_t seconds);
  /// However long it takes, as long as something moves. So it is with all downloads to files.
  Draft& NeverGiveUp();
  /// It is held back that long first.
  Draft& After(int32_t milliseconds);

  /// For what only few requests need.
  NV_webservice::httprequest::CHttpRequest& Request() { return *m_request; }

  RequestPtr Finish();

 private:
  bool IsPrivate() const { return NV_webservice::httprequest::IsHttps(m_url); }
  Draft& AddSegment(std::string_view escaped);
  Draft& AddQuery(std::string_view name, std::string_view escaped);

  CNVWebServiceContext& m_context;
  Welm::CStringT m_url;
  RequestPtr m_request;
  std::vector<std::pair<const char*, Welm::CSensitiveStringT>> m_secrets;
  HeaderChoice m_common;
  bool m_hasCommonHeaders = true;
  bool m_isRefused;
};

/// The server is one of the context's addresses, one of the constants or the request's own. `type`
/// decides who reads the reply.
inline Draft Get(CNVWebServiceContext& context, const Welm::CStringT& server, std::string_view path,
                 int32_t type = NV_webservice::httprequest::kTypedRequest) {
  return {context, NV_webservice::httprequest::kGet, server, path, type};
}
inline Draft Post(CNVWebServiceContext& context, const Welm::CStringT& server,
                  std::string_view path, int32_t type = NV_webservice::httprequest::kTypedRequest) {
  return {context, NV_webservice::httprequest::kPost, server, path, type};
}
/// To the usual web server.
inline Draft Post(CNVWebServiceContext& context, std::string_view path,
                  int32_t type = NV_webservice::httprequest::kTypedRequest) {
  return Post(context, context.GetWebServerURL(), path, type);
}
inline Draft Put(CNVWebServiceContext& context, const Welm::CStringT& server, std::string_view path,
                 int32_t type = NV_webservice::httprequest::kTypedRequest) {
  return {context, NV_webservice::httprequest::kPut, server, path, type};
}
inline Draft Patch(CNVWebServiceContext& context, const Welm::CStringT& server,
                   std::string_view path,
                   int32_t type = NV_webservice::httprequest::kTypedRequest) {
  return {context, NV_webservice::httprequest::kPatch, server, path, type};
}
inline Draft Delete(CNVWebServiceContext& context, const Welm::CStringT& server,
                    std::string_view path,
                    int32_t type = NV_webservice::httprequest::kTypedRequest) {
  return {context, NV_webservice::httprequest::kDelete, server, path, type};
}
