#include "httprequest/url_command.h"

#include <algorithm>
#include <cctype>
#include <cstdlib>
#include <vector>

#include "crypto/encodings.h"
#include "httprequest/url_parser.h"
#include "httprequest/url_parts.h"
#include "platform/deployment.h"
#include "platform/numbers.h"

namespace NV_webservice {
namespace {

using httprequest::SplitURL;
using httprequest::Tokenize;

constexpr int64_t kUsualOption = 6;

struct JoinValues {
  int64_t option = kUsualOption;
  int64_t number = 0;
  Welm::CStringT password;
};

struct Parts {
  explicit Parts(const Welm::CStringT& url) { SplitURL(url, scheme, host, path, query); }
  Welm::CStringT scheme, host, path, query;
};

/// The first web address in a text, up to where a line, a word or a tag ends.
Welm::CStringT FindLink(const Welm::CStringT& text) {
  Welm::CStringT lower = text;
  Welm::welm_astr_lwr(lower);
  size_t start = lower.find("http://");
  if (start == text.npos) start = lower.find("https://");
  if (start == text.npos) return {};
  constexpr std::string_view kEnds("\0\n\r\t \"<>", 8);
  const size_t end = std::min(text.find_first_of(kEnds, start), text.find("](", start));
  return text.substr(start, end - start);
}

/// Links name the meeting at their end: https://w.example/j/123 or https://w.example/pac/…/123
struct LinkEnd {
  explicit LinkEnd(const Welm::CStringT& link) {
    const size_t slash = link.rfind('/');
    const size_t mark = link.find('?');
    if (mark != link.npos && mark < slash + 2) return;
    number = link.substr(slash + 1, mark - slash - 1);
    if (mark != link.npos) query = link.substr(mark + 1);
    // The text may go on right behind them.
    number.resize(std::min(number.find_first_not_of("0123456789"), number.size()));
    query.resize(std::min(query.find('#'), query.size()));
    // Inside a password both may stand as they are: browsers and pages don't escape them.
    const auto goesOn = [](char next) { return isalnum(uint8_t(next)) || next == '%'; };
    size_t end = query.rfind('=');
    do {
      end = query.find_first_of("),", end + 1);
    } while (end < query.size() && goesOn(query[end + 1]));
    query.resize(std::min(end, query.size()));

    Welm::CStringT firstFolder;
    Parts(link).path.Tokenize('/', 0, firstFolder);
    isMeeting = std::string_view(link).substr(0, slash).ends_with("/j") || firstFolder == "pac";
  }
  Welm::CStringT number, query;
  bool isMeeting = false;
};

/// Option and password count only at the end of a link, and nothing counts after "t". Links that
/// are under way rely on both.
void ReadQuery(const Welm::CStringT& query, JoinValues& values, Welm::CStringT& t) {
  size_t keyStart = 0;
  while (true) {
    const size_t equals = query.find('=', keyStart);
    if (equals == query.npos) return;
    const std::string_view key = std::string_view(query).substr(keyStart, equals - keyStart);
    const size_t end = query.find('&', equals + 1);
    const Welm::CStringT value = query.substr(equals + 1, end - equals - 1);

    if (key == "t") {
      t = value;
      return;
    }
    if (end == query.npos) {
      if (key == "o") Welm::ReadNumber(value, values.option);
      if (key == "pwd") crypto::UrlUnescape(value, values.password);
      return;
    }
    keyStart = end + 1;
  }
}

}  // namespace

int32_t CTLBUrlCmdTookit::ParseJoinURL(const Welm::CStringT& text, Welm::CStringT& t) {
  const Welm::CStringT link = FindLink(text);
  if (!m_hub || link.empty()) return 0;

  JoinValues values;
  const bool isOwn = IsOwnLink(link);
  if (isOwn) {
    t.clear();
    const LinkEnd end(link);
    if (end.isMeeting) Welm::ReadNumber(end.number, values.number);
    ReadQuery(end.query, values, t);
  }
  SetOption(values.option);
  SetMeetingNumber(values.number);
  SetPassword(values.password);
  return isOwn;
}

bool CTLBUrlCmdTookit::IsOwnLink(const Welm::CStringT& link) const {
  const Welm::CStringT webAddress = m_hub->GetWebAddress();
  const Welm::CStringT host = Parts(link).host;
  if (webAddress.empty() || host.empty()) return false;
  return IsHostInDomain(host, webAddress) ||
         std::ranges::any_of(m_hub->GetOwnOrigins(), [&](const Welm::CStringT& origin) {
           return IsHostInDomain(host, origin);
         });
}

int32_t CTLBUrlCmdTookit::BuildJoinURL(Welm::CStringT& url) {
  if (!m_commandFlag || !m_hub) return 0;
  url = m_hub->GetWebAddress() + "/j/" + std::to_string(m_meetingNumber);
  if (!m_password.empty()) url += "?pwd=" + crypto::UrlEscape(m_password);
  return 1;
}

int32_t CTLBUrlCmdTookit::BuildJoinURLForNumber(int64_t number, int32_t, Welm::CStringT& url,
                                                int32_t webClient) {
  if (number == 0 || !m_hub) return 0;
  url = m_hub->GetWebAddress() + (webClient ? "/wc/join/" : "/j/") + std::to_string(number);
  SetMeetingNumber(number);
  return 1;
}

int32_t CTLBUrlCmdTookit::ParseURLCommand(const Welm::CStringT& command, int32_t& accepted) {
  if (command.empty()) {
    SetCommandFlag(1);
    accepted = m_meetingNumber != 0;
    return accepted;
  }

  Welm::CStringT text, piece;
  crypto::FromBase64(command, text);
  std::vector<Welm::CStringT> values;
  for (size_t next = 0; (next = Tokenize(text, next, "&", piece));) values.push_back(piece);

  const size_t count = values.size();
  if (count > 1) SetText1(values[1]);
  if (count > 2) SetText3(values[2]);
  if (count > 3) SetText4(values[3]);
  if (count > 4) Welm::ReadNumber(values[4], m_option);
  if (count > 5) SetCommandFlag(int32_t(atol(values[5].c_str())));
  if (count > 6) SetPassword(values[6]);
  if (count > 9) Welm::ReadNumber(values[9], m_meetingNumber);
  accepted = m_commandFlag != 0;
  return 1;
}

Welm::CStringT CTLBUrlCmdTookit::ChatAddress(const Welm::CStringT& id) const {
  if (m_rawChatIds || id.empty() || id.find('@') != id.npos) return id;
  return "-" + id + "@" + Welm::DeploymentText("domains", "chat");
}

bool IsHostInDomain(const Welm::CStringT& host, const Welm::CStringT& domain) {
  Welm::CStringT scheme, name, path, query;
  if (!SplitURL(domain, scheme, name, path, query)) name = domain;
  if (httprequest::IsSameOrBelow(host, name)) return true;

  // The same company's sites under two endings, such as a.name.us and a.name.de.
  const std::vector<Welm::CStringT> endings = Welm::DeploymentList("domains", "twin_endings");
  if (endings.size() != 2 || !name.ends_with(endings[0])) return false;
  name.replace(name.size() - endings[0].size(), endings[0].size(), endings[1]);
  return httprequest::IsSameOrBelow(host, name);
}

}  // namespace NV_webservice
