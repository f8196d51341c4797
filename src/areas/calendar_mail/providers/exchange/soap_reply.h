// Replies of Exchange. Elements go by the names and prefixes that it uses, a path by several of
// them:
//
//   const SoapReply soap(reply.Body());
//   for (const XmlElement* answer : FindAll(soap.Answers("GetItem"), "m:GetItemResponseMessage")) {
//     event.m_subject = TextOf(Find(answer, "m:Items/t:CalendarItem/t:Subject"));
//   }
#pragma once

#include <tinyxml2.h>

#include <string_view>
#include <vector>

#include "areas/calendar_mail/exchange_text.h"
#include "core/reply.h"
#include "result_codes.h"

using XmlElement = tinyxml2::XMLElement;

/// The first one of that path. Null when there is none; then nothing is found below it.
const XmlElement* Find(const XmlElement* from, std::string_view path);
std::vector<const XmlElement*> FindAll(const XmlElement* from, std::string_view path);

Welm::CStringT TextOf(const XmlElement* element);
Welm::CStringT AttributeOf(const XmlElement* element, const char* name);

class SoapReply {
 public:
  explicit SoapReply(std::string_view text);

  /// Below it stands an answer for each item that was asked for.
  const XmlElement* Answers(const char* operation) const;
  /// The first of them.
  const XmlElement* Answer(const char* operation) const;
  const XmlElement* Fault() const;
  /// 0.0 when the reply doesn't tell.
  ExchangeVersion ServerVersion() const;

 private:
  const XmlElement* Part(const char* name) const;

  tinyxml2::XMLDocument m_document;
};

// What replies say apart from their text.

constexpr int32_t kUnauthorizedStatus = 401;

/// Problems with a company's own server aren't those of the network, so nobody looks for them.
inline NV_webservice::httprequest::ConnectionPolicy ExchangePolicy() {
  return {.proxyAuthPolicy = 1, .skipProxyProblemCheck = 1};
}

inline int32_t CodeOfTransfer(const Reply& reply) {
  return reply.HasFailed() ? ResultCode::kNoReply : int32_t(reply.Request().GetErrorCode());
}

/// 0: there is a text to read. Only reading the calendar has a code of its own for a refused login.
int32_t CodeOfCalendar(const Reply& reply, bool tellsRefusal = false);
constexpr bool kTellsRefusal = true;

int32_t ItemTypeNamed(const Welm::CStringT& name);
