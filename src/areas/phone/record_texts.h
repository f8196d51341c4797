#pragma once

#include "core/web_service_crypto_util.h"
#include "phone/phone_service_api.h"

class PhoneRecordTexts : public virtual IPhoneRecordTexts {
 public:
  explicit PhoneRecordTexts(QuroCryptoUtilImp_webService& crypto) : m_crypto(crypto) {}

  bool DecodeCloudPBX(const Text& text, CloudPBXData& record) override;
  bool DecodePhoneMessage(const Text& text, PBXPhoneMessageData& record) override;
  bool DecodeSessionEngaged(const Text& text, PBXSessionEngagedData& record) override;
  bool DecodeExtension(const Text& text, PBXExtensionData& record) override;
  bool DecodeResolvedSyncResponse(const Text& text,
                                  NV_webservice::CloudPBXSyncResponse& response) override;
  bool DecodeKeysPositions(const Text& text, PBXKeysPositionsResponseData& record) override;
  bool DecodePhoneMessageContact(const Text& text, PBXPhoneMessageContactData& record) override;
  bool DecodeSessionTransfer(const Text& text, PBXSessionTransferData& record) override;
  bool DecodeFaxLog(const Text& text, PBXFaxLogData& record) override;

  bool ParseStringToCloudPBX(const Text& text, CloudPBXData& record) override;
  bool ParseStringToUserProfile(const Text& text, PBXProfileData& record) override;
  bool ParseStringToP2PCfg(const Text& text, PBXP2PData& record) override;
  bool ParseStringToStaticProfileEx(const Text& text, PBXStaticProfileData& record) override;

  bool ParseStringToCloudPBXV2(const Text& text, CloudPBXData& record) override;
  bool ParseStringToUserProfileV2(const Text& text, PBXProfileData& record) override;
  bool ParseStringToP2PCfgV2(const Text& text, PBXP2PData& record) override;
  bool ParseStringToStaticProfileExV2(const Text& text, PBXStaticProfileData& record) override;

  bool SerializeCloudPBXToString(const CloudPBXData& record, Text& text) override;
  bool SerializeUserProfileToString(const PBXProfileData& record, Text& text) override;
  bool SerializeP2PCfgToString(const PBXP2PData& record, Text& text) override;
  bool SerializeStaticProfileExToString(const PBXStaticProfileData& record, Text& text) override;

 private:
  template <class Message, class Record>
  bool ReadProtected(const Text& text, const char* name, Record& record);

  QuroCryptoUtilImp_webService& m_crypto;
};
