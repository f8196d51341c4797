#include "qWebService/links.h"

#include <glib.h>
#include <profile.pb.h>
#include <re2/re2.h>

#include <algorithm>

#include "core/constants.h"
#include "crypto/encodings.h"
#include "httprequest/url_command.h"
#include "httprequest/url_parser.h"
#include "httprequest/url_parts.h"
#include "records/name_tag_proto.h"
#include "serialize/message_buffer.h"

using namespace NV_webservice::httprequest;

namespace {

using Text = Welm::CStringT;

bool AreEqual(const Text& a, const char* b) {
  return a.CompareNoCase(b) == 0;
}

/// Whether the path ends with "js/" and an id of 22 characters.
bool EndsWithJsId(std::string_view path) {
  constexpr std::string_view kPrefix = "js/";
  constexpr size_t kIdLength = 22;
  const auto isIdCharacter = [](char c) {
    return (c >= 'A' && c <= 'z') || (c >= '0' && c <= '9') || c == '-';
  };
  for (size_t at = path.find(kPrefix); at != path.npos; at = path.find(kPrefix, at + 1)) {
    const std::string_view id = path.substr(at + kPrefix.size(), kIdLength);
    if (id.size() < kIdLength || !std::ranges::all_of(id, isIdCharacter)) continue;
    return at + kPrefix.size() + kIdLength == path.size();
  }
  return false;
}

/// The last "page" of the query decides.
bool OpensAppTab(const Text& query) {
  bool opens = false;
  Text item;
  for (size_t next = Tokenize(query, 0, "&", item); next; next = Tokenize(query, next, "&", item)) {
    if (!item.starts_with("page=")) continue;
    std::string page;
    crypto::UrlUnescape(std::string_view(item).substr(5), page);
    opens =
        std::ranges::any_of(g_AppTabNames, [&](const char* tab) { return AreEqual(page, tab); });
  }
  return opens;
}

/// Whether the first match reaches the end of the URL. Patterns that look ahead or back are only
/// understood by the second matcher, which gives up when they take too long.
bool MatchesToTheEnd(const Text& url, const Text& pattern) {
  const re2::RE2 regex(pattern, re2::RE2::Quiet);
  if (regex.ok()) {
    re2::StringPiece match;
    return regex.Match(url, 0, url.size(), re2::RE2::UNANCHORED, &match, 1) &&
           match.end() == url.data() + url.size();
  }
  GRegex* const looking = g_regex_new(pattern.c_str(), G_REGEX_RAW, {}, nullptr);
  if (!looking) return false;
  GMatchInfo* match = nullptr;
  int end = -1;
  g_regex_match_full(looking, url.data(), gssize(url.size()), 0, {}, &match, nullptr);
  g_match_info_fetch_pos(match, 0, nullptr, &end);
  g_match_info_free(match);
  g_regex_unref(looking);
  return size_t(end) == url.size();
}

}  // namespace

std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> Links::CreateUrlCmdToolkit() {
  return std::make_unique<NV_webservice::CTLBUrlCmdTookit>(&m_core);
}

bool Links::CheckURLCommand(const Text& url) {
  NV_webservice::CTLBUrlCmdTookit toolkit(&m_core);
  Text command;
  int32_t isAccepted = 0;
  return toolkit.ParseJoinURL(url, command) && toolkit.ParseURLCommand(command, isAccepted) &&
         isAccepted;
}

bool Links::IsJsAppURL(const Text& url) {
  NV_webservice::CTLBUrlCmdTookit toolkit(&m_core);
  Text command, scheme, host, path, query;
  return toolkit.ParseJoinURL(url, command) && SplitURL(url, scheme, host, path, query) &&
         EndsWithJsId(path);
}

bool Links::GetWebLinkKind(const Text& url, int32_t& kind) {
  Text scheme, host, path, query, page;
  SplitURL(url, scheme, host, path, query);
  path.Tokenize('/', 0, page);
  page.TrimLeft();
  page.TrimRight();

  const auto is = [&](WebLinkKind found) {
    kind = found;
    return true;
  };
  if (url.empty()) return false;
  if (IsLinkHost(host)) return is(kLinkHost);
  if (AreEqual(page, "clips") && IsOnWebServer(host)) return is(kClip);
  if (AreEqual(page, "router") && IsOnWebServer(host) && OpensAppTab(query)) return is(kAppTab);
  const bool isPatternLink =
      !m_core.user.linkPattern.empty() && MatchesToTheEnd(url, m_core.user.linkPattern);
  return isPatternLink && is(kPatternLink);
}

bool Links::IsOnWebServer(const Text& host) {
  return AreEqual(WithHttps(host), m_core.GetWebAddress().c_str());
}

bool Links::IsLinkHost(const Text& host) {
  Text scheme, linkHost, path, query;
  SplitURL(m_core.linkHostURL, scheme, linkHost, path, query);
  return !linkHost.empty() && AreEqual(linkHost, host.c_str());
}

bool Links::RegexMatch(const Text& text, const Text& pattern) {
  return re2::RE2::PartialMatch(text, re2::RE2(pattern, re2::RE2::Quiet));
}

bool Links::RegexFindAll(const Text& text, const Text& pattern, std::vector<Text>& found,
                         int32_t index) {
  found.clear();
  const re2::RE2 regex(pattern, re2::RE2::Quiet);
  if (index < 0 || regex.NumberOfCapturingGroups() < index) return false;

  std::vector<re2::StringPiece> groups(size_t(index) + 1);
  size_t position = 0;
  while (regex.Match(text, position, text.size(), re2::RE2::UNANCHORED, groups.data(), index + 1)) {
    const re2::StringPiece& group = groups.back();
    if (!group.data()) return false;  // it had no part in this match
    found.push_back(std::string(group));
    const size_t end = size_t(group.end() - text.data());
    if (end <= position || end >= text.size()) break;
    position = end;
  }
  return !found.empty();
}

bool Links::ParseNameTag(const Text& bytes, NameTagInfo_s& tag) {
  tag = {};
  com::norvane::webapp::proto::NameTag message;
  if (!ParseProtoFromBuffer(message, bytes)) return false;
  FromProtoToData(message, tag);
  return true;
}

int Links::SerializeNameTag(const NameTagInfo_s& tag, Text& bytes) {
  com::norvane::webapp::proto::NameTag message;
  FromDataToProto(tag, message);
  return SerializeProtoToBuffer(message, bytes);
}

int Links::SendRawRequestSync(const Text& url, const Text* lines, int32_t count, const Text& body,
                              Text& reply) {
  constexpr int32_t kType = 15;
  if (url.empty() || (!lines && count > 0)) return 0;
  CHttpRequest request(kType, url, body.empty() ? kGet : kPost);
  for (int32_t i = 0; i < count; ++i) {
    if (!lines[i].empty() && !request.AddHeader(lines[i])) return 0;
  }
  request.SetPostData(body.data(), uint32_t(body.size()), 1, kNoContentType);
  if (!request.PerformSync()) return 0;
  reply.assign(request.GetResponseData(), request.GetResponseDataSize());
  return 1;
}
