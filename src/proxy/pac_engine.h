// The engine that runs a PAC script, and its memory. A script that takes too long is left in the
// middle of whatever it does, and all its memory freed: asked to end by itself, it could go on for
// minutes.
#pragma once

#include <duktape.h>

#include <csetjmp>
#include <cstddef>

#include "proxy/pac_names.h"

namespace QuroProxy {

class PacEngine {
 public:
  /// Each step ends with `stop`, or when it has taken the longest time.
  PacEngine(std::stop_token stop, std::chrono::steady_clock::duration longest)
      : deadline{{}, std::move(stop)}, m_longest(longest) {}
  ~PacEngine() { FreeAll(); }
  PacEngine(const PacEngine&) = delete;

  static PacEngine& Of(duk_context* script);

  /// Whether the step came to its end. After one that had to be left, none is taken any more. What
  /// the first one returns is the script's value 0 for all others.
  bool Run(duk_safe_call_function step, void* argument);

  /// Leaves the step when its time is up. As with the script's errors, nothing that needs a
  /// destructor may live meanwhile in what the step has called.
  void KeepTime();
  bool IsStackUsedUp() const;

  Deadline deadline;  // of the step
  PacNames names;

 private:
  /// Stands before each piece of memory that the engine has.
  struct alignas(std::max_align_t) Block {
    Block* earlier;
    Block* later;
  };

  void* Resize(void* memory, size_t size);
  void Free(void* memory);
  void FreeAll();
  [[noreturn]] void Leave() { longjmp(m_wayOut, 1); }

  const std::chrono::steady_clock::duration m_longest;
  duk_context* m_script = nullptr;
  bool m_wasLeft = false;
  jmp_buf m_wayOut;
  const char* m_stack = nullptr;  // where the step began
  Block m_blocks{&m_blocks, &m_blocks};
  size_t m_memory = 0;  // of all blocks
  unsigned m_growths = 0;
};

}  // namespace QuroProxy
