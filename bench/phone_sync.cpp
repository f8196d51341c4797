// uses: phone
// A sync of calls from its message to its records, as a share of the time that parsing it takes.
#include <malloc.h>
#include <pbx.pb.h>

#include <cstdio>

#include "areas/phone/sync_records.h"
#include "bench/pairs.h"
#include "platform/log.h"

namespace {

void AddCalls(PhoneSync& sync, int count) {
  for (int i = 0; i < count; ++i) {
    const std::string number = std::to_string(i);
    auto& call = *sync.add_callloglist1();
    call.set_id("9qUkzZyJQ3uS1w2cVt8f4A-" + number);
    call.set_starttime("2024-03-05T08:09:10.123Z");
    call.set_duration(i);
    call.set_direction("Inbound");
    call.set_result("Call connected");
    call.set_tophonenumber("+49301234567");
    call.set_toname("Ann Example");
    call.set_fromphonenumber("+4989" + number);
    call.set_fromname("Caller number " + number);
    call.set_lineid("line-of-ann-example-1");
    call.set_callid("c0ffee00-1234-5678-9abc-" + number);
    call.set_calltype(1);
    call.set_toextensionid("extension-" + number);
    call.set_tojid("ann.example@xmpp.example.com");
    call.set_version(3);
    call.mutable_recordingex()->set_id("recording-" + number);
  }
}

/// The same calls in so many messages.
void Compare(const char* name, Welm::LogLevel level, int messages, int calls) {
  PhoneSync sync;
  AddCalls(sync, calls);
  const std::string bytes = sync.SerializeAsString();
  Welm::SetLogLevel(level);
  const double ratio = MedianRatio(
      51,
      [&] {
        for (int i = 0; i < messages; ++i) {
          NV_webservice::CloudPBXSyncResponse response;
          FromProtoToData(sync, response);
        }
      },
      [&] {
        for (int i = 0; i < messages; ++i) PhoneSync().ParseFromString(bytes);
      });
  printf("%-36s %.2f\n", name, ratio);
}

}  // namespace

int main() {
  // Like a client that has run for a while: its memory doesn't come fresh from the kernel.
  constexpr int kAllMemory = 32 << 20;
  mallopt(M_MMAP_THRESHOLD, kAllMemory);
  mallopt(M_TRIM_THRESHOLD, 8 * kAllMemory);

  Compare("5,000 calls, log at WARNING", Welm::LogLevel::Warning, 1, 5000);
  Compare("5,000 calls, the first ten logged", Welm::LogLevel::Info, 1, 5000);
  Compare("500 times 10 calls, all logged", Welm::LogLevel::Info, 500, 10);
}
