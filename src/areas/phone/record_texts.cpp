#include "areas/phone/record_texts.h"

#include <pbx.pb.h>

#include "areas/phone/sync_records.h"
#include "crypto/encodings.h"
#include "platform/log.h"
#include "records/phone_proto.h"
#include "serialize/message_buffer.h"

using namespace com::norvane::pbx::proto;
using Text = Welm::CStringT;

namespace {

/// False, since nothing comes of it.
bool Fail(const char* name, const char* problem) {
  Welm::Log(Welm::LogLevel::Error, name, problem);
  return false;
}

/// The zero bytes that "=" stands for end the message.
template <class Message>
bool DecodeMessage(const Text& text, Message& message) {
  std::string bytes;
  size_t padding = 0;
  return crypto::FromPaddedBase64(text, bytes, padding) && ParseProtoFromBuffer(message, bytes);
}

template <class Message, class Record>
bool Decode(const Text& text, Record& record) {
  Message message;
  if (!DecodeMessage(text, message)) return false;
  FromProtoToData(message, record);
  return true;
}

/// Every byte must belong to the message.
template <class Message, class Record>
bool ReadWhole(const std::string& bytes, const char* name, Record& record) {
  Message message;
  if (!message.ParseFromString(bytes)) return Fail(name, " parse pbstr Failed");
  FromProtoToData(message, record);
  return true;
}

template <class Message, class Record>
bool ReadWritten(const Text& text, const char* name, Record& record) {
  std::string bytes;
  if (text.empty()) return false;
  if (!crypto::FromBase64(text, bytes) || bytes.empty()) {
    return Fail(name, " Base64 Decoding Failed, input : ");
  }
  return ReadWhole<Message>(bytes, name, record);
}

template <class Message, class Record>
bool Serialize(const Record& record, const char* name, Text& text) {
  Message message;
  std::string bytes;
  FromDataToProto(record, message);
  if (!SerializeProtoToBuffer(message, bytes)) return Fail(name, " Serialize FAILED !!!");
  if (bytes.empty()) return Fail(name, "Base64Encoding FAILED !!!");
  text = crypto::ToBase64(bytes);
  return true;
}

}  // namespace

template <class Message, class Record>
bool PhoneRecordTexts::ReadProtected(const Text& text, const char* name, Record& record) {
  Text bytes;
  if (text.empty()) return false;
  if (!m_crypto.LocalDBDecode(text, bytes, 1)) return Fail(name, " QuroDecode Failed !!");
  return ReadWhole<Message>(bytes, name, record);
}

bool PhoneRecordTexts::DecodeCloudPBX(const Text& text, CloudPBXData& record) {
  return Decode<CloudPBXEx>(text, record);
}

bool PhoneRecordTexts::DecodePhoneMessage(const Text& text, PBXPhoneMessageData& record) {
  return Decode<PBXPhoneMessageEx>(text, record);
}

bool PhoneRecordTexts::DecodeSessionEngaged(const Text& text, PBXSessionEngagedData& record) {
  return Decode<SessionEngaged>(text, record);
}

bool PhoneRecordTexts::DecodeExtension(const Text& text, PBXExtensionData& record) {
  return Decode<Extension>(text, record);
}

bool PhoneRecordTexts::DecodeResolvedSyncResponse(const Text& text,
                                                  NV_webservice::CloudPBXSyncResponse& response) {
  PhoneSync message;
  if (!DecodeMessage(text, message)) return false;
  AppendCalls(message, response.callHistoryItems);
  AppendVoicemails(message, response.voiceMailItems);
  return true;
}

bool PhoneRecordTexts::DecodeKeysPositions(const Text& text, PBXKeysPositionsResponseData& record) {
  return Decode<PBXKeysPositionsResponseEx>(text, record);
}

bool PhoneRecordTexts::DecodePhoneMessageContact(const Text& text,
                                                 PBXPhoneMessageContactData& record) {
  return Decode<PBXPhoneMessageContact>(text, record);
}

bool PhoneRecordTexts::DecodeSessionTransfer(const Text& text, PBXSessionTransferData& record) {
  return Decode<SessionTransfer>(text, record);
}

bool PhoneRecordTexts::DecodeFaxLog(const Text& text, PBXFaxLogData& record) {
  return Decode<PBXFaxLogEx>(text, record);
}

/// Here the encrypted text is Base64 once more.
bool PhoneRecordTexts::ParseStringToCloudPBX(const Text& text, CloudPBXData& record) {
  constexpr const char* kName = "[PBXWebService::ParseStringToCloudPBX]";
  Text encoded;
  if (text.empty()) return false;
  if (!m_crypto.LocalDBDecode(text, encoded, 1)) return Fail(kName, " QuroDecode Failed !!");
  std::string bytes;
  size_t padding = 0;
  if (!crypto::FromPaddedBase64(encoded, bytes, padding)) {
    return Fail(kName, " Base64 Decoding Failed, input : ");
  }
  CloudPBXEx message;
  if (!ParseProtoFromBuffer(message, bytes)) {
    Welm::Log(Welm::LogLevel::Info, kName, " PB Byte Stream Parase Failed");
    return false;
  }
  FromProtoToData(message, record);
  return true;
}

bool PhoneRecordTexts::ParseStringToUserProfile(const Text& text, PBXProfileData& record) {
  return ReadProtected<ProfileEx>(text, "ParseStringToUserProfile", record);
}

bool PhoneRecordTexts::ParseStringToP2PCfg(const Text& text, PBXP2PData& record) {
  return ReadProtected<PBXP2PEx>(text, "[PBXWebService::ParseStringToP2PCfg]", record);
}

bool PhoneRecordTexts::ParseStringToStaticProfileEx(const Text& text,
                                                    PBXStaticProfileData& record) {
  return ReadProtected<StaticProfileEx>(text, "[PBXWebService::ParseStringToStaticProfileEx]",
                                        record);
}

bool PhoneRecordTexts::ParseStringToCloudPBXV2(const Text& text, CloudPBXData& record) {
  return ReadWritten<CloudPBXEx>(text, "ParseStringToCloudPBXV2", record);
}

bool PhoneRecordTexts::ParseStringToUserProfileV2(const Text& text, PBXProfileData& record) {
  return ReadWritten<ProfileEx>(text, "ParseStringToUserProfileV2", record);
}

bool PhoneRecordTexts::ParseStringToP2PCfgV2(const Text& text, PBXP2PData& record) {
  return ReadWritten<PBXP2PEx>(text, "ParseStringToP2PCfgV2", record);
}

bool PhoneRecordTexts::ParseStringToStaticProfileExV2(const Text& text,
                                                      PBXStaticProfileData& record) {
  return ReadWritten<StaticProfileEx>(text, "ParseStringToStaticProfileExV2", record);
}

bool PhoneRecordTexts::SerializeCloudPBXToString(const CloudPBXData& record, Text& text) {
  return Serialize<CloudPBXEx>(record, "SerializeCloudPBXToString", text);
}

bool PhoneRecordTexts::SerializeUserProfileToString(const PBXProfileData& record, Text& text) {
  return Serialize<ProfileEx>(record, "SerializeUserProfileToString", text);
}

bool PhoneRecordTexts::SerializeP2PCfgToString(const PBXP2PData& record, Text& text) {
  return Serialize<PBXP2PEx>(record, "SerializeP2PCfgToString", text);
}

bool PhoneRecordTexts::SerializeStaticProfileExToString(const PBXStaticProfileData& record,
                                                        Text& text) {
  return Serialize<StaticProfileEx>(record, "SerializeStaticProfileExToString", text);
}
