#include <cstdio>
#include <memory>

#include "host/tour.h"
#include "telemetry/chat.h"

void ShowTelemetry(Tour& tour) {
  // Telemetry objects are created by the names under which the module exports them.
  const auto create = tour.module.Find<decltype(QuroSnowplow_Create_chat_ChatInteract)>(
      "QuroSnowplow_Create_chat_ChatInteract");
  Require(create, "the module exports no telemetry objects");
  const std::unique_ptr<QuroSnowplow::ISnowplowObject> object(create());

  static_cast<QuroSnowplow::IQS_chat_ChatInteract*>(object.get())
      ->set_product_type(e_chat_ChatInteract_product_type_chat)
      ->set_event_source(e_chat_ChatInteract_event_source_hover_on_avatar)
      ->set_feature_name(e_chat_ChatInteract_feature_name_shared_space)
      ->set_event_type(e_chat_ChatInteract_event_type_clicked)
      ->set_event_name(e_chat_ChatInteract_event_name_message_invitees);

  std::string text;
  static_cast<QuroSnowplow::ISnowplowJsonSerial*>(object->queryInterface(-2))->writeJson(text);
  printf("%s\n", text.c_str());
}
