// What the user keeps for himself: folders, reminders and drafts.
#include "areas/chat/chat_call.h"
#include "chat/chat_requests.h"
#include "platform/numbers.h"

namespace NV_webservice {

Text Write(const FetchPersonalFolderRequest& r) {
  // Without folders the body is still an array, [], and not null.
  Json::Value body = Json::arrayValue;
  for (const auto& [id, version] : r.folders) {
    // The version is kept as text but sent as a number. Starting from 0 gives the number a defined
    // value whatever the text holds.
    int64_t number = 0;
    Welm::ReadNumber(version, number);
    Json::Value& folder = body.append({});
    folder["folderId"] = id;
    folder["version"] = number;
  }
  return ToBody(body);
}

Text Write(const FetchReminderRequest& r) {
  Json::Value body;
  body["sessionId"] = r.conversationId;
  body["limit"] = r.limit;
  if (!r.pageCursor.empty()) body["lastValue"] = r.pageCursor;
  return ToBody(body);
}

void ReadJson(const Json::Value& json, XmsReminder& r) {
  int64_t notificationTime = 0;
  Take(json, {{"sessionId", r.conversationId},
              {"timestamp", r.messageTime},
              {"username", r.userName},
              {"reminderT", r.reminderTime},
              {"msgId", r.messageId},
              {"thread", r.thread},
              {"threadT", r.threadTime},
              {"content", r.content},
              {"note", r.note},
              {"displayT", r.displayTime},
              {"expireT", r.expiryTime},
              {"ttl", r.timeToLive},
              {"notificationT", notificationTime}});
  // A positive notification time overrides what was just read, so this must come after Take. With
  // reminderT 100, expireT 900 and notificationT 500, the reminder ends up with an expiry of 500
  // and a reminder time of 0. At zero or below, the times stay as they were sent.
  if (notificationTime <= 0) return;
  r.expiryTime = notificationTime;
  if (r.reminderTime > 0) r.reminderTime = 0;
}

void Read(FetchReminderRequest& r, const ChatReply& reply) {
  // The result starts at -1, so a reply that brings none can't pass for the result of an earlier
  // one.
  r.result = -1;
  Take(reply.json, {{"result", r.result}});
  const Json::Value& data = Member(reply.json, "data");
  if (!data.isObject()) return;
  // The paging state is cleared before it is read. A reply that leaves these members out then ends
  // the paging, instead of leaving the old cursor to be sent again. The version isn't cleared, and
  // the reminders are added to those of earlier pages.
  r.haveMore = false;
  r.nextCursor.clear();
  Take(data, {{"haveMore", r.haveMore}, {"version", r.version}, {"lastValue", r.nextCursor}});
  for (const Json::Value& item : ListOf(Member(data, "items"))) {
    // An element is added only for an object, so other items leave no blank reminder behind.
    if (item.isObject()) ReadJson(item, r.reminders.emplace_back());
  }
}

Text Write(const FetchDraftsRequest& r) {
  Json::Value body;
  body["userId"] = r.userId;
  // A limit of zero isn't sent.
  if (r.limit) body["limit"] = r.limit;
  if (!r.pageCursor.empty()) body["last_value"] = r.pageCursor;
  return ToBody(body);
}

void ReadJson(const Json::Value& json, XmsDraft& r) {
  Text type;
  Take(json, {{"user_session", r.userSession},
              {"modified_t", r.modifiedTime},
              {"create_t", r.creationTime},
              {"draft_id", r.draftId},
              {"stanza", r.stanzas},
              {"send_t", r.sendTime},
              {"type", type},
              {"status", r.status}});
  // The type comes in as text and is stored as a number, hence the detour through a local.
  Welm::ReadNumber(type, r.type);
}

void Read(FetchDraftsRequest& r, const ChatReply& reply) {
  // Without an array of drafts nothing changes, not even the result; reading reminders, by
  // contrast, always sets the result. Past this point the old result, version and cursor are
  // cleared first, so nothing of an earlier page survives in a field that the reply omits.
  if (!Member(reply.json, "data").isArray()) return;
  r.result = r.version = 0;
  r.haveMore = false;
  r.nextCursor.clear();
  Take(reply.json, {{"result", r.result},
                    {"haveMore", r.haveMore},
                    {"lastValue", r.nextCursor},
                    {"version", r.version},
                    {"data", r.drafts}});
}

constexpr ChatRow kPersonalRows[] = {
    Row<FetchPersonalFolderRequest>("/xms/user/folders", kZipped | kWaitsForSession),
    Row<FetchReminderRequest>("/xms/reminder/fetch", kQuiet | kWaitsForSession),
    Row<FetchDraftsRequest>("/xms/drafts/fetch/userid", kZipped),
};
const std::span<const ChatRow> g_personalRequests = kPersonalRows;

}  // namespace NV_webservice
