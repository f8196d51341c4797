// One attempt to get an answer: what happens to it on the way, and what that means in the end.
#pragma once

#include <curl/curl.h>

#include <chrono>
#include <cstdint>

namespace NV_webservice::httprequest {

/// What libcurl knows of a transfer.
template <class T>
T Info(CURL* handle, CURLINFO what) {
  T value{};
  curl_easy_getinfo(handle, what, &value);
  return value;
}

class Attempt {
 public:
  Attempt() = default;
  /// `mayRepeat`: it does no harm when a server performs the request twice. `isPart`: the transfer
  /// library moves a file with it, and judges the body itself.
  Attempt(CURL* handle, bool mayRepeat, bool isPart)
      : m_handle(handle), m_mayRepeat(mayRepeat), m_isPart(isPart) {}

  // On the way.

  /// The request is about to leave, perhaps once more. False: it must not, since the server may
  /// have it already.
  bool Leave(int localPort);
  /// Whether it would now travel in the clear, and didn't before.
  bool BecomesReadable(bool isEncrypted);
  void EndWithRedirect() { m_endsWithRedirect = true; }
  void BeginAnswer(int32_t status);
  void EndHeader() { m_isHeaderOpen = false; }
  /// libcurl's own limit counts a byte now and then as none, but servers ask for patience that way.
  /// `moved`: bytes in both directions.
  bool StandsStill(int64_t moved, std::chrono::seconds patience);
  void RestartPatience() { m_moved = -1; }
  /// For a busy server. Its connection may go on with other requests.
  void WaitNoLonger(std::chrono::seconds patience);

  // In the end.

  /// libcurl doesn't always see what has happened.
  CURLcode ResultOf(CURLcode code) const;
  bool HasLeft() const { return m_departures > 0; }
  /// The local port of its last connection.
  int LeftFrom() const { return m_leftFrom; }
  bool GotNothing() const { return m_gotNothing; }
  /// Its connection has ended under it, and sending it again does no harm. libcurl leaves that to
  /// its caller.
  bool LostItsConnection(int32_t curlCode) const;
  /// libcurl had put the request on a connection to a proxy that was still being made. Not one byte
  /// has left.
  bool FoundNoConnection(int32_t curlCode) const;
  const char* ErrorText() const { return m_errorText; }

 private:
  bool HasNeverArrived() const;

  CURL* m_handle = nullptr;
  bool m_mayRepeat = false;
  bool m_isPart = false;

  int m_departures = 0;             // how often the request began to leave
  int m_leftFrom = 0;               // the local port of its last connection
  bool m_leftByHttp2 = false;       // the same connection's protocol
  bool m_leftEncrypted = false;     // over the same connection
  bool m_hadError = false;          // before it left last: libcurl then keeps quiet about others
  bool m_isAnswered = false;        // since it left last
  bool m_isHeaderOpen = false;      // an answer has begun, and its header hasn't ended
  bool m_gotNothing = false;        // the connection ended without an answer
  bool m_neverArrived = false;      // and surely without having taken the request along
  bool m_endsWithRedirect = false;  // which the request must not follow
  bool m_isBusy = false;            // the server, which has no room for more
  bool m_stoodStill = false;        // for too long
  int64_t m_moved = -1;             // -1 before it begins
  std::chrono::steady_clock::time_point m_movedAt, m_lookedAt;
  char m_errorText[CURL_ERROR_SIZE] = {};  // the first error since the request began to leave
};

}  // namespace NV_webservice::httprequest
