// How an app is started, and what it learns of the place where that happens.
#include "areas/marketplace/rows.h"
#include "core/kept_header.h"
#include "crypto/encodings.h"

using Text = Welm::CStringT;

namespace {

enum LaunchSource : int32_t { kTracked = 7, kFromWeb = 13, kFromPage = 16 };

const char* PathOf(int32_t launchSource) {
  constexpr int32_t kAgain[] = {kTracked, 12, 14};
  const bool isAgain = std::ranges::find(kAgain, launchSource) != std::end(kAgain);
  return isAgain ? "quroapp/v1/relaunch" : "quroapp/v1/launch";
}

const char* LaunchTypeOf(int32_t launchSource) {
  if (launchSource == kFromWeb) return "WEB";
  return launchSource == kFromPage ? "QUICK_LAUNCH_OFF_WEB_PAGE" : "NATIVE";
}

/// A room system that hands its app over shows its own id.
Text DeviceOf(CMarketplace& client, const Draft& draft, const MarketplaceQappLaunch& r) {
  const auto ofRoom = r.m_extraHeaders.find("QM-CID");
  if (r.m_isRoom && ofRoom != r.m_extraHeaders.end()) return draft.Reveal(ofRoom->second);
  return client.ForServerOf(r, crypto::UrlEscape(client.Context().GetClientGUID()));
}

Json::Value RoomOf(const MarketplaceQappLaunch& r) {
  Json::Value room;
  if (r.m_isRoom) {
    room["type"] = r.m_roomInMeeting ? "inMeeting" : "inMainClient";
    room["room_id"] = r.m_roomId;
    room["is_transfer_quro_room"] = true;
  } else if (r.m_contextKind == r.kDigitalSignage) {
    room["type"] = "inDigitalSignage";
  }
  return room;
}

Json::Value ChatOf(const MarketplaceQappLaunch& r) {
  Json::Value chat;
  const Text type = ChatTypeOf(r.m_contextKind);
  if (type.empty()) return chat;
  chat["type"] = type;
  PutIfSet(chat, "session_id", r.m_chatSessionId);
  PutIfSet(chat, "message_id", r.m_chatMessageId);
  PutIfSet(chat, "thread_id", r.m_chatThreadId);
  PutIfSet(chat, "open_from", r.m_openFrom);
  PutIfSet(chat, "action_id", r.m_actionId);
  PutIfSet(chat, "trigger_id", r.m_triggerId);
  PutIfSet(chat, "message_hash", r.m_messageHash);
  PutIfSet(chat, "bot_message_id", r.m_botMessageId);
  PutIfSet(chat, "phone_sms_extension", r.m_phoneSmsExtension);
  return chat;
}

Json::Value BodyOf(CMarketplace& client, const Draft& draft, const MarketplaceQappLaunch& r) {
  Json::Value body;
  body["device_id"] = DeviceOf(client, draft, r);
  body["client_id"] = r.m_appClientId;
  body["context"] = r.m_launchContext;
  PutIfSet(body, "action", r.m_action);
  PutIfSet(body, "type", r.m_launchKind);
  PutIfSet(body, "meeting_number", r.m_meetingNumber);
  PutIfSet(body, "target_url", r.m_targetUrl);
  PutIfSet(body, "invitation_id", r.m_invitationId);
  PutIfSet(body, "attendee_token", draft.Reveal(r.m_attendeeToken));
  if (r.m_launchSource == kTracked) PutIfSet(body, "launch_tracking_id", r.m_launchTrackingId);
  PutIfSet(body, "theme_mode", r.m_themeMode);
  body["launch_type"] = LaunchTypeOf(r.m_launchSource);

  if (const Json::Value room = RoomOf(r); !room.empty()) body["quroroom_context"] = room;
  if (const Json::Value chat = ChatOf(r); !chat.empty()) body["chat_context"] = chat;
  if (r.m_contextKind == r.kContactCenter && !r.m_queue.empty()) {
    body["qcc_context"]["queue"] = r.m_queue;
  }
  return body;
}

}  // namespace

Text ChatTypeOf(int32_t contextKind) {
  using App = QappMarketplaceBaseRequest;
  switch (contextKind) {
    case App::kDirectChat:
      return "dm";
    case App::kChannel:
      return "channel";
    case App::kDirectSms:
      return "phone_sms_dm";
    case App::kSmsChannel:
      return "phone_sms_channel";
    case App::kMeetingChat:
      return "meeting_chat";
  }
  return {};
}

RequestPtr LaunchApp(CMarketplace& client, MarketplaceQappLaunch& r) {
  Draft draft = client.ToApp(r, NV_webservice::httprequest::kPost, PathOf(r.m_launchSource),
                             {.actionCap = r.m_actionCap, .deviceType = r.m_deviceType});
  RequestPtr request = draft.Needs(r.m_appClientId).Json(BodyOf(client, draft, r)).Finish();
  const bool isPrivate = request && NV_webservice::httprequest::IsHttps(request->GetURL());
  if (!isPrivate || !r.m_isRoom) return request;
  for (const auto& [name, value] : r.m_extraHeaders) SetHeader(*request, name, value);
  return request;
}
