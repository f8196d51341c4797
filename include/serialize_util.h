// Larger records as texts, in which host, server and other processes pass them on.
#pragma once

#include <map>
#include <variant>

#include "platform/text.h"
#include "records/amendment.h"
#include "records/remote.h"
#include "records/room_info.h"

struct PolicyHeaderInfo {
  using Value = std::variant<Welm::CStringT, bool, int32_t>;

  Welm::CStringT m_strPolicyId;
  Welm::CStringT m_strMinClientVer;
  std::map<Welm::CStringT, Value> m_mapFeatureControl;
};

/// The texts are Base64 and hold passwords and tokens. An operation that answers false has changed
/// nothing. Reading adds to the lists of a record, and writing leaves some of its members out.
class IQuroSerializeUtil {
 public:
  virtual ~IQuroSerializeUtil() = default;

  virtual bool ReadProfileAmendment(const Welm::CStringT& text, ProfileAmendmentData& record) = 0;
  virtual bool WriteProfileAmendment(Welm::CStringT& text, const ProfileAmendmentData& record) = 0;
  virtual bool ReadRemoteControlRequest(const Welm::CStringT& text,
                                        RemoteControlRequestData& record) = 0;
  virtual bool WriteRemoteControlRequest(Welm::CStringT& text,
                                         const RemoteControlRequestData& record) = 0;
  virtual bool ReadQHInfos(const Welm::CStringT& text, QHInfosData& record) = 0;
  /// False also for a record that has nothing to write.
  virtual bool WriteQHInfos(Welm::CStringT& text, const QHInfosData& record) = 0;

  /// Adds the pairs of "name=value&name=value", of which names and values may be percent-escaped.
  /// The first value of a name stays, also one that the map held before.
  virtual bool DecodeBase64KeyValueList(const Welm::CStringT& text,
                                        std::map<Welm::CStringT, Welm::CStringT>& pairs) = 0;

  /// Takes what the JSON header says about the client's policy.
  virtual bool ParsePolicyHeader(const Welm::CStringT& text, PolicyHeaderInfo& policy) = 0;

  /// Null: this system has no domain utility.
  virtual void* QueryNetDomainUtil(void* first, void* second) = 0;
};
