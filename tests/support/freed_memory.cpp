#include "tests/support/freed_memory.h"

#include <malloc.h>

#include <atomic>
#include <cstdlib>
#include <new>

namespace {

std::string_view g_text;
std::atomic<bool> g_isLooking = false;
std::atomic<int> g_count = 0;

}  // namespace

// These stand in for the whole program's, shared libraries included.

void* operator new(size_t size) {
  if (void* const memory = malloc(size)) return memory;
  throw std::bad_alloc();
}

void operator delete(void* memory) noexcept {
  if (memory && g_isLooking) {
    const std::string_view bytes(static_cast<char*>(memory), malloc_usable_size(memory));
    if (bytes.find(g_text) != bytes.npos) ++g_count;
  }
  free(memory);
}

void operator delete(void* memory, size_t) noexcept {
  operator delete(memory);
}

int CountFreedWith(std::string_view text, const std::function<void()>& run) {
  g_text = text;
  g_count = 0;
  g_isLooking = true;
  run();
  g_isLooking = false;
  return g_count;
}
