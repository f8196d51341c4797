#include "core/web_service_crypto_util.h"

#include "crypto/encodings.h"
#include "platform/json.h"
#include "records/amendment_proto.h"
#include "records/remote_proto.h"
#include "records/room_info_proto.h"
#include "request.pb.h"
#include "serialize/message_buffer.h"

using namespace com::norvane::webapp::proto;

namespace {

template <class Message>
bool ReadText(const Welm::CStringT& text, auto& record) {
  std::string bytes;
  Message message;
  if (!crypto::FromBase64(text, bytes) || !ParseProtoFromBuffer(message, bytes)) return false;
  FromProtoToData(message, record);
  return true;
}

template <class Message>
bool WriteText(const auto& record, Welm::CStringT& text) {
  std::string bytes;
  Message message;
  FromDataToProto(record, message);
  if (!SerializeProtoToBuffer(message, bytes) || bytes.empty()) return false;
  text = crypto::ToBase64(bytes);
  return true;
}

Welm::CStringT Trimmed(std::string_view text) {
  constexpr std::string_view kBlanks = "\n\r \t";
  const size_t first = text.find_first_not_of(kBlanks);
  if (first == text.npos) return {};
  return text.substr(first, text.find_last_not_of(kBlanks) + 1 - first);
}

}  // namespace

bool QuroCryptoUtilImp_webService::ReadProfileAmendment(const Welm::CStringT& text,
                                                        ProfileAmendmentData& record) {
  return ReadText<ProfileAmendment>(text, record);
}

bool QuroCryptoUtilImp_webService::WriteProfileAmendment(Welm::CStringT& text,
                                                         const ProfileAmendmentData& record) {
  return WriteText<ProfileAmendment>(record, text);
}

bool QuroCryptoUtilImp_webService::ReadRemoteControlRequest(const Welm::CStringT& text,
                                                            RemoteControlRequestData& record) {
  return ReadText<RemoteControlRequestProto>(text, record);
}

bool QuroCryptoUtilImp_webService::WriteRemoteControlRequest(
    Welm::CStringT& text, const RemoteControlRequestData& record) {
  return WriteText<RemoteControlRequestProto>(record, text);
}

bool QuroCryptoUtilImp_webService::ReadQHInfos(const Welm::CStringT& text, QHInfosData& record) {
  return ReadText<QHInfos>(text, record);
}

bool QuroCryptoUtilImp_webService::WriteQHInfos(Welm::CStringT& text, const QHInfosData& record) {
  return WriteText<QHInfos>(record, text);
}

bool QuroCryptoUtilImp_webService::DecodeBase64KeyValueList(
    const Welm::CStringT& text, std::map<Welm::CStringT, Welm::CStringT>& pairs) {
  std::string escaped;
  if (text.empty() || !crypto::FromBase64(text, escaped)) return false;

  // Escapes are resolved before the text is split, so an escaped separator separates.
  std::string list;
  if (!crypto::UrlUnescape(escaped, list)) return true;
  for (size_t start = 0; start < list.size();) {
    const size_t end = std::min(list.find('&', start), list.size());
    const std::string_view item = std::string_view(list).substr(start, end - start);
    start = end + 1;

    const size_t equals = item.find('=');
    if (equals == item.npos) continue;
    Welm::CStringT name = Trimmed(item.substr(0, equals));
    Welm::CStringT value = Trimmed(item.substr(equals + 1));
    if (!name.empty() && !value.empty()) pairs.emplace(std::move(name), std::move(value));
  }
  return true;
}

bool QuroCryptoUtilImp_webService::ParsePolicyHeader(const Welm::CStringT& text,
                                                     PolicyHeaderInfo& policy) {
  Json::Value header;
  if (!Welm::ParseJson(text, header)) return false;
  Json::Value features;
  Welm::Take(header, {{"policy-id", policy.m_strPolicyId},
                      {"min-client-ver", policy.m_strMinClientVer},
                      {"feature-control", features}});
  if (!features.isObject()) return true;

  for (const std::string& name : features.getMemberNames()) {
    const Json::Value& value = features[name];
    auto add = [&](PolicyHeaderInfo::Value v) {
      if (!name.empty()) policy.m_mapFeatureControl.emplace(name, std::move(v));
    };
    if (value.isString()) add(Welm::CStringT(value.asString()));
    if (value.isBool()) add(value.asBool());
    if (value.isInt()) add(value.asInt());
  }
  return true;
}
