// Whether chat contacts are there, and when the user doesn't want to be disturbed. The host names
// the server, and the chat address (`jid`) and resource that the user has there.
#pragma once

#include <map>

#include "records/account.h"

struct PresenceSubscribeParams_s {
  std::vector<Welm::CStringT> jids;
  Welm::CStringT expireTime;      // for all of them, in milliseconds since 1970
  int64_t expireBaseSeconds = 0;  // without such a time they expire five minutes later than this
  std::map<Welm::CStringT, Welm::CStringT> jidExpireTimes;  // or at their own time
};

struct PresPolicy_s {
  enum Type : int32_t { kSnooze = 1, kDoNotDisturb = 2, kOutOfOffice = 3 };

  int32_t type = 0;
  Welm::CStringT from, to;
  Welm::CStringT duration;  // of a snooze
  int32_t isDelete = 0;     // not 0: the server forgets the policy
};

class IPresence {
 public:
  using Text = Welm::CStringT;
  virtual ~IPresence() = default;

  /// True also when there is nobody to ask about.
  virtual bool SubscribePresenceToQpns(const PresenceSubscribeParams_s& params, const Text& server,
                                       const Text& resource, const Text& jid) = 0;
  virtual bool SendPresPolicyToQpns(const PresPolicy_s& policy, const Text& server,
                                    const Text& resource, const Text& jid, Text& requestId) = 0;
  virtual bool GetPresPolicyFromQpns(const Text& server, const Text& resource, const Text& jid,
                                     Text& requestId) = 0;
};

/// Subscription and policy are told only when the reply can be read.
class IPresenceSink {
 public:
  using Text = Welm::CStringT;
  virtual ~IPresenceSink() = default;

  virtual void OnSubscribePresenceToQpns(const Text& /*id*/, int32_t /*code*/,
                                         const std::vector<PresenceInfo_s>& /*people*/) {}
  virtual void OnSendPresPolicyToQpns(const Text& /*id*/, int32_t /*code*/) {}
  virtual void OnGetPresPolicyFromQpns(const Text& /*id*/, int32_t /*code*/,
                                       const PresPolicyInfo_s& /*policy*/) {}
};
