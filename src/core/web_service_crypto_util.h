// The hub's crypto utility, which also turns the larger records into texts and back.
#pragma once

#include "crypto/crypto_util_imp.h"
#include "serialize_util.h"

class QuroCryptoUtilImp_webService : public NV_webservice::QuroCryptoUtilImp,
                                     public IQuroSerializeUtil {
 public:
  bool ReadProfileAmendment(const Welm::CStringT& text, ProfileAmendmentData& record) override;
  bool WriteProfileAmendment(Welm::CStringT& text, const ProfileAmendmentData& record) override;
  bool ReadRemoteControlRequest(const Welm::CStringT& text,
                                RemoteControlRequestData& record) override;
  bool WriteRemoteControlRequest(Welm::CStringT& text,
                                 const RemoteControlRequestData& record) override;
  bool ReadQHInfos(const Welm::CStringT& text, QHInfosData& record) override;
  bool WriteQHInfos(Welm::CStringT& text, const QHInfosData& record) override;
  bool DecodeBase64KeyValueList(const Welm::CStringT& text,
                                std::map<Welm::CStringT, Welm::CStringT>& pairs) override;
  bool ParsePolicyHeader(const Welm::CStringT& text, PolicyHeaderInfo& policy) override;
  void* QueryNetDomainUtil(void*, void*) override { return nullptr; }
};
