// A transfer whose server is judged by the verifier alone.
#pragma once

#include <string>
#include <vector>

#include "platform/tls.h"

struct Verdict {
  int code = 0;    // libcurl's
  int status = 0;  // HTTP's
  qbtls::ConnStatus connection;
  std::vector<bool> reports;  // what the listener heard
};

struct Route {
  std::string connect_to = {};         // "host:port:host:port"
  std::string proxy = {};              // its address; empty: none
  std::string proxy_server_name = {};  // whom an HTTPS proxy must prove to be
};

/// Judges `times` connections, one after the other; the verdict is about the last. Without a name
/// of its own, `config` gets the host of the URL.
Verdict Fetch(const std::string& url, qbtls::TLSConfig config = {}, const Route& route = {},
              int times = 1);
