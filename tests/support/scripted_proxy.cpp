#include "tests/support/scripted_proxy.h"

#include <openssl/evp.h>

#include <charconv>

namespace {

std::string BasicLogin(const std::string& login) {
  std::string encoded(login.size() * 4 / 3 + 5, '\0');
  const int length =
      EVP_EncodeBlock(reinterpret_cast<unsigned char*>(encoded.data()),
                      reinterpret_cast<const unsigned char*>(login.data()), int(login.size()));
  encoded.resize(size_t(length));
  return "Basic " + encoded;
}

/// The port of "host:port", "[::1]:port" or "host".
int PortOf(std::string_view authority, int fallback) {
  const size_t colon = authority.find_last_of(":]");
  if (colon == authority.npos || authority[colon] == ']') return fallback;
  std::from_chars(authority.data() + colon + 1, authority.data() + authority.size(), fallback);
  return fallback;
}

}  // namespace

ScriptedProxy::ScriptedProxy(ProxyScript script, const ServerIdentity& identity)
    : m_script(std::move(script)), m_server(identity, [this](Stream& client) { Serve(client); }) {}

std::string ScriptedProxy::Url(const std::string& scheme) const {
  return scheme + "://127.0.0.1:" + std::to_string(Port());
}

void ScriptedProxy::Change(ProxyScript script) {
  const std::lock_guard lock(m_mutex);
  m_script = std::move(script);
}

std::vector<ReceivedRequest> ScriptedProxy::Requests() const {
  const std::lock_guard lock(m_mutex);
  return m_requests;
}

void ScriptedProxy::Serve(Stream& client) {
  RequestReader reader(client);
  for (ReceivedRequest request; reader.Next(request);) {
    ProxyScript script;
    {
      const std::lock_guard lock(m_mutex);
      m_requests.push_back(request);
      script = m_script;
    }
    const bool welcome =
        script.login.empty() || request.Header("Proxy-Authorization") == BasicLogin(script.login);
    ScriptedReply reply{.status = script.refusal, .silent = script.silent};
    if (!welcome) {
      reply.status = 407;
      reply.body = "Who are you?";
      for (const auto& offer : script.challenges) {
        reply.headers.push_back("Proxy-Authenticate: " + offer);
      }
    }
    if (reply.status || reply.silent) {
      if (!Send(client, request, reply)) return;
      continue;
    }
    return request.method == "CONNECT" ? Tunnel(client, request) : Forward(client, request);
  }
}

void ScriptedProxy::Tunnel(Stream& client, const ReceivedRequest& request) {
  const auto server = ConnectToLoopback(PortOf(request.target, 443));
  // The length of a tunnel isn't announced.
  client.Write(server ? "HTTP/1.1 200 Connected\r\n\r\n"
                      : "HTTP/1.1 502 Unreachable\r\nContent-Length: 0\r\n\r\n");
  if (server) client.Relay(*server);
}

void ScriptedProxy::Forward(Stream& client, const ReceivedRequest& request) {
  std::string_view rest = request.target;
  rest.remove_prefix(std::min(rest.size(), rest.find("://") + 3));
  const std::string_view authority = rest.substr(0, rest.find('/'));
  rest.remove_prefix(authority.size());

  const auto server = ConnectToLoopback(PortOf(authority, 80));
  if (!server) {
    Send(client, request, {.status = 502});
    return;
  }
  std::string text = request.method + " " + (rest.empty() ? "/" : std::string(rest)) +
                     " HTTP/1.1\r\nConnection: close\r\n";
  for (const auto& line : request.headers) {
    // The rest of the line is for the proxy itself.
    if (!line.starts_with("Proxy-")) text += line + "\r\n";
  }
  server->Write(text + "\r\n" + request.body);
  client.Relay(*server);
}
