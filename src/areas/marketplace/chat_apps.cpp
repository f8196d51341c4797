// The token of the marketplace, slash commands, apps in chats, and extensions.
#include "areas/marketplace/rows.h"
#include "crypto/encodings.h"
#include "platform/host.h"
#include "platform/json.h"

using namespace NV_webservice::httprequest;
using Welm::Take;
using Text = Welm::CStringT;

namespace {

void PutIfAny(Json::Value& json, const char* name, const std::vector<Text>& texts) {
  if (!texts.empty()) json[name] = Welm::ArrayOf(texts);
}

template <class Request>
void ReadOutcome(Request& r, const Json::Value& reply) {
  Take(reply,
       {{"result", r.m_resultFlag}, {"code", r.m_resultCode}, {"message", r.m_resultMessage}});
}

/// A refusal leaves only its code and its message.
bool IsAccepted(MarketplaceBaseRequest& r, const Json::Value& reply) {
  bool result = false;
  Take(reply, {{"result", result}});
  if (!result) Take(reply, {{"code", r.m_replyCode}, {"message", r.m_replyMessage}});
  return result;
}

// The token.

RequestPtr AskToken(CMarketplace& client, MarketplaceToken& r) {
  return client.ToMarketplace(r, kGet, "api/v1/mk/token")
      .RefuseIf(client.IsInRetryWindow(client.ServerOf(r)))
      .VersionQuery()
      .Finish();
}
void ReadToken(MarketplaceToken& r, const Json::Value& reply) {
  Take(reply, {{"apiToken", r.m_apiToken}, {"domain", r.m_domain}});
}

// Slash commands: twenty users at a time, and for those page after page.

void TakeNextUsers(MarketplaceSlashCommands& r) {
  constexpr size_t kMostUsers = 20;
  if (r.m_pageNo == 0) {
    r.m_remainingJids = r.m_jids;
    r.m_pageNo = 1;
  }
  if (r.m_pageNo != 1 || !r.m_pageJids.empty()) return;
  const auto end = r.m_remainingJids.begin() + std::min(kMostUsers, r.m_remainingJids.size());
  r.m_pageJids.assign(r.m_remainingJids.begin(), end);
  r.m_remainingJids.erase(r.m_remainingJids.begin(), end);
}

RequestPtr AskSlashCommands(CMarketplace& client, MarketplaceSlashCommands& r) {
  Draft draft = client.ToMarketplace(r, kPost, "api/v1/slash/commands/info");
  draft.RefuseIf(r.m_jids.empty() || !client.HasValidToken())
      .RefuseIf(client.IsInRetryWindow(client.ServerOf(r)));
  TakeNextUsers(r);
  Json::Value body;
  body["pageNo"] = r.m_pageNo;
  body["jids"] = Welm::ArrayOf(r.m_pageJids);
  return draft.NoCommonHeaders()
      .VersionQuery()
      .Header("X-Auth-Token", client.ForServerOf(r, client.Token()))
      .Json(body)
      .Finish();
}

bool ReadSlashCommands(MarketplaceSlashCommands& r, const Json::Value& reply) {
  std::vector<Json::Value> bots;
  r.m_hasNext = false;
  Take(reply, {{"hasNext", r.m_hasNext}, {"slashes", bots}});
  for (const Json::Value& bot : bots) {
    Text jid;
    std::vector<Json::Value> commands;
    Take(bot, {{"robotJid", jid}});
    SlashCommandSet& known = r.m_slashCommands[jid];
    known.m_cmdModifyTime = 0;
    known.m_slash.clear();
    Take(bot, {{"cmdModifyTime", known.m_cmdModifyTime},
               {"slash", known.m_slash},
               {"commands", commands},
               {"unfurlDomains", known.m_unfurlDomains}});
    for (const Json::Value& json : commands) {
      SlashCommand& command = known.m_commands.emplace_back();
      Take(json, {{"command", command.m_command},
                  {"shortDescription", command.m_shortDescription},
                  {"action", command.m_commandAction},
                  {"tab", command.m_commandTab},
                  {"url", command.m_commandUrl}});
    }
  }

  if (std::exchange(r.m_hasNext, false)) {
    ++r.m_pageNo;
    return true;
  }
  if (r.m_remainingJids.empty()) return false;
  r.m_pageNo = 1;
  r.m_pageJids.clear();
  return true;
}

// Apps in chats.

Draft ToChatApp(CMarketplace& client, const MarketplaceBaseRequest& r, HttpMethod method,
                std::string_view path) {
  Draft draft = client.ToMarketplace(r, method, path);
  draft.NoCommonHeaders().VersionHeader().TrackingHeader();
  draft.Header("X-Auth-Token", client.ForServerOf(r, client.Token()));
  return draft;
}

/// Some servers of chat apps want to know the client.
Draft& WithClient(Draft& draft, CMarketplace& client, const MarketplaceBaseRequest& r) {
  constexpr const char* kCapabilities = "1752852";
  return draft.Header("qm-chat-app-cap", kCapabilities)
      .Header("QM-CID", client.ForServerOf(r, crypto::UrlEscape(client.Context().GetClientGUID())))
      .HeaderIfSet("QM-DID",
                   client.ForServerOf(r, crypto::UrlEscape(client.Context().GetDeviceID())));
}

RequestPtr AskBots(CMarketplace& client, MarketplaceChatAppsGetBotsList& r) {
  return ToChatApp(client, r, kGet, "imapi/v1/installed_apps")
      .Query("pageNo", r.m_pageNo)
      .Query("pageSize", r.m_pageSize)
      .Query("match", Escaped(r.m_match))
      .Finish();
}
void ReadBots(MarketplaceChatAppsGetBotsList& r, const Json::Value& reply) {
  if (!IsAccepted(r, reply)) return;
  ReadOutcome(r, reply);
  std::vector<Json::Value> bots;
  r.m_hasNext = false;
  Take(reply, {{"hasNext", r.m_hasNext}, {"robotList", bots}});
  for (const Json::Value& json : bots) {
    ChatAppBotInfo& bot = r.m_bots.emplace_back();
    Take(json, {{"name", bot.m_name},
                {"jid", bot.m_jid},
                {"icon", bot.m_icon},
                {"description", bot.m_description},
                {"support", bot.m_support}});
  }
}

RequestPtr AskChannel(CMarketplace& client, MarketplaceChatAppsChannelMembers& r,
                      std::string_view path) {
  Json::Value body;
  body["channelJid"] = r.m_channelJid;
  PutIfAny(body, "jids", r.m_memberJids);
  return ToChatApp(client, r, kPost, path).Json(body).Finish();
}
RequestPtr AddBot(CMarketplace& client, MarketplaceChatAppsAddBotToChannel& r) {
  return AskChannel(client, r, "imapi/v1/channels/apps/invite");
}
RequestPtr RemoveBot(CMarketplace& client, MarketplaceChatAppsRemoveBotFromChannel& r) {
  return AskChannel(client, r, "imapi/v1/channels/apps/remove");
}
void ReadChannel(MarketplaceChatAppsChannelMembers& r, const Json::Value& reply) {
  if (IsAccepted(r, reply)) ReadOutcome(r, reply);
}

RequestPtr AskUnfurls(CMarketplace& client, MarketplaceChatAppsRequestUnfurls& r) {
  Json::Value body;
  body["from"] = r.m_from;
  body["thread_id"] = r.m_threadId;
  body["message_guid"] = r.m_messageGuid;
  body["session_id"] = r.m_sessionId;
  Json::Value& previews = body["previews"] = Json::Value(Json::arrayValue);
  for (const UnfurlPreviewRequest& preview : r.m_previews) {
    previews.append(Welm::ObjectOf(
        {{"quroapp_id", preview.m_appId}, {"preview_ids", Welm::ArrayOf(preview.m_previewIds)}}));
  }
  Draft draft = ToChatApp(client, r, kPost, "client/chatapp/v1/unfurls");
  return WithClient(draft, client, r)
      .HeaderIfSet("X-Auth-Meeting-Token", r.m_meetingToken)
      .Json(body)
      .Finish();
}
void ReadUnfurls(MarketplaceChatAppsRequestUnfurls& r, const Json::Value& reply) {
  if (IsAccepted(r, reply)) ReadOutcome(r, reply);
}

RequestPtr AskShortcuts(CMarketplace& client, MarketplaceChatAppsShortcutsInfo& r) {
  Text language = Welm::Host().language, options;
  Welm::welm_astr_lwr(language);
  for (const int64_t id : r.m_optionIds)
    options += (options.empty() ? "" : ",") + std::to_string(id);
  Json::Value body(Json::objectValue);
  PutIfSet(body, "next_page_token", r.m_nextPageToken);
  Draft draft = ToChatApp(client, r, kPost, "client/chatapp/v1/installed/info");
  return WithClient(draft, client, r)
      .Header("x-qm-chat-app-language", language)
      .HeaderIfSet("x-qm-app-options", options)
      .Json(body)
      .Finish();
}
void ReadShortcuts(MarketplaceChatAppsShortcutsInfo& r, const Json::Value& reply) {
  if (!IsAccepted(r, reply)) return;
  ReadOutcome(r, reply);
  Json::Value data, apps;
  Take(reply, {{"data", data}});
  if (!data.isObject()) return;
  r.m_hasNext = false;
  r.m_nextPageToken.clear();
  Take(data,
       {{"has_next", r.m_hasNext}, {"next_page_token", r.m_nextPageToken}, {"chatapps", apps}});
  Json::Value kept(Json::objectValue);
  if (apps.isArray()) kept["chatapps"] = apps;
  r.m_chatAppsJson = Welm::WriteJson(kept);
}

/// Its reply tells nothing: what the server finds comes through the chat.
RequestPtr CrawlLink(CMarketplace& client, MarketplaceChatAppsRequestCrawlLink& r) {
  Json::Value body;
  body["from"] = r.m_from;
  PutIfAny(body, "to", r.m_toJids);
  body["messageGuid"] = r.m_messageGuid;
  body["sessionId"] = r.m_sessionId;
  PutIfAny(body, "links", r.m_links);
  PutIfSet(body, "source", r.m_source);
  PutIfSet(body, "callback_id", r.m_callbackId);
  PutIfSet(body, "qpns_resource_id", r.m_pushResourceId);
  body["t"] = Json::Int64(Welm::Time::Now().ToTimeTInMS());
  Draft draft = client.ToMarketplace(r, kPost, "api/v1/unfurls");
  return WithClient(draft, client, r)
      .VersionHeader()
      .TrackingHeader()
      .Header("x-qm-unfurl-version", "2.0")
      .Json(body)
      .Finish();
}

// Extensions.

RequestPtr AskExtensions(CMarketplace& client, MarketplaceExtensions& r) {
  Json::Value body;
  PutIfSet(body, "next_page_token", r.m_nextPageToken);
  body["version"] = r.m_extensionsVersion;
  body["products"].append("phone");
  return client.ToMarketplace(r, kPost, "client/app/v1/extensions")
      .NoCommonHeaders()
      .VersionHeader()
      .TrackingHeader()
      .Header("x-qm-app-cap", "0")
      .Header("x-qm-app-language", Welm::Host().language)
      .HeaderIfSet("X-Auth-Token", client.ForServerOf(r, client.SessionId()))
      .Json(body)
      .Finish();
}
void ReadExtensions(MarketplaceExtensions& r, const Json::Value& reply) {
  ReadOutcome(r, reply);
  Json::Value data, products, phone;
  Take(reply, {{"data", data}});
  if (!data.isObject()) return;
  r.m_hasNext = false;
  r.m_nextPageToken.clear();
  r.m_extensionsVersion = 0;
  Take(data, {{"has_next", r.m_hasNext},
              {"next_page_token", r.m_nextPageToken},
              {"version", r.m_extensionsVersion},
              {"products", products}});
  if (!products.isObject()) return;
  Take(products, {{"phone", phone}});
  Json::Value kept(Json::objectValue);
  if (phone.isArray()) kept["phone_app"] = phone;
  r.m_productsJson = Welm::WriteJson(kept);
}

constexpr MarketplaceRow kRows[] = {
    MarketRow<AskToken, ReadToken>(3001),
    MarketRow<AskSlashCommands, ReadSlashCommands>(3002),
    MarketRow<AskBots, ReadBots>(3003),
    MarketRow<AddBot, ReadChannel>(3004),
    MarketRow<RemoveBot, ReadChannel>(3005),
    MarketRow<AskUnfurls, ReadUnfurls>(3006),
    MarketRow<AskShortcuts, ReadShortcuts>(3007),
    MarketRow<CrawlLink>(3008),
    MarketRow<AskExtensions, ReadExtensions>(3009),
};

}  // namespace

std::span<const MarketplaceRow> ChatAppRows() {
  return kRows;
}
