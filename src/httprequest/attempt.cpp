#include "httprequest/attempt.h"

#include <string_view>
#include <utility>

#include "httprequest/closed_sockets.h"
#include "httprequest/qbtls/curl.h"

namespace NV_webservice::httprequest {

/// When a kept connection ends without an answer, libcurl sends the request again on another one.
/// Of a meeting there would then be two. One that the server has surely never received gets a
/// transfer of its own instead, in which the next end can be judged just as well.
bool Attempt::Leave(int localPort) {
  const bool isShared = qbtls::Curl::SpeaksHttp2(m_handle);
  // To libcurl, a connection on which there is still something to read hasn't ended.
  const bool isTooLate = isShared && !HasLeft() && !m_mayRepeat && HasPeerLeft(localPort);
  m_gotNothing = isTooLate || (HasLeft() && !m_isAnswered && !m_mayRepeat);
  m_neverArrived = isTooLate || (m_gotNothing && HasNeverArrived());
  if (m_gotNothing) return false;

  // libcurl keeps only the first error of a transfer. What happened to others' connections, before
  // this request left, must not take its place.
  if (!HasLeft()) curl_easy_setopt(m_handle, CURLOPT_ERRORBUFFER, m_errorText);
  m_hadError = m_errorText[0] != 0;
  ++m_departures;
  m_leftFrom = localPort;
  m_leftByHttp2 = isShared;
  m_isAnswered = false;
  return true;
}

/// Whether the connection's end tells that the server hasn't seen the request.
bool Attempt::HasNeverArrived() const {
  if (m_hadError || Info<long>(m_handle, CURLINFO_RESPONSE_CODE) != 0) return false;
  const std::string_view error = m_errorText;
  if (m_leftByHttp2) return error.empty();  // the server has said that it won't look at it
  // A peer that resets the connection doesn't tell any more what it has received. It does when only
  // our farewell came too late.
  return (error.empty() || error.starts_with("Send failure")) && EndedUnheard(m_leftFrom);
}

bool Attempt::BecomesReadable(bool isEncrypted) {
  return std::exchange(m_leftEncrypted, isEncrypted) && !isEncrypted;
}

void Attempt::BeginAnswer(int32_t status) {
  // A proxy that has just opened a tunnel is no server.
  if (status == Info<long>(m_handle, CURLINFO_RESPONSE_CODE)) m_isAnswered = true;
  m_isHeaderOpen = true;
}

bool Attempt::StandsStill(int64_t moved, std::chrono::seconds patience) {
  const auto now = std::chrono::steady_clock::now();
  if (m_moved < 0) m_lookedAt = now;
  if (std::exchange(m_moved, moved) != moved) m_movedAt = now;
  // To Linux, a server that says again and again that it is busy is as silent as a dead one.
  if (m_isBusy || now - m_lookedAt >= std::chrono::seconds(1)) {
    m_lookedAt = now;
    if (IsPeerFull(m_leftFrom)) {
      m_isBusy = true;
      SetLongestSilence(m_leftFrom, patience);
    } else {
      WaitNoLonger(patience);
    }
  }
  m_stoodStill = now - m_movedAt >= patience;
  return m_stoodStill;
}

void Attempt::WaitNoLonger(std::chrono::seconds patience) {
  if (!std::exchange(m_isBusy, false)) return;
  SetLongestSilence(m_leftFrom, std::chrono::milliseconds(patience) / 4);
}

CURLcode Attempt::ResultOf(CURLcode code) const {
  if (m_stoodStill) return CURLE_OPERATION_TIMEDOUT;
  if (m_endsWithRedirect) return CURLE_OK;
  // On a new connection, libcurl doesn't even try again.
  const bool isUnanswered = HasLeft() && !m_isAnswered && !m_mayRepeat;
  if (m_gotNothing || (isUnanswered && code == CURLE_RECV_ERROR)) return CURLE_GOT_NOTHING;
  // To libcurl, a server that goes away between two header lines has sent an empty body.
  return code == CURLE_OK && m_isHeaderOpen && !m_isPart ? CURLE_PARTIAL_FILE : code;
}

bool Attempt::LostItsConnection(int32_t curlCode) const {
  constexpr int kMostRepeatsOfLibcurl = 5;  // when a server has refused to look at it
  constexpr unsigned kNewerLibcurl = 0x080100;
  if (m_neverArrived || FoundNoConnection(curlCode)) return true;
  switch (curlCode) {
    case CURLE_HTTP2:
      // The server has said that it won't look at this request. Newer versions of libcurl repeat
      // that themselves, and say this when a connection has ended without a word.
      if (curl_version_info(CURLVERSION_NOW)->version_num < kNewerLibcurl) return true;
      [[fallthrough]];
    case CURLE_PARTIAL_FILE:
    case CURLE_GOT_NOTHING:
    case CURLE_SEND_ERROR:
    case CURLE_RECV_ERROR: {
      const bool wasKept = Info<long>(m_handle, CURLINFO_NUM_CONNECTS) == 0;
      const bool wasRefusedTimeAndAgain = m_leftByHttp2 && m_departures > kMostRepeatsOfLibcurl;
      return wasRefusedTimeAndAgain || (wasKept && HasLeft() && m_mayRepeat);
    }
    default:
      return false;
  }
}

bool Attempt::FoundNoConnection(int32_t curlCode) const {
  return curlCode == CURLE_FAILED_INIT && HasLeft() &&
         Info<long>(m_handle, CURLINFO_REQUEST_SIZE) == 0;
}

}  // namespace NV_webservice::httprequest
