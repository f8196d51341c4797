#include "commuter/session.h"

#include "httprequest/http_request.h"

namespace commuter {
namespace {

constexpr int64_t kCommonLimit = 65'536;

}  // namespace

commuter_curlsession::commuter_curlsession(commuter_sink_t& sink,
                                           const commuter_session_params& params,
                                           CHttpRequest& request)
    : sink(sink), params(params), request(request) {
  handles.emplace_back(*this, request);
}

void commuter_curlsession::AddSecondHandle() {
  handles.emplace_back(*this, request.MakeSecondStream());
}

bool commuter_curlsession::GoesOnAfter(int64_t moved, commuter_handle& handle) {
  constexpr int64_t kLittle =
      65'536;  // whoever sends no more at a time isn't asked without a pause
  if (moved > 0 && moved < kLittle) handle.WaitFor(std::chrono::seconds(1));
  return moved > 0;
}

bool commuter_curlsession::IsExpired() const {
  const bool asksUser = handles.front().state == commuter_handle::kParked;
  if (asksUser) return false;  // he may have to look for his password
  return (Welm::Time::Uptime() - m_lastActivity).InSeconds() >= Patience();
}

int64_t commuter_curlsession::SpeedLimit(bool isLimited) const {
  if (!isLimited || HasFlag(kNoSpeedLimit)) return 0;
  if (params.speedLimit >= 0) return params.speedLimit;
  return followsSwitch ? kCommonLimit : 0;
}

int32_t PlainSession::OnDone(commuter_handle& handle, CURLcode result) {
  const long status = handle.Status();
  m_isDone = result == CURLE_OK && status < 300;
  if (result != CURLE_OK) return result;
  return m_isDone ? 0 : int32_t(status);
}

}  // namespace commuter
