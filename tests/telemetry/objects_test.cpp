// The rules that all telemetry classes share, shown on the classes that use them.
#include <gmock/gmock.h>
#include <json/json.h>

#include <functional>
#include <memory>
#include <thread>

#include "telemetry/calendar.h"
#include "telemetry/chat.h"
#include "telemetry/classes/chat.h"
#include "telemetry/client.h"
#include "telemetry/meetings.h"
#include "telemetry/object_id.h"
#include "telemetry/objects/masking.h"

namespace QuroSnowplow {
namespace {

using testing::EndsWith;
using testing::HasSubstr;
using testing::Not;
using testing::StartsWith;

template <class Object>
std::unique_ptr<Object> Create(ObjectID id) {
  return std::unique_ptr<Object>(static_cast<Object*>(QuroSnowplowUtils::createObject(id)));
}

struct Written {
  bool valid;
  std::string text;
};

/// The object's text; both ways of writing must agree on it.
Written Write(ISnowplowObject& object) {
  ISnowplowJsonSerial* serial = QuroSnowplowUtils::queryJsonSerialObject(&object);

  Json::Value json;
  const bool valid = serial->getJson(json);
  std::string text = "kept:";
  EXPECT_EQ(serial->writeJson(text), valid);
  EXPECT_EQ(text + "\n", "kept:" + Json::FastWriter().write(json));
  return {valid, text.substr(5)};
}

constexpr char kCommon[] =
    R"("data_collection_flag":0,"is_required_event":false,"sampling_config_version":"0.1",)"
    R"("sampling_rate":1.0,"when_collection_toggle_off_action":"disabled")";

/// While it lives, identifiers are hashed as `<value|key>`.
class Crypt : public ISnowplowCrypt {
 public:
  Crypt() { QuroSnowplowUtils::setCrypt(this); }
  ~Crypt() override { QuroSnowplowUtils::setCrypt(nullptr); }
  std::string hash(const char* value, const char* key) override {
    return std::string("<") + value + "|" + key + ">";
  }
};

TEST(TelemetryObjectTest, WritesAnEntityAndUnsetsAPropertyByAWrongNumber) {
  auto event = Create<IQS_calendar_CalendarEventEntity>(ObjectID_calendar_CalendarEventEntity);
  event->set_calendar_event_id("evt1");
  event->set_calendar_sidebar_status(e_calendar_CalendarEventEntity_calendar_sidebar_status(1));

  const Written complete = Write(*event);
  EXPECT_TRUE(complete.valid);
  EXPECT_EQ(complete.text,
            R"({"data":{"calendar_event_id":"evt1","calendar_sidebar_status":"sidebar_on",)" +
                std::string(kCommon) +
                R"(},"schema":"iglu:us.quro.calendar.entities/CalendarEvent/jsonschema/1-0-1"})");

  event->set_calendar_sidebar_status(e_calendar_CalendarEventEntity_calendar_sidebar_status(3));
  const Written incomplete = Write(*event);
  EXPECT_FALSE(incomplete.valid);
  EXPECT_THAT(incomplete.text, Not(HasSubstr("calendar_sidebar_status")));
  EXPECT_EQ(event->getValidateError(), "calendar_sidebar_status error:should be setted");
}

TEST(TelemetryObjectTest, WritesAnEventInItsEnvelope) {
  auto event = Create<IQS_chat_ChatInteract>(ObjectID_chat_ChatInteract);
  event->set_product_type(e_chat_ChatInteract_product_type(1))
      ->set_event_source(e_chat_ChatInteract_event_source(11))
      ->set_feature_name(e_chat_ChatInteract_feature_name(37))
      ->set_event_type(e_chat_ChatInteract_event_type(2))
      ->set_event_location(e_chat_ChatInteract_event_location_NULL)
      ->set_event_name(e_chat_ChatInteract_event_name(45));

  const Written written = Write(*event);
  EXPECT_TRUE(written.valid);
  EXPECT_EQ(
      written.text,
      R"({"data":{"data":{"data_collection_flag":0,"event_location":null,)"
      R"("event_name":"message_invitees","event_source":"hover_on_avatar","event_type":"clicked",)"
      R"("feature_name":"shared_space","is_required_event":true,"product_type":"chat",)"
      R"("sampling_config_version":"0.1","sampling_rate":1.0,)"
      R"("when_collection_toggle_off_action":"disabled"},)"
      R"("schema":"iglu:us.quro.chat/ChatInteract/jsonschema/1-0-14"},)"
      R"("schema":"iglu:com.snowplowanalytics.snowplow/unstruct_event/jsonschema/1-0-0"})");

  event->set_event_name(e_chat_ChatInteract_event_name(1));
  EXPECT_THAT(Write(*event).text, AllOf(HasSubstr(R"("event_name":"reminder")"),
                                        HasSubstr(R"("is_required_event":true)")));
}

TEST(TelemetryObjectTest, TakesARequiredEventFromTheNumberOfItsNameAlone) {
  const auto create = [] {
    return Create<IQS_client_ClientInteract>(ObjectID_client_ClientInteract);
  };

  auto required = create();
  required->set_event_name(e_client_ClientInteract_event_name(409));
  EXPECT_TRUE(required->get_is_required_event());
  required->set_event_name("x");
  EXPECT_TRUE(required->get_is_required_event());

  auto other = create();
  other->set_event_name(e_client_ClientInteract_event_name(408));
  EXPECT_FALSE(other->get_is_required_event());
  other->set_event_name("join_from_room");
  EXPECT_FALSE(other->get_is_required_event());
}

/// Each step acts on one `chat_ChatEntity`, which has a property of every kind.
TEST(TelemetryObjectTest, SettersTurnAPropertyOnNullAndOff) {
  chat_ChatEntity chat;
  const auto permissions = [](int number) { return e_chat_ChatEntity_posting_permissions(number); };

  const struct {
    std::function<void()> step;
    const char* property;
    const char* json;  // null: not written
  } steps[] = {
      {[&] { chat.set_user_count(9007199254740993LL); }, "user_count", "9007199254740993"},
      {[&] { chat.set_user_count_null(); }, "user_count", "null"},
      {[&] { chat.set_created_date("a\"\xE2\x80\x99\n"); }, "created_date", R"("a\"\u2019\n")"},
      {[&] { chat.set_created_date(std::string("a\0b", 3)); }, "created_date", R"("a")"},
      {[&] { chat.set_chat_type(e_Chat_chat_type_p2p); }, "chat_type", R"("p2p")"},
      {[&] { chat.set_chat_type("any text"); }, "chat_type", R"("any text")"},
      {[&] { chat.set_chat_type(e_Chat_chat_type(7)); }, "chat_type", nullptr},
      {[&] { chat.set_is_public(false); }, "is_public", "false"},
      {[&] { chat.set_posting_permissions(permissions(3)); }, "posting_permissions", R"("custom")"},
      {[&] { chat.set_posting_permissions(permissions(4)); }, "posting_permissions", "null"},
      {[&] { chat.set_posting_permissions(permissions(5)); }, "posting_permissions", nullptr},
      {[&] { chat.set_posting_permissions(permissions(1)); }, "posting_permissions", R"("admin")"},
      {[&] { chat.set_posting_permissions(permissions(-1)); }, "posting_permissions", nullptr},
      {[&] { chat.append_admin_list_id("b")->append_admin_list_id("a"); }, "admin_list_id",
       R"(["b","a"])"},
      {[&] { chat.set_sampling_rate(0.1); }, "sampling_rate", "0.10000000000000001"},
      {[&] { chat.set_sampling_rate(-5); }, "sampling_rate", "-5"},
      {[&] { chat.set_sampling_rate(1LL << 62); }, "sampling_rate", "4611686018427387904"},
  };
  for (const auto& [step, property, json] : steps) {
    step();
    const std::string key = std::string("\"") + property + "\":";
    const std::string text = Write(chat).text;
    if (json)
      EXPECT_THAT(text, HasSubstr(key + json));
    else
      EXPECT_THAT(text, Not(HasSubstr(key)));
  }

  // The last number given stays, whatever came after it.
  chat.set_posting_permissions("everyone");
  EXPECT_EQ(chat.get_posting_permissions(), -1);
}

TEST(TelemetryObjectTest, AnswersQueriesByName) {
  chat_ChatEntity chat;
  QLogValue value(7);
  std::vector<std::string> elements;

  EXPECT_EQ(chat.queryPropertyType("sampling_rate"), kNumberProperty);
  EXPECT_EQ(chat.queryPropertyType("chat_type"), kTextProperty);
  EXPECT_EQ(chat.queryPropertyType("admin_list_id"), kListProperty);
  EXPECT_EQ(chat.queryPropertyType("Chat_type"), kNoProperty);
  EXPECT_EQ(chat.queryPropertyType(""), kNoProperty);

  EXPECT_FALSE(chat.queryPropertyValue("user_count", value));
  EXPECT_FALSE(chat.queryPropertyValue("no_property", value));
  EXPECT_EQ(*value.get<int>(), 7);

  // Null hides the last value from the collector, not from a query.
  chat.set_user_count(3)->set_user_count_null();
  ASSERT_TRUE(chat.queryPropertyValue("user_count", value));
  EXPECT_EQ(*value.get<long long>(), 3);

  EXPECT_TRUE(chat.queryPropertyValue("admin_list_id", elements));
  chat.append_admin_list_id("a")->append_admin_list_id("b")->set_admin_list_id_null();
  EXPECT_TRUE(chat.queryPropertyValue("admin_list_id", elements));
  EXPECT_FALSE(chat.queryPropertyValue("chat_type", elements));
  EXPECT_THAT(elements, testing::ElementsAre("a", "b"));
}

TEST(TelemetryObjectTest, SaysWhatIsWrongAndWritesItAllTheSame) {
  auto event = Create<IQS_calendar_CalendarInteract>(ObjectID_calendar_CalendarInteract);
  EXPECT_EQ(event->getValidateError(), "");
  event->set_event_type("tap");
  event->set_when_collection_toggle_off_action("Masked");

  EXPECT_THAT(Write(*event).text, HasSubstr(R"("event_type":"tap")"));
  EXPECT_THAT(event->getValidateError(),
              StartsWith("when_collection_toggle_off_action error:should be one of disabled masked "
                         "na unmasked\n"));
  EXPECT_THAT(event->getValidateError(),
              HasSubstr("event_type error:should be one of clicked keyboard_shortcut "
                        "keyboard_typed screen_displayed touchpad_tapped"));

  const auto faults = [](ObjectID id) {
    auto object = Create<ISnowplowObject>(id);
    EXPECT_FALSE(object->validate());
    return object->getValidateError();
  };
  EXPECT_EQ(faults(ObjectID_client_DeviceEntity),
            "device_model error:should be setted\nos_name error:should be setted\n"
            "os_version error:should be setted");
  EXPECT_THAT(faults(ObjectID_client_sdk_DeviceEntity),
              StartsWith("device_id error:should be setted\ndevice_model"));
}

TEST(TelemetryObjectTest, RefusesRepeatsWhereTheSchemaDoes) {
  auto settings =
      Create<IQS_meetings_MeetingSettingsEntity>(ObjectID_meetings_MeetingSettingsEntity);
  for (int i = 0; i < 2; ++i)
    settings->append_available_features_chat("a")->append_studio_effects("a");

  EXPECT_FALSE(settings->validate());
  EXPECT_THAT(settings->getValidateError(),
              AllOf(EndsWith("\navailable_features_chat error:should not repeated"),
                    Not(HasSubstr("studio_effects"))));
}

TEST(TelemetryMaskingTest, HashesIdentifiersWhileTheTogglesTextIsMasked) {
  chat_ChatEntity chat;
  chat.set_when_collection_toggle_off_action("masked");
  chat.setHashKey("k");
  chat.set_chat_id("c1")->append_admin_list_id("a")->append_admin_list_id("");
  chat.set_admin_list_id_null()->append_admin_list_id("b");
  EXPECT_THAT(Write(chat).text, HasSubstr(R"("chat_id":"c1")"));  // nothing hashes yet

  Crypt crypt;
  EXPECT_THAT(Write(chat).text, AllOf(HasSubstr(R"("chat_id":"*<c1|k>")"),
                                      HasSubstr(R"("admin_list_id":["*<a|k>","","*<b|k>"])")));

  chat.set_when_collection_toggle_off_action(
      e_QuroSnowplowObject_when_collection_toggle_off_action_UNSET);
  EXPECT_THAT(Write(chat).text, AllOf(HasSubstr(R"("chat_id":"*<c1|k>")"),
                                      Not(HasSubstr("when_collection_toggle_off_action"))));

  chat.set_when_collection_toggle_off_action("unmasked");
  EXPECT_THAT(Write(chat).text, HasSubstr(R"("chat_id":"c1")"));
}

TEST(TelemetryMaskingTest, ChoosesTheMaskByItsType) {
  Crypt crypt;
  const auto mask = MaskTypeConfig::get_mask_type_value2;

  EXPECT_EQ(mask("hash_id", "u1", "k"), "*<u1|k>");
  EXPECT_EQ(mask("hash_id", "", "k"), "");
  EXPECT_EQ(mask("id", "", ""), "*xxxxxxxxxxxxxxxxxxxxxx");
  EXPECT_EQ(mask("ID", "u1", "k"), "");
  EXPECT_EQ(MaskTypeConfig::get_mask_type_value("hash_id"), nullptr);
}

template <class Object, class Value>
concept AcceptsEventName = requires(Object& object, Value value) {
  object.set_event_name(value);
};

template <class Object, class Value>
concept AcceptsConfigVersion = requires(Object& object, Value value) {
  object.set_sampling_config_version(value);
};

TEST(TelemetryObjectTest, RefusesANullPointerAsAText) {
  static_assert(AcceptsEventName<IQS_chat_ChatInteract, const char*>);
  static_assert(!AcceptsEventName<IQS_chat_ChatInteract, std::nullptr_t>);
  static_assert(!AcceptsEventName<chat_ChatInteract, std::nullptr_t>);
  static_assert(!AcceptsConfigVersion<ISnowplowObject, std::nullptr_t>);
}

TEST(TelemetryObjectTest, IsDestroyedThroughEitherFace) {
  ISnowplowObject* object = QuroSnowplowUtils::createObject(ObjectID_chat_ChatInteract);
  EXPECT_EQ(object->queryInterface(-1), object);
  EXPECT_EQ(object->queryInterface(0), nullptr);
  delete static_cast<ISnowplowJsonSerial*>(object->queryInterface(-2));  // a leak fails the run
}

TEST(TelemetryObjectTest, FirstObjectsOfAClassMayAppearOnManyThreadsAtOnce) {
  std::vector<std::thread> threads;
  std::vector<std::string> errors(8);
  for (std::string& error : errors) {
    threads.emplace_back([&error] {
      for (int id = 1; id <= 145; ++id) {
        auto object = Create<ISnowplowObject>(ObjectID(id));
        object->set_when_collection_toggle_off_action(std::string(id % 7, 'x'));
        object->validate();
        error += object->getValidateError() + "\n";
        QuroSnowplowUtils::queryJsonSerialObject(object.get())->writeJson(error);
      }
    });
  }
  for (std::thread& thread : threads) thread.join();
  for (const std::string& error : errors) EXPECT_EQ(error, errors.front());
}

}  // namespace
}  // namespace QuroSnowplow
