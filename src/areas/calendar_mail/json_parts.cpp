#include "areas/calendar_mail/json_parts.h"

void SetTexts(Json::Value& json, std::initializer_list<JsonText> texts) {
  for (const auto& [name, text] : texts) {
    if (!text.empty()) json[name] = text;
  }
}

Json::Value ListOf(const std::vector<Welm::CStringT>& texts) {
  Json::Value list(Json::arrayValue);
  for (const Welm::CStringT& text : texts) list.append(text);
  return list;
}

Json::Value Moment(const Welm::CStringT& time, const Welm::CStringT& zone) {
  Json::Value moment;
  moment["dateTime"] = time;
  moment["timeZone"] = zone;
  return moment;
}
