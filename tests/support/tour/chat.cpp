#include <future>
#include <memory>

#include "tests/support/message_broker.h"
#include "tests/support/tour/script.h"

namespace {

/// The broker starts while the tour begins, and who asks for it waits until it listens.
const TourScript kBroker([](WebService& web) {
  static const auto broker =
      std::async(std::launch::async, [] { return std::make_unique<MessageBroker>(); }).share();
  web.On("/tour/broker",
         [](const ReceivedRequest&) { return ScriptedReply{.body = broker.get()->Url()}; });
});

}  // namespace
