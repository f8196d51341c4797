// Something that lives with the hub and takes part in its days.
#pragma once

#include "platform/text.h"
#include "platform/time.h"

namespace com::norvane::webapp::proto {
class Response;
}
struct SessionTokenSet_s;

struct HubService {
  virtual ~HubService() = default;

  virtual void AfterInit() {}
  virtual void BeforeTerm() {}
  /// `now` is no earlier than what others have noted in the same tick, such as when a reply came.
  virtual void OnIdle(Welm::Time /*now*/) {}
  virtual void NetworkChanged(bool /*up*/) {}
  /// In every tick until a new web session id has been seen in use: send what waits for it.
  virtual void SessionRenewed() {}
  /// No new id has come in time: give up what waits for it.
  virtual void SessionRefreshFailed() {}
  /// Nobody is signed in any more: whatever waits ends, and nothing of the user's stays.
  virtual void SignedOut() {}
  /// `phoneKey` is the phone's own; empty when there is none.
  virtual void KeysRenewed(const SessionTokenSet_s& /*keys*/,
                           const Welm::CSensitiveStringT& /*phoneKey*/) {}
  /// A reply to the signed-in user or (`inMeeting`) to a participant says how things are served.
  virtual void ServerSettings(const com::norvane::webapp::proto::Response& /*reply*/,
                              bool /*inMeeting*/) {}
  virtual void AppActive() {}
  virtual void AppInActive() {}
};
