#include "areas/calendar_mail/json_parts.h"

#include "platform/json.h"

void SetTexts(Json::Value& json, std::initializer_list<JsonText> texts) {
  for (const auto& [name, text] : texts) {
    if (!text.empty()) json[name] = text;
  }
}

Json::Value Moment(const Welm::CStringT& time, const Welm::CStringT& zone) {
  return Welm::ObjectOf({{"dateTime", time}, {"timeZone", zone}});
}
