#include <chrono>
#include <cstdio>
#include <optional>

#include "chat/mqtt_api.h"
#include "host/tour.h"

namespace {

struct PushSink : IMQTTServiceSink {
  void OnConnAck(int32_t code) override { connected = code; }
  void OnDisconnected(int32_t) override { isGone = true; }
  void OnSubAck(int32_t code, int32_t) override { subscribed = code; }
  void OnMessage(const Text&, bool, std::string_view data, const Text&) override { message = data; }
  std::optional<int32_t> connected, subscribed;
  std::string message;
  bool isGone = false;
};

}  // namespace

/// The host writes to itself.
void ShowChat(Tour& tour) {
  if (tour.service.empty()) return;
  Welm::CStringT broker;
  const int isThere =
      tour.api.SendRawRequestSync(tour.service + "/tour/broker", nullptr, 0, "", broker);
  Require(isThere, "there is no broker");
  using Clock = std::chrono::steady_clock;
  PushSink sink;
  tour.api.SetMQTTSink(&sink, "example", "");
  const AtEnd leave{[&] { tour.api.SetMQTTSink(nullptr, "", ""); }};
  IMQTTService& service = *tour.api.GetMQTTService();
  const auto isHeard = [&](const auto& holds) { return tour.module.TickUntil(holds); };
  Require(service.Connect(broker, "example", "") &&
              isHeard([&] { return sink.connected.has_value(); }) && *sink.connected == 0,
          "no connection to the broker");
  service.Subscribe({"example/chat"});
  Require(isHeard([&] { return sink.subscribed.has_value(); }) && *sink.subscribed == 0,
          "the broker refuses a subscription");

  const auto begin = Clock::now();
  service.Publish("example/chat", "example", 1, "Hello");
  Require(isHeard([&] { return !sink.message.empty(); }), "the broker pushes no message");
  const std::chrono::duration<double, std::milli> took = Clock::now() - begin;
  printf("\"%s\" went to the broker and came back in %.2f ms\n", sink.message.c_str(),
         took.count());
  service.Disconnect();
  Require(isHeard([&] { return sink.isGone; }), "the broker keeps the connection");
}
