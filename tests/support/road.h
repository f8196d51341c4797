// Everything that a request passes on its way: the hub's core, the request client and the engine.
// Only the areas are missing; a test adds those that it needs.
#pragma once

#include <functional>
#include <thread>

#include "qWebService/request_client_side.h"
#include "tests/support/http_message.h"
#include "tests/support/started_host.h"

class Road : public StartedHost {
 protected:
  Road() : side(core) { side.AfterInit(); }
  ~Road() override { side.BeforeTerm(); }

  void Tick() {
    side.OnIdle(Welm::Time::Now());
    core.session.OnIdle(Welm::Time::Now());
  }
  void TickUntil(const std::function<bool()>& holds) {
    for (int i = 0; i < 200'000 && !holds(); ++i) {
      Tick();
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(holds());
  }

  HubCore core;
  RequestClientSide side;
};

/// What a server has received, as one line:
///
///   POST /conf/invitees?q=1 [cv=6.1&mn=123] {"json":1}
///
/// The fields of a form stand in brackets; bodies of bytes are hexadecimal.
inline std::string Arrived(const ReceivedRequest& request) {
  std::string text = request.method + " " + request.target, fields;
  for (const FormField& field : request.Fields()) {
    fields += (fields.empty() ? "" : "&") + field.name + "=" + field.value;
  }
  if (!fields.empty()) return text + " [" + fields + "]";
  if (request.body.empty()) return text;
  text += ' ';
  const bool isBytes = request.Header("Content-Type").find("protobuf") != std::string::npos;
  if (!isBytes) return text + request.body;
  for (const unsigned char c : request.body) {
    constexpr char kDigits[] = "0123456789abcdef";
    text += {kDigits[c >> 4], kDigits[c & 15]};
  }
  return text;
}
