// uses: telemetry
// Creates, fills and writes one event, beside the same text built by hand with jsoncpp. The two
// take turns at random, since jsoncpp's time swings with the state of the heap; compare the
// medians.
#include <benchmark/benchmark.h>
#include <json/json.h>

#include <memory>
#include <vector>

#include "telemetry/chat.h"
#include "telemetry/object_id.h"

namespace {

using namespace QuroSnowplow;

std::string WriteEvent() {
  const std::unique_ptr<ISnowplowObject> object(
      QuroSnowplowUtils::createObject(ObjectID_chat_ChatInteract));
  static_cast<IQS_chat_ChatInteract*>(object.get())
      ->set_product_type(e_chat_ChatInteract_product_type_chat)
      ->set_event_source(e_chat_ChatInteract_event_source_hover_on_avatar)
      ->set_feature_name(e_chat_ChatInteract_feature_name_shared_space)
      ->set_event_type(e_chat_ChatInteract_event_type_clicked)
      ->set_event_location(e_chat_ChatInteract_event_location_NULL)
      ->set_event_name(e_chat_ChatInteract_event_name_message_invitees);

  std::string text;
  QuroSnowplowUtils::queryJsonSerialObject(object.get())->writeJson(text);
  return text;
}

std::string WriteByHand() {
  Json::Value data;
  data["when_collection_toggle_off_action"] = "disabled";
  data["sampling_config_version"] = "0.1";
  data["sampling_rate"] = 1.0;
  data["is_required_event"] = true;
  data["data_collection_flag"] = 0;
  data["product_type"] = "chat";
  data["event_source"] = "hover_on_avatar";
  data["feature_name"] = "shared_space";
  data["event_type"] = "clicked";
  data["event_location"] = Json::Value();
  data["event_name"] = "message_invitees";

  Json::Value event;
  event["schema"] = "iglu:us.quro.chat/ChatInteract/jsonschema/1-0-14";
  event["data"] = std::move(data);

  Json::Value envelope;
  envelope["schema"] = "iglu:com.snowplowanalytics.snowplow/unstruct_event/jsonschema/1-0-0";
  envelope["data"] = std::move(event);

  std::string text = Json::FastWriter().write(envelope);
  text.pop_back();  // the line feed
  return text;
}

template <std::string (*write)()>
void Event(benchmark::State& state) {
  if (WriteEvent() != WriteByHand()) state.SkipWithError("the two texts differ");
  for (auto _ : state) benchmark::DoNotOptimize(write());
  state.SetItemsProcessed(state.iterations());
}

BENCHMARK(Event<WriteEvent>)->Name("event");
BENCHMARK(Event<WriteByHand>)->Name("jsoncpp_by_hand");

}  // namespace

int main(int argc, char** argv) {
  std::string flags[] = {"--benchmark_enable_random_interleaving=true",
                         "--benchmark_repetitions=15", "--benchmark_min_time=0.1",
                         "--benchmark_report_aggregates_only=true"};
  std::vector<char*> arguments = {argv[0]};
  for (std::string& flag : flags) arguments.push_back(flag.data());
  arguments.insert(arguments.end(), argv + 1, argv + argc);

  int count = int(arguments.size());
  benchmark::Initialize(&count, arguments.data());
  benchmark::RunSpecifiedBenchmarks();
}
