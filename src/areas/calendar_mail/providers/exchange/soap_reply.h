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
