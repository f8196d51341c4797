// Script errors jump over the frames of C++, so nothing that needs a destructor may live in a
// function that calls the engine after it.
#include "proxy/pac_functions.h"

#include <arpa/inet.h>

#include <cstring>

#include "proxy/pac_engine.h"
#include "proxy/pac_time.h"

namespace QuroProxy {
namespace {

std::string_view Text(duk_context* script, duk_idx_t index) {
  duk_size_t length = 0;
  const char* const text = duk_get_lstring_default(script, index, &length, "", 0);
  return {text, length};
}

/// Null when the host has no address. The script keeps a little time to go on without.
const char* AddressOf(duk_context* script, std::string_view host) {
  constexpr auto kReserve = std::chrono::milliseconds(200);
  PacEngine& engine = PacEngine::Of(script);
  return engine.names.Resolve(Welm::CStringT(host),
                              {engine.deadline.time - kReserve, engine.deadline.stop});
}

duk_ret_t Answer(duk_context* script, bool value) {
  duk_push_boolean(script, value);
  return 1;
}

duk_ret_t isPlainHostName(duk_context* script) {
  return Answer(script, Text(script, 0).find_first_of(".:") == std::string_view::npos);
}

duk_ret_t dnsDomainIs(duk_context* script) {
  return Answer(script, Text(script, 0).ends_with(Text(script, 1)));
}

duk_ret_t localHostOrDomainIs(duk_context* script) {
  const std::string_view host = Text(script, 0), whole = Text(script, 1);
  return Answer(script, whole.starts_with(host) &&
                            (whole.size() == host.size() || whole[host.size()] == '.'));
}

duk_ret_t dnsDomainLevels(duk_context* script) {
  int dots = 0;
  for (const char c : Text(script, 0)) dots += c == '.';
  duk_push_int(script, dots);
  return 1;
}

/// "*" stands for any text, "?" for any character.
duk_ret_t shExpMatch(duk_context* script) {
  const std::string_view text = Text(script, 0), pattern = Text(script, 1);
  size_t at = 0, in = 0;
  size_t star = pattern.npos, retry = 0;  // the last "*", and where its text ended at first
  for (size_t step = 1; at < text.size(); ++step) {
    if (step % 65536 == 0) PacEngine::Of(script).KeepTime();
    if (in < pattern.size() && pattern[in] == '*') {
      star = in++;
      retry = at;
    } else if (in < pattern.size() && (pattern[in] == '?' || pattern[in] == text[at])) {
      ++in;
      ++at;
    } else if (star != pattern.npos) {
      in = star + 1;
      at = ++retry;
    } else {
      return Answer(script, false);
    }
  }
  return Answer(script, pattern.find_first_not_of('*', in) == pattern.npos);
}

duk_ret_t isResolvable(duk_context* script) {
  return Answer(script, AddressOf(script, Text(script, 0)));
}

duk_ret_t dnsResolve(duk_context* script) {
  const char* const address = AddressOf(script, Text(script, 0));
  address ? (void)duk_push_string(script, address) : duk_push_null(script);
  return 1;
}

duk_ret_t myIpAddress(duk_context* script) {
  duk_push_string(script, PacEngine::Of(script).names.GetOwnAddress());
  return 1;
}

/// isInNet("10.1.2.3" or a name, "10.0.0.0", "255.0.0.0")
duk_ret_t isInNet(duk_context* script) {
  const char* const host = duk_get_string_default(script, 0, "");
  in_addr address, network, mask;
  if (inet_pton(AF_INET, duk_get_string_default(script, 1, ""), &network) != 1 ||
      inet_pton(AF_INET, duk_get_string_default(script, 2, ""), &mask) != 1) {
    return Answer(script, false);
  }
  if (inet_pton(AF_INET, host, &address) != 1) {
    const char* const resolved = AddressOf(script, host);
    if (!resolved || inet_pton(AF_INET, resolved, &address) != 1) return Answer(script, false);
  }
  return Answer(script, ((address.s_addr ^ network.s_addr) & mask.s_addr) == 0);
}

template <bool (*IsNow)(PacTimeArguments, Welm::Time)>
duk_ret_t AskClock(duk_context* script) {
  constexpr duk_idx_t kMost = 7;
  PacTimeArgument arguments[kMost];
  const duk_idx_t count = duk_get_top(script) < kMost ? duk_get_top(script) : kMost;
  for (duk_idx_t i = 0; i < count; ++i) {
    arguments[i] = {Text(script, i), duk_get_int_default(script, i, 0)};
  }
  return Answer(script, IsNow({arguments, size_t(count)}, Welm::Time::Now()));
}

/// A remainder of the script's own tests.
duk_ret_t alert(duk_context*) {
  return 0;
}

constexpr duk_function_list_entry kFunctions[] = {
    {"isPlainHostName", isPlainHostName, 1},
    {"dnsDomainIs", dnsDomainIs, 2},
    {"localHostOrDomainIs", localHostOrDomainIs, 2},
    {"isResolvable", isResolvable, 1},
    {"isInNet", isInNet, 3},
    {"dnsResolve", dnsResolve, 1},
    {"myIpAddress", myIpAddress, 0},
    {"dnsDomainLevels", dnsDomainLevels, 1},
    {"shExpMatch", shExpMatch, 2},
    {"weekdayRange", AskClock<WeekdayRange>, DUK_VARARGS},
    {"dateRange", AskClock<DateRange>, DUK_VARARGS},
    {"timeRange", AskClock<TimeRange>, DUK_VARARGS},
    {"alert", alert, 1},
    {nullptr, nullptr, 0},
};

}  // namespace

void AddPacFunctions(duk_context* script) {
  duk_push_global_object(script);
  duk_put_function_list(script, -1, kFunctions);
  duk_pop(script);
}

}  // namespace QuroProxy
