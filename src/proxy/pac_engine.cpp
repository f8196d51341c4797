#include "proxy/pac_engine.h"

#include <malloc.h>

#include <atomic>

#include "httprequest/transfer_log.h"
#include "platform/log.h"

namespace QuroProxy {
namespace {

constexpr size_t kMostMemory = 16 << 20;
constexpr ptrdiff_t kMostStack = 512 << 10;  // the host's threads may have little

thread_local PacEngine* t_running = nullptr;

PacEngine& Engine(void* engine) {
  return *static_cast<PacEngine*>(engine);
}

duk_ret_t LogError(duk_context* script, void*) {
  const char* const error = duk_safe_to_string(script, -1);
  // It may quote the URL.
  Welm::Log(Welm::LogLevel::Warning,
            "[PacEngine::Run] no answer: ", NV_webservice::httprequest::MaskURL(error));
  return 0;
}

}  // namespace

PacEngine& PacEngine::Of(duk_context* script) {
  duk_memory_functions functions;
  duk_get_memory_functions(script, &functions);
  return Engine(functions.udata);
}

bool PacEngine::Run(duk_safe_call_function step, void* argument) {
  if (m_wasLeft) return false;
  t_running = this;
  deadline.time = std::chrono::steady_clock::now() + m_longest;
  m_stack = static_cast<const char*>(__builtin_frame_address(0));
  if (setjmp(m_wayOut)) {
    Welm::Log(Welm::LogLevel::Warning, "[PacEngine::Run] no answer: out of time");
    m_wasLeft = true;
    FreeAll();
    return false;
  }
  if (!m_script) {
    m_script = duk_create_heap(
        [](void* engine, duk_size_t size) { return Engine(engine).Resize(nullptr, size); },
        [](void* engine, void* memory, duk_size_t size) {
          return Engine(engine).Resize(memory, size);
        },
        [](void* engine, void* memory) { Engine(engine).Free(memory); }, this,
        [](void* engine, const char*) { Engine(engine).Leave(); });
    if (!m_script) return false;
  }
  const bool isDone = duk_safe_call(m_script, step, argument, 0, 1) == DUK_EXEC_SUCCESS;
  if (!isDone) duk_safe_call(m_script, LogError, nullptr, 1, 1);
  duk_set_top(m_script, 1);
  return isDone;
}

void PacEngine::KeepTime() {
  if (deadline.Left().count() == 0) Leave();
}

bool PacEngine::IsStackUsedUp() const {
  return m_stack - static_cast<const char*>(__builtin_frame_address(0)) > kMostStack;
}

void* PacEngine::Resize(void* memory, size_t size) {
  if (!size) {
    Free(memory);
    return nullptr;
  }
  Block* const old = memory ? static_cast<Block*>(memory) - 1 : nullptr;
  const size_t before = malloc_usable_size(old);
  size += sizeof(Block);
  if (size > before) {  // what gives some back must never fail
    const bool isTooMuch = m_memory - before + size > kMostMemory;
    if (isTooMuch || ++m_growths % 16 == 0) KeepTime();
    if (isTooMuch) return nullptr;
  }
  auto* const block = static_cast<Block*>(realloc(old, size));
  if (!block) return nullptr;
  m_memory += malloc_usable_size(block) - before;
  if (!old) *block = {&m_blocks, m_blocks.later};
  block->earlier->later = block->later->earlier = block;
  return block + 1;
}

void PacEngine::Free(void* memory) {
  if (!memory) return;
  Block* const block = static_cast<Block*>(memory) - 1;
  block->earlier->later = block->later;
  block->later->earlier = block->earlier;
  m_memory -= malloc_usable_size(block);
  free(block);
}

void PacEngine::FreeAll() {
  while (m_blocks.later != &m_blocks) Free(m_blocks.later + 1);
}

}  // namespace QuroProxy

/// The compiler puts a call of this into every branch and loop of the engine, so there is none in
/// which a script could go on for ever.
extern "C" void __sanitizer_cov_trace_pc() {
  // Of all threads, since one for each would take as long as all the rest. The number is prime, so
  // that threads that take turns all come to the clock.
  static std::atomic<unsigned> steps = 0;
  const unsigned step = steps.load(std::memory_order_relaxed) + 1;
  steps.store(step, std::memory_order_relaxed);
  if (step % 1021 == 0) QuroProxy::t_running->KeepTime();
}

extern "C" int pac_stack_is_used_up(const void* engine) {
  return static_cast<const QuroProxy::PacEngine*>(engine)->IsStackUsedUp();
}
