#include "areas/account/account_calls.h"

#include "areas/account/account.h"
#include "platform/json.h"
#include "platform/numbers.h"

using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kSubscription = 422, kNewPolicy = 423, kPolicy = 424;

/// What stands before the "@" of a chat address; empty when it is none.
Text GetJidUserPart(const Text& jid) {
  const size_t at = jid.find('@');
  return at == jid.npos ? Text() : Text(jid.substr(0, at));
}

Draft AskPushService(HubCore& hub, const Text& server, const char* path, int32_t type,
                     const Text& resource, const Text& jid) {
  Draft draft = Post(hub.context, server, path, type);
  draft.Needs(resource).Needs(GetJidUserPart(jid)).TrackingHeader();
  return draft;
}

// Who is there.

uint64_t ExpiryOf(const Text& jid, const PresenceSubscribeParams_s& params) {
  constexpr int64_t kFiveMinutes = 300000;
  uint64_t expiry = 0;
  const auto own = params.jidExpireTimes.find(jid);
  if (!params.expireTime.empty()) {
    Welm::ReadNumber(params.expireTime, expiry);
  } else if (own != params.jidExpireTimes.end()) {
    Welm::ReadNumber(own->second, expiry);
  } else {
    expiry = uint64_t(params.expireBaseSeconds * 1000 + kFiveMinutes);
  }
  return expiry;
}

/// A device that is in use shows its user, unless he says something else.
void ReadDevice(const Json::Value& json, const char* name, Text& device, Text& show) {
  if (!json.isMember(name)) return;
  uint32_t number = 0;
  Welm::Take(json, {{name, number}});
  device = std::to_string(number);
  if (number) show = "available";
}

void ReadHuddle(const Json::Value& json, std::map<Text, Text>& huddle) {
  Json::Value data;
  Welm::Take(json, {{"data", data}});
  const auto take = [&huddle](const Json::Value& from, const char* name) {
    if (from.isObject() && from[name].isString()) huddle[name] = from[name].asString();
  };
  take(json, "status");
  for (const char* const name : {"spotId", "spotName", "bubbleId", "joinLink"}) take(data, name);
}

PresenceInfo_s ReadPresence(const Json::Value& json) {
  PresenceInfo_s r;
  Json::Value pres, userPres, huddle;
  Welm::Take(
      json,
      {{"uid", r.uid}, {"res", r.res}, {"pres", pres}, {"userpres", userPres}, {"huddle", huddle}});
  ReadDevice(json, "device", r.device, r.show);
  ReadDevice(json, "mobile", r.mobile, r.show);
  uint32_t priority = uint32_t(r.priority), manual = 0;
  Welm::Take(pres, {{"show", r.show},
                    {"status", r.status},
                    {"priority", priority},
                    {"manual", manual},
                    {"qcap", r.clientCap}});
  r.priority = int32_t(priority);
  r.manual = int32_t(manual);
  Welm::Take(userPres, {{"show", r.show}, {"status", r.status}});
  if (userPres.isObject() && r.res.empty()) r.res = "QuroChat_pc_999999";
  ReadHuddle(huddle, r.huddle);
  return r;
}

void TellPresence(HubCore& hub, const Text& id, const Json::Value& list) {
  std::vector<PresenceInfo_s> people;
  for (const Json::Value& person : list) {
    if (person.isObject()) people.push_back(ReadPresence(person));
  }
  hub.sinks.Notify(&Sink::OnSubscribePresenceToQpns, id, 0, people);
}

// When the user doesn't want to be disturbed.

const char* NameOf(int32_t type) {
  switch (type) {
    case PresPolicy_s::kSnooze:
      return "snooze";
    case PresPolicy_s::kDoNotDisturb:
      return "dnd";
    case PresPolicy_s::kOutOfOffice:
      return "ooo";
    default:
      return nullptr;
  }
}

Json::Value WritePeriod(const PresPolicy_s& policy) {
  Json::Value period;
  if (policy.isDelete) return period;
  const bool isSnooze = policy.type == PresPolicy_s::kSnooze;
  period[isSnooze ? "snooze_from" : "from"] = policy.from;
  period[isSnooze ? "snooze_to" : "to"] = policy.to;
  if (isSnooze) period["duration"] = policy.duration;
  return period;
}

Json::Value WritePolicyQuestion(const Text& resource, const Text& jid, const char* action) {
  Json::Value body;
  body["uid"] = GetJidUserPart(jid);
  body["res"] = resource;
  body["action"] = action;
  return body;
}

void TellPolicy(HubCore& hub, const Text& id, const Json::Value& list) {
  PresPolicyInfo_s policy;
  for (const Json::Value& entry : list) {
    if (!entry.isObject()) continue;
    if (entry.isMember("dnd")) {
      Welm::Take(entry["dnd"], {{"from", policy.from}, {"to", policy.to}});
    } else if (entry.isMember("snooze")) {
      Welm::Take(
          entry["snooze"],
          {{"snooze_from", policy.from}, {"snooze_to", policy.to}, {"duration", policy.duration}});
    }
  }
  hub.sinks.Notify(&Sink::OnGetPresPolicyFromQpns, id, 0, policy);
}

/// `tell` gets the list of that name. Without one, the host hears of a bad status at most.
auto ListReader(HubCore& hub, const char* label, const char* name,
                void (*tell)(HubCore&, const Text&, const Json::Value&)) {
  return [=, &hub](Account::CHttpRequest& request, bool failed) {
    const CWelmPerfTelemetryStacks scope("webservice", label);
    Reply reply(request, failed);
    if (failed) return;
    if (reply.Status() != kGoodStatus) return TellRefusal(hub, request);
    Json::Value list;
    if (const Json::Value* const json = reply.Json()) Welm::Take(*json, {{name, list}});
    if (list.isArray()) tell(hub, request.GetRequestID(), list);
  };
}

}  // namespace

void AccountCalls::ServePresence() {
  HubCore& hub = m_hub;
  hub.completions.Add(kSubscription, ListReader(hub, "NVWS::RDF_SubscribePresenceToQpns",
                                                "presence", TellPresence));
  hub.completions.Add(kPolicy,
                      ListReader(hub, "NVWS::RDF_GetPresPolicyFromQpns", "prespolicy", TellPolicy));
  hub.completions.Add(kNewPolicy, [&hub](Account::CHttpRequest& request, bool failed) {
    const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDF_SendPresPolicyToQpns");
    TellStatus(hub, &Sink::OnSendPresPolicyToQpns, request, failed);
  });
}

bool AccountCalls::SubscribePresenceToQpns(const PresenceSubscribeParams_s& params,
                                           const Text& server, const Text& resource,
                                           const Text& jid) {
  if (server.empty() || resource.empty() || jid.empty()) return false;
  if (params.jids.empty()) return true;
  Json::Value people;
  for (const Text& person : params.jids) {
    const Text user = GetJidUserPart(person);
    if (!user.empty()) people[user]["expire_time"] = Json::UInt64(ExpiryOf(person, params));
  }
  Text requestId;
  return Submit(m_hub, requestId,
                AskPushService(m_hub, server, "presence/sub", kSubscription, resource, jid)
                    .Header("user", GetJidUserPart(jid))
                    .Json(people));
}

bool AccountCalls::SendPresPolicyToQpns(const PresPolicy_s& policy, const Text& server,
                                        const Text& resource, const Text& jid, Text& requestId) {
  const char* const name = NameOf(policy.type);
  Json::Value body = WritePolicyQuestion(resource, jid, name && policy.isDelete ? "del" : "set");
  if (name) {
    body["prespolicy"][name] = WritePeriod(policy);
    body["scope"] = name;
  }
  return Submit(
      m_hub, requestId,
      AskPushService(m_hub, server, "presence/policy", kNewPolicy, resource, jid).Json(body));
}

bool AccountCalls::GetPresPolicyFromQpns(const Text& server, const Text& resource, const Text& jid,
                                         Text& requestId) {
  return Submit(m_hub, requestId,
                AskPushService(m_hub, server, "presence/policy", kPolicy, resource, jid)
                    .Json(WritePolicyQuestion(resource, jid, "get")));
}
