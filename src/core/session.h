// The web session of the signed-in client: its keys, their renewal, and the requests that wait for
// it.
//
// A server that doesn't accept a request's session id any more asks for the request again. It goes
// out at once when there is a newer id by now, and else waits until there is one.
#pragma once

#include <memory>

#include "core/hub_service.h"
#include "core/key_service.h"
#include "core/session_memo.h"
#include "platform/text.h"

namespace NV_webservice::httprequest {
class CHttpRequest;
}
struct HubCore;

class QuroSessionMgr : public HubService {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;

  explicit QuroSessionMgr(HubCore& core);

  // The keys.

  /// How long a key lasts when nobody says so, in seconds.
  static constexpr int64_t kUsualLifetime = 7140;

  CQuroSessionMemo& GetMemo(SessionMemoIndex memo) { return m_memos[memo]; }
  void SetMemo(SessionMemoIndex memo, const Welm::CSensitiveStringT& value,
               int64_t lifetime = kUsualLifetime);

  // Replies that ask for another session id. One to a former user is taken as it is.

  /// Sends the request again, as soon as that makes sense. This one stays with its owner. False:
  /// take the reply as it is.
  bool OnRequestDone(const CHttpRequest& request);
  /// The same if the result code asks for it.
  bool ResendForResultCode(const CHttpRequest& request, int32_t resultCode);
  /// A request has carried that id and was refused. False: a new one can't be asked for.
  bool UpdateWebSessionState(const Welm::CSensitiveStringT& carried);
  /// The same, but one that left before the newest id came renews nothing: it may leave again.
  bool UpdateWebSessionState(const CHttpRequest& refused);
  /// The same for the typed request behind it, which waits for a new id and is then sent again.
  /// False: it doesn't wait.
  bool ParkRequestAndUpdateSession(BaseRequest& typed, const CHttpRequest& request);
  /// The same if the result code of its reply asks for it. False: take the reply as it is.
  bool ParkForResultCode(BaseRequest& typed, const CHttpRequest& request, int32_t resultCode);
  bool RefreshWebSessionIDIfDue();

  void OnIdle(Welm::Time now) override;
  void BeforeTerm() override;

  // The key service of end-to-end encryption.

  /// Without a token, the session's own keys have to do.
  void AddKmsHeaders(CHttpRequest& request, const Welm::CSensitiveStringT& token);
  void SendE2EKmsRefreshTokenRequest();

 private:
  bool HasNewerId(const CHttpRequest& request) const;
  bool RefreshIfDue(Welm::Time now, int64_t spacing);
  void CheckQuroWebSessionState(Welm::Time now);
  void CheckQuroWebForceLogoutSessionState(Welm::Time now);
  void SendWhatWaits();
  void GiveUpWhatWaits();

  void OnE2EKmsRefreshTokenDone(const E2EKmsRefreshTokenRequest& request);

  HubCore& m_core;
  SessionMemos& m_memos;  // the user's
  bool m_isRefreshDelayed = false;
  std::unique_ptr<E2EKmsRefreshTokenRequest> m_keyServiceRefresh;  // may be under way
  bool m_isKeyServiceRefreshRunning = false;
  Welm::Time m_lastKeyServiceRefresh;
};
