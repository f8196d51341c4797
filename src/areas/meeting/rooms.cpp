#include "areas/meeting/rooms.h"

#include <request.pb.h>
#include <response.pb.h>

#include "areas/meeting/web_calls.h"
#include "model/options.h"
#include "records/room_info_proto.h"
#include "serialize/utf8.h"

using com::norvane::webapp::proto::Request;
using Secret = Welm::CSensitiveStringT;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kPair = 101,
  kHostKey = 103,
  kRoomAddress = 142,
  kSecurityKey = 143,
  kDeleteKey = 144,
  kBindKey = 145,
  kRoomInfo = 146,
  kServiceToken = 153,
  kVersionFile = 202,  // nobody reads it
  kBreakoutRooms = 510,
};

/// What servers want to see in every question about a share key.
Request AboutKey(const Secret& shareKey) {
  constexpr int32_t kDirectShare = 3;
  Request request;
  auto& presence = *request.mutable_quropresence();
  presence.set_int32value1(kDirectShare);
  presence.set_userid("");
  presence.set_skey(Utf8(shareKey.Reveal()));
  return request;
}

void TellRoomAddress(const ClassicReply& r) {
  const auto& profile = r.message.profile();
  RoomEncryptionRecord encryption{.encryptForShare = profile.boolvalue91(),
                                  .gcmEncryption = profile.qhencwithgcminfo().boolvalue1()};
  const auto& keys = profile.qhencfordirectshare();
  const bool isEncrypted = encryption.encryptForShare || encryption.gcmEncryption;
  if (isEncrypted && keys.has_aeskey() && keys.has_aesiv()) {
    encryption.aesKey = keys.aeskey();
    encryption.aesIV = keys.aesiv();
  }
  RoomOptionRecord options;
  Take(profile.keyvaloptions67(), {{"room_extension_number", options.extensionNumber},
                                   {"room_jid", options.jid},
                                   {"room_phone_numbers", options.phoneNumbers},
                                   {"domain", options.domain}});
  r.hub.sinks.Notify(&Sink::OnGetRoomAddrDone, r.id, r.code, Text(profile.roomaddr()),
                     Text(profile.accountid()), Text(profile.name()), encryption, options);
}

void TellSecurityKey(const ClassicReply& r) {
  const auto& profile = r.message.profile();
  const SecurityKeyRecord key{.shareKey = r.message.qhkey(),
                              .shareKeyChars = r.message.qhkeychars(),
                              .aesKey = profile.qhencfordirectshare().aeskey(),
                              .aesIV = profile.qhencfordirectshare().aesiv(),
                              .roomLimitedToken = profile.roomlimitedtoken(),
                              .keyValue = r.message.servertime()};
  r.hub.sinks.Notify(&Sink::OnGetSecurityKeyDone, r.id, r.code, key);
}

void TellServiceToken(const ClassicReply& r) {
  const auto& profile = r.message.profile();
  int32_t lifetime = 3300;
  if (profile.has_qpgoogleaccesstoken() && profile.has_int32value64()) {
    lifetime = profile.int32value64();
  }
  r.hub.sinks.Notify(&Sink::OnServiceAccountTokenDone, r.id, r.code,
                     Secret(profile.qpgoogleaccesstoken()), lifetime);
}

void TellBreakoutRooms(const ClassicReply& r) {
  std::vector<CNVPreAssignBoItem> rooms;
  for (const auto& room : r.message.preassignbolist().preassignboitems()) {
    rooms.emplace_back(room.boname(), std::vector<Text>(room.email().begin(), room.email().end()));
  }
  if (r.code && !rooms.empty()) TellIssue(r, Sink::kRefused);
  r.hub.sinks.Notify(&Sink::OnBoPreAssignInfoDone, r.id, r.code, rooms);
}

constexpr Conduct kPairs{
    .readsAnyStatus = true, .movedCode = kMoved, .unreadable = Notice::Before, .isSentAgain = true};
constexpr Conduct kAsksRoom{
    .badStatus = Notice::Before, .unreadable = Notice::Before, .refused = Notice::Before};
constexpr Conduct kChangesRoom{.badStatus = Notice::Before,
                               .transferCode = TransferCode::Always,
                               .unreadable = Notice::Before,
                               .refused = Notice::Before};
constexpr Conduct kAsksToken{
    .badStatus = Notice::After, .unreadable = Notice::After, .refused = Notice::Before};

constexpr ClassicRow kCalls[] = {
    {kPair, "NVWS::RDFPairingCode", kPairs, TellCode<&Sink::OnPairingCodeDone>},
    {kHostKey,
     "NVWS::RDFVerifyHostKey",
     {.unreadable = Notice::Before},
     TellItem<&Sink::OnVerifyHostKeyDone>},
    {kRoomAddress, "NVWS::RDF_QuroPresence_GetRoomAddr", kAsksRoom, TellRoomAddress},
    {kSecurityKey, "NVWS::RDF_QuroPresence_GetSecurityKey", kAsksRoom, TellSecurityKey},
    {kDeleteKey, "NVWS::RDF_DirectShare_DeleteParingCode", kChangesRoom,
     TellCode<&Sink::OnDeletePairingCodeDone>},
    {kBindKey, "NVWS::RDF_DirectShare_BindParingCodeWithMeeting", kChangesRoom,
     TellCode<&Sink::OnBindPairingCodeDone>},
    {kRoomInfo, "NVWS::RDF_QuroPresence_UpdateInfo", kChangesRoom,
     TellCode<&Sink::OnUpdateRoomInfoDone>},
    {kServiceToken, "NVWS::RDFServiceAccountGetAccessToken", kAsksToken, TellServiceToken},
    {kBreakoutRooms,
     "NVWS::RDFBoPreAssignInfo",
     {.readsAnyStatus = true, .unreadable = Notice::Before},
     TellBreakoutRooms},
};

}  // namespace

Rooms::Rooms(HubCore& core) : m_core(core) {
  AddCalls(core, kCalls);
}

// Meetings.

bool Rooms::BoPreAssignInfo(const Text& url, const Text& meetingNumber, const Secret& userToken) {
  Text id;
  return Submit(m_core, id,
                Post(m_core.context, url, "", kBreakoutRooms)
                    .Param("mn", meetingNumber)
                    .Param("utk", userToken));
}

bool Rooms::PairingCode(int64_t meetingId, const Secret& pairingCode, const Secret& password,
                        Text& id) {
  return Submit(m_core, id,
                ToWeb(m_core, kPair, "conf/pairing")
                    .RefuseIf(meetingId <= 0)
                    .Needs(pairingCode)
                    .Version()
                    .Param("id", meetingId)
                    .Param("pairing_code", pairingCode)
                    .Param("password", password));
}

bool Rooms::VerifyHostKey(int64_t meetingId, const Secret& hostKey, Text& id, const Secret& imKey) {
  RequestPtr request = ToWeb(m_core, kHostKey, "conf/hk")
                           .RefuseIf(meetingId <= 0)
                           .Needs(hostKey)
                           .Version()
                           .Param("id", meetingId)
                           .Param("hk", hostKey)
                           .Finish();
  return Submit(m_core, id,
                Sign(std::move(request), {imKey, std::to_string(meetingId), "conf/hk"}));
}

// Rooms.

bool Rooms::RequestVersionFile() {
  Text id;
  return Submit(m_core, id,
                ToWeb(m_core, kVersionFile, "version.txt")
                    .Method(NV_webservice::httprequest::kGet)
                    .NoCommonHeaders()
                    .FreshConnection());
}

bool Rooms::QuroPresence_GetSecurityKey(Text& id, int32_t supports8BitKey) {
  return Submit(m_core, id,
                ToWeb(m_core, kSecurityKey, "qp/share/getskey")
                    .Query("isSupport8BitShareKey", supports8BitKey ? "true" : "false")
                    .Version());
}

bool Rooms::QuroPresence_GetRoomAddr(const Secret& shareKey, Text& id, int32_t flag) {
  Request body = AboutKey(shareKey);
  body.mutable_quropresence()->set_boolvalue9(flag != 0);
  return Submit(
      m_core, id,
      ToWeb(m_core, kRoomAddress, "qp/share/getip").Needs(shareKey).VersionQuery().Proto(body));
}

bool Rooms::DirectShare_DeleteParingCode(Text& id) {
  return Submit(m_core, id, ToWeb(m_core, kDeleteKey, "qp/share/delskey").Version());
}

bool Rooms::DirectShare_BindParingCodeWithMeeting(const Secret& shareKey, int64_t meetingNumber,
                                                  Text& id) {
  Request body = AboutKey(shareKey);
  body.mutable_quropresence()->set_meetingnumber(meetingNumber);
  return Submit(
      m_core, id,
      ToWeb(m_core, kBindKey, "qp/share/skey2num").Needs(shareKey).VersionQuery().Proto(body));
}

bool Rooms::QuroPresence_UpdateInfo(const QHInfosData& info, Text& id) {
  Request body;
  FromDataToProto(info, *body.mutable_qhinfos());
  return Submit(m_core, id, ToWeb(m_core, kRoomInfo, "qp/info/update").VersionQuery().Proto(body));
}

bool Rooms::ServiceAccountGetAccessToken(const Secret& token, const Text& roomEmail, Text& id) {
  return Submit(m_core, id,
                ToWeb(m_core, kServiceToken, "quropresence/token")
                    .VersionQuery()
                    .Param("tk", token)
                    .Param("roomEmail", roomEmail)
                    .EndsWithOwner());
}
