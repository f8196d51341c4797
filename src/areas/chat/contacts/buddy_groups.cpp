// Groups of contacts, of which the host has copies that are brought up to date.
#include <algorithm>

#include "areas/chat/contacts/contact_item.h"
#include "platform/numbers.h"

namespace NV_webservice {

// What has changed since.

Json::Value WriteGroup(const UcsGroupDiffQuery& query) {
  constexpr int32_t kNamed[] = {3, 18, 19};
  Json::Value group;
  group["groupId"] = query.groupId;
  group["localSize"] = query.localSize;
  if (!query.localVersion.empty()) group["localVersion"] = query.localVersion;
  if (!query.targetVersion.empty()) group["targetVersion"] = query.targetVersion;
  if (std::ranges::find(kNamed, query.groupKind) != std::end(kNamed)) {
    group["groupType"] = 1;
    if (!query.groupName.empty()) group["groupName"] = query.groupName;
  }
  return group;
}

Text Write(const UCS_SyncBuddyGroup& r) {
  constexpr int32_t kUsualLimit = 200;
  Json::Value body;
  body["limit"] = r.limit > 0 ? r.limit : kUsualLimit;
  body["requestId"] = r.ucsRequestId;
  if (r.cursor > 0) body["cursor"] = r.cursor;
  if (r.option > 0) body["option"] = r.option;
  for (const UcsGroupDiffQuery& query : r.groups) {
    if (!query.groupId.empty()) body["groups"].append(WriteGroup(query));
  }
  return ToBody(body);
}

/// Names are "…##kind##key".
struct GroupName {
  explicit GroupName(const std::string& name) {
    constexpr std::string_view kSeparator = "##";
    const size_t last = name.rfind(kSeparator);
    if (last == name.npos) return;
    const std::string rest = name.substr(0, last);
    const size_t first = rest.rfind(kSeparator);
    if (first == rest.npos || first == 0) return;
    key = name.substr(last + kSeparator.size());
    kind = rest.substr(first + kSeparator.size());
  }
  Text key, kind;
};

bool IsKnownKind(int32_t kind) {
  constexpr int32_t kKinds[] = {-1, 0,  1,  2,  3,  4,  5,  10, 19, 20, 21, 50, 51,
                                60, 61, 70, 71, 72, 73, 74, 76, 77, 78, 83, 500};
  return std::ranges::find(kKinds, kind) != std::end(kKinds);
}

/// False for a group that the host doesn't know what to do with.
bool ReadGroup(const Json::Value& json, UcsGroupDiff& r) {
  enum Type { kChanges, kWhole };
  Take(json, {{"name", r.name}});
  const GroupName name(r.name);
  int64_t kind = 0;
  Welm::ReadNumber(name.kind, kind);
  r.kindCode = int32_t(kind);
  r.groupKey = name.key;
  if (r.groupKey.empty() || !IsKnownKind(r.kindCode)) return false;

  uint32_t type = UINT32_MAX, status = UINT32_MAX;
  Take(json, {{"version", r.version},
              {"startVersion", r.startVersion},
              {"type", type},
              {"status", status},
              {"option", r.option},
              {"fuzzy", r.fuzzy},
              {"fuzzyCount", r.fuzzyCount},
              {"diffCount", r.diffCount},
              {"memberCount", r.memberCount}});
  r.type = int32_t(type);
  r.status = int32_t(status);
  const bool isCapped = name.kind == "76";
  if (r.type == kWhole) ReadUcsContactItems(json, "items", r.members, isCapped);
  if (r.type == kChanges) {
    ReadUcsContactItems(json, "itemsAdded", r.added, isCapped);
    ReadUcsContactItems(json, "itemsModified", r.modified, isCapped);
    ReadUcsContactItems(json, "itemsRemoved", r.removed, isCapped);
  }
  return true;
}

void Read(UCS_SyncBuddyGroup& r, const ChatReply& reply) {
  if (r.m_result != 0) return;
  Take(
      reply.json,
      {{"result", r.result}, {"aboutTotalCount", r.aboutTotalCount}, {"nextCursor", r.nextCursor}});
  for (const Json::Value& group : ListOf(Member(reply.json, "groups"))) {
    UcsGroupDiff diff;
    if (ReadGroup(group, diff)) r.groupDiffs.push_back(std::move(diff));
  }
}

// One group.

Text Write(const UCS_SyncBuddyGroupAccurateCount& r) {
  return ToBody(Welm::ObjectOf({{"groupId", r.groupId}}));
}

template <class Request>
void ReadGroupResult(Request& r, const Json::Value& json) {
  uint32_t status = uint32_t(r.status);
  Take(json, {{"result", r.result}, {"status", status}});
  r.status = int32_t(status);
}

void Read(UCS_SyncBuddyGroupAccurateCount& r, const ChatReply& reply) {
  r.resultGroupId = r.groupId;
  if (r.m_result != 0) return;
  ReadGroupResult(r, reply.json);
  Take(reply.json, {{"count", r.count}});
}

Text Write(const UCS_SyncBuddyGroupMoreMember& r) {
  Json::Value body;
  body["group"]["groupId"] = r.groupId;
  body["group"]["localVersion"] = r.localVersion;
  body["lastUserId"] = r.lastUserId;
  return ToBody(body);
}

void Read(UCS_SyncBuddyGroupMoreMember& r, const ChatReply& reply) {
  r.resultGroupId = r.groupId;
  if (r.m_result != 0) return;
  ReadGroupResult(r, reply.json);
  ReadUcsContactItems(reply.json, "items", r.members);
}

constexpr ChatRow kBuddyGroupRows[] = {
    Row<UCS_SyncBuddyGroup>("/api/v1/ucs/diff"),
    Row<UCS_SyncBuddyGroupAccurateCount>("/api/v1/ucs/diff/count"),
    Row<UCS_SyncBuddyGroupMoreMember>("/api/v1/ucs/diff/members"),
};
const std::span<const ChatRow> g_buddyGroupRequests = kBuddyGroupRows;

}  // namespace NV_webservice
