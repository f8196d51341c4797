#include "areas/chat/contacts/contact_item.h"

#include <algorithm>

namespace NV_webservice {
namespace {

/// Of these, the phone number is a list, written as JSON. False when it isn't.
bool ReadPhones(UcsContactItem& item) {
  constexpr int32_t kTypes[] = {10, 33, 34};
  if (std::ranges::find(kTypes, item.type) == std::end(kTypes)) return true;
  Json::Value phones;
  if (!Welm::ParseJson(item.phoneNumber, phones)) return false;
  for (const Json::Value& phone : ListOf(phones)) {
    UcsItemPhone& read = item.phones.emplace_back();
    Take(phone, {{"label", read.label}, {"number", read.number}});
    std::erase(read.number, ' ');
  }
  return true;
}

bool IsOne(const Json::Value& flag) {
  return flag.isString() && flag.asString() == "1";
}

UcsContactItem ReadItem(const Json::Value& json, bool isRemoved) {
  UcsContactItem item;
  uint32_t type = 0;
  Take(json, {{"jid", item.jid},
              {"userId", item.userId},
              {"accountId", item.accountId},
              {"name", item.name},
              {"email", item.email},
              {"fname", item.firstName},
              {"lname", item.lastName},
              {"phoneno", item.phoneNumber},
              {"sip", item.sipAddress},
              {"pbx", item.pbx},
              {"type", type}});
  item.type = int32_t(type);
  if (!ReadPhones(item)) return item;
  Take(json, {{"cmd", item.command},
              {"pic_url", item.pictureUrl},
              {"introduction", item.introduction},
              {"extension", item.extension},
              {"signature", item.signature},
              {"company", item.company}});
  item.isBlocked = isRemoved && IsOne(Member(json, "blocked"));
  item.isTerminated = isRemoved && IsOne(Member(json, "terminate"));
  return item;
}

}  // namespace

void ReadUcsContactItems(const Json::Value& json, const char* list,
                         std::vector<UcsContactItem>& items, bool isCapped) {
  constexpr size_t kMost = 1001;
  const bool isRemoved = std::string_view(list) == "itemsRemoved";
  const Json::Value& elements = ListOf(Member(json, list));
  const size_t count = isCapped ? std::min<size_t>(elements.size(), kMost) : elements.size();
  items.reserve(items.size() + count);
  for (size_t i = 0; i < count; ++i) {
    items.push_back(ReadItem(elements[Json::ArrayIndex(i)], isRemoved));
  }
}

}  // namespace NV_webservice
