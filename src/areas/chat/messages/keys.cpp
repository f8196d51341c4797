// Certificates and keys of end-to-end encryption. The host makes and uses them; here they travel.
#include <algorithm>

#include "areas/chat/chat_call.h"
#include "chat/chat_requests.h"

namespace NV_webservice {

// The result refers either to the argument itself or to the static "0", so it is valid no longer
// than the argument is. An empty version is written as "0" wherever a body needs one.
const Text& OrZero(const Text& version) {
  static const Text kNone = "0";
  return version.empty() ? kNone : version;
}

// Certificates of devices.

Text Write(const RegCertRequest& r) {
  return ToBody(Welm::ObjectOf(
      {{"cert", r.certificate}, {"device", r.device}, {"pcsn", OrZero(r.previousCsn)}}));
}

void Read(RegCertRequest& r, const ChatReply& reply) {
  Text csn;
  Take(reply.json, {{"csn", csn}});
  // The number counts as assigned only if the reply also has a "ver" string. Otherwise assignedCsn
  // keeps its value.
  if (!csn.empty() && Member(reply.json, "ver").isString()) r.assignedCsn = csn;
}

// The certificate is the value of a member whose name is the csn: {"c1": "abc"} gives csn "c1" and
// certificate "abc". Only the first member is looked at. Whatever doesn't fit leaves the entry as
// it came.
void ReadJson(const Json::Value& json, XmsCertEntry& r) {
  // front() needs at least one name, so an empty object must be turned away here.
  if (!json.isObject() || json.empty()) return;
  const std::string csn = json.getMemberNames().front();
  if (!json[csn].isString()) return;
  r.csn = csn;
  r.certificate = json[csn].asString();
}

void ReadDevices(const Json::Value& data, std::vector<XmsDeviceCerts>& devices) {
  for (const Json::Value& device : ListOf(data)) {
    if (!Member(device, "jid").isString()) continue;
    XmsDeviceCerts& read = devices.emplace_back();
    Take(device, {{"jid", read.jid}, {"ver", read.version}, {"cert", read.certificates}});
    // Entries that ReadJson could not fill still have an empty csn. They are removed here, so that
    // later code finds a csn in each certificate of the device.
    std::erase_if(read.certificates, [](const XmsCertEntry& entry) { return entry.csn.empty(); });
  }
}

/// Null when there is no device.
Text Write(const QueryDevicesRequest& r) {
  Json::Value body;
  for (const DeviceQueryItem& item : r.devices) {
    Json::Value& device = body.append({});
    device["jid"] = item.jid;
    if (item.isSameOrganisation) device["isSameOrg"] = true;
    if (r.isPeerToPeer) device["isP2P"] = true;
    // A device is described either by the certificates that are wanted or by a version, never by
    // both. With csns "a" and "b" it sends "csn": ["a","b"]; with none and an empty version it
    // sends "ver": "0".
    for (const Text& csn : item.csns) device["csn"].append(csn);
    if (item.csns.empty()) device["ver"] = OrZero(item.version);
    device["ttl"] = r.timeToLive;
  }
  return ToBody(body);
}

/// An assistant's certificate stands under the assistant's own id.
void ReadRobot(QueryDevicesRequest& r, const Json::Value& json) {
  Text robot, user;
  XmsCertEntry entry;
  Take(json,
       {{"robotId", robot}, {"userId", user}, {"csn", entry.csn}, {"cert", entry.certificate}});
  auto device = std::ranges::find(r.deviceCertificates, robot, &XmsDeviceCerts::jid);
  // insert at the end appends and returns an iterator to the new element. The old iterator may not
  // be used after that, hence the assignment. The new device takes the csn of this first
  // certificate as its version, copied before the entry is moved away below.
  if (device == r.deviceCertificates.end()) {
    device = r.deviceCertificates.insert(device, {.jid = robot, .version = entry.csn});
  }
  device->certificates.push_back(std::move(entry));
  // emplace keeps an existing pair, so a user stays with the first assistant that was read for
  // him.
  if (!user.empty()) r.robotOfUser.emplace(user, robot);
}

void Read(QueryDevicesRequest& r, const ChatReply& reply) {
  const Json::Value& data = Member(reply.json, "data");
  if (!data.isArray()) return;
  // The devices come first, so that ReadRobot can add to a device that is already listed instead
  // of making a second one with the same jid. Without a "data" array the assistants aren't read
  // either.
  ReadDevices(data, r.deviceCertificates);
  for (const Json::Value& robot : ListOf(Member(reply.json, "bindData"))) {
    if (Member(robot, "robotId").isString()) ReadRobot(r, robot);
  }
}

// Keys that are encrypted for these devices.

Text Write(const BindCertsWithKeyRequest& r) {
  Json::Value body;
  body["session"] = r.session;
  body["scsn"] = r.scsn;
  body["kid"] = r.keyId;
  Json::Value& data = body["data"] = Json::arrayValue;
  for (const CertBindDevice& item : r.devices) {
    Json::Value& device = data.append({});
    device["ver"] = OrZero(item.version);
    device["jid"] = item.jid;
    if (item.isSameOrganisation) device["isSameOrg"] = true;
    Json::Value& keys = device["cks"] = Json::arrayValue;
    // Each key is an object with one member, {csn: cipherKey}, the same shape in which ReadJson
    // expects certificates.
    for (const CertKeyItem& key : item.keys) keys.append({})[key.csn] = key.cipherKey;
  }
  return ToBody(body);
}

void Read(BindCertsWithKeyRequest& r, const ChatReply& reply) {
  ReadDevices(Member(reply.json, "data"), r.deviceCertificates);
}

Text Write(const QueryKeyCipherRequest& r) {
  Json::Value body;
  body["kid"] = r.keyId;
  body["csn"] = r.csn;
  body["device"] = r.device;
  for (const Text& csn : r.optionalCsns) {
    if (csn != r.keyId) body["optCsns"].append(csn);
  }
  return ToBody(body);
}

void Read(QueryKeyCipherRequest& r, const ChatReply& reply) {
  constexpr const char* kNeeded[] = {"kid", "csn", "scsn", "ck", "sjid"};
  // The five members count only together. If one is missing or isn't a string, "others" alone is
  // read and the fields of the key stay as they were.
  const bool isWhole = std::ranges::all_of(
      kNeeded, [&](const char* name) { return Member(reply.json, name).isString(); });
  if (!isWhole) return Take(reply.json, {{"others", r.others}});
  // A reply about a different key is ignored as a whole.
  if (reply.json["kid"].asString() != r.keyId) return;
  Take(reply.json,
       {{"sjid", r.sessionJid}, {"csn", r.replyCsn}, {"scsn", r.scsn}, {"ck", r.cipherKey}});
  r.updateTime = Welm::TextOf(Member(reply.json, "update_t"));
}

// Keys of sessions, which a service of their own keeps.

template <int32_t type>
Text SessionNameOf(const SessionKeyRequest<type>& r) {
  if (r.isSessionGiven) return r.session;
  const auto [smaller, larger] = std::minmax(r.firstUserId, r.secondUserId);
  return smaller + ":" + larger;
}

void Address(Draft& draft, const CreateSessionKeyRequest& r) {
  // The row of this request has kWithGet, and the session travels in the query. It is escaped
  // because a name may hold characters, such as the colon between two ids, that have a meaning in
  // an address.
  draft.Query("session", Escaped(SessionNameOf(r)));
}

/// Null unless the reply has a key.
const Json::Value& KeyIn(const ChatReply& reply) {
  const Json::Value& data = Member(reply.json, "data");
  const bool isWhole = Member(data, "kid").isString() && Member(data, "key").isString();
  return isWhole ? data : Json::Value::nullSingleton();
}

void Read(CreateSessionKeyRequest& r, const ChatReply& reply) {
  Take(KeyIn(reply), {{"kid", r.keyId}, {"key", r.key}});
}

Text TimeOf(const FetchSessionKeyRequest& r) {
  // The timestamp is multiplied by 1000, so 5 becomes "5000". The header and the signature both
  // take the time from here and must carry the same text.
  return std::to_string(r.timestamp * 1000);
}

void Address(Draft& draft, const FetchSessionKeyRequest& r) {
  draft.Header("kms-timestamp", TimeOf(r));
  if (r.alias != r.referenceAlias) draft.Header("kms_alias", r.alias);
}

/// For a session with a name of its own, the service of messages vouches for who asks.
Text Write(const FetchSessionKeyRequest& r, const Secret& secret) {
  const Text session = SessionNameOf(r);
  Json::Value body;
  // Whatever precedes "kms_" is cut off: "x/kms_12" is sent as "kms_12". If the mark isn't found,
  // the negative position becomes 0 and the id goes out whole.
  body["kid"] = r.keyId.substr(std::max(r.keyId.Find("kms_"), 0));
  body["session"] = session;
  if (r.isSessionGiven) {
    Json::Value who;
    who["email"] = r.email;
    who["uid"] = r.userId;
    who["session"] = session;
    // The text is written once, and this very string is both signed and sent. Placing the object
    // itself into the body would let it be written differently from what was signed.
    const Text text = Welm::WriteJson(who);
    body["xms_body"] = text;
    body["xms_hash"] = Sign(TimeOf(r), text, secret);
  }
  return ToBody(body);
}

void Read(FetchSessionKeyRequest& r, const ChatReply& reply) {
  const Json::Value& data = KeyIn(reply);
  // The kid must equal the id as the request holds it, or neither the key nor the creation time is
  // changed.
  if (data.isNull() || data["kid"].asString() != r.keyId) return;
  Take(data, {{"key", r.key}, {"key", r.keyCopy}});
  const Json::Value& time = data["createTime"];
  // A creation time that is missing or no integer is stored as "0", so after an accepted reply the
  // field is always a number in text form.
  r.creationTime = time.isInt64() ? std::to_string(time.asInt64()) : "0";
}

constexpr ChatRow kKeyRows[] = {
    Row<RegCertRequest>("/e2e/cert/reg"),
    Row<QueryDevicesRequest>("/e2e/cert/fetch"),
    Row<BindCertsWithKeyRequest>("/e2e/ck/update"),
    Row<QueryKeyCipherRequest>("/e2e/ck/fetch"),
    Row<CreateSessionKeyRequest>("/genkey", kWithGet),
    Row<FetchSessionKeyRequest>("/getkey"),
};
const std::span<const ChatRow> g_keyRequests = kKeyRows;

}  // namespace NV_webservice
