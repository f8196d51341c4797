// What a connection's socket still tells when it is closed: whether the peer has received what was
// sent last.
#pragma once

#include <curl/curl.h>

namespace NV_webservice::httprequest {

/// Closes a socket of libcurl, which is told to use this.
int CloseSocket(void*, curl_socket_t socket);

/// Whether the connection that this thread last closed at `localPort` ended before the peer had
/// received all that was sent to it.
bool EndedUnheard(int localPort);

}  // namespace NV_webservice::httprequest
