#include "tests/support/message_broker.h"
#include "tests/support/tour/script.h"

namespace {

const TourScript kBroker([](WebService& web) {
  static const MessageBroker broker;
  web.On("/tour/broker", {.body = broker.Url()});
});

}  // namespace
