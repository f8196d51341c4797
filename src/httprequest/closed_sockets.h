// What a connection's socket tells that libcurl doesn't look at: whether the peer has gone, whether
// it has received what was sent last, and whether it has room for more.
#pragma once

#include <curl/curl.h>

#include <chrono>

namespace NV_webservice::httprequest {

/// Of libcurl, which is told to use this.
void NoteSocket(curl_socket_t socket);
int CloseSocket(void*, curl_socket_t socket);

/// Whether the connection that this thread has open at `localPort` has been ended by its peer.
bool HasPeerLeft(int localPort);

/// Whether the peer of that connection answers, but has no room for what is still to be sent.
bool IsPeerFull(int localPort);
/// The connection ends when its peer confirms nothing for so long.
void SetLongestSilence(int localPort, std::chrono::milliseconds time);

/// Whether the connection that this thread last closed at `localPort` ended before the peer had
/// received all that was sent to it.
bool EndedUnheard(int localPort);

}  // namespace NV_webservice::httprequest
