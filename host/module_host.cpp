#include "host/module_host.h"

#include <dlfcn.h>

#include <chrono>
#include <filesystem>
#include <thread>

#include "bus_messages.h"

namespace {

// The sanitizers name leaking functions only while the library is still there.
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
constexpr int kLoadFlags = RTLD_NOW | RTLD_LOCAL | RTLD_NODELETE;
#else
constexpr int kLoadFlags = RTLD_NOW | RTLD_LOCAL;
#endif

std::string FileBesideThisLibrary() {
  Dl_info library;
  dladdr(reinterpret_cast<void*>(&FileBesideThisLibrary), &library);
  return std::filesystem::path(library.dli_fname).replace_filename("qWebService.so");
}

}  // namespace

ModuleHost::ModuleHost() : ModuleHost(FileBesideThisLibrary()) {}

ModuleHost::ModuleHost(const std::string& file) {
  m_library = dlopen(file.c_str(), kLoadFlags);
  if (!m_library) {
    m_error = dlerror();
    return;
  }
  const auto init = Find<Welm::IWelmMessageQueueClient*()>("InitModule");
  if (!init) {
    m_error = "the module has no InitModule";
    return;
  }
  m_client = init();
  m_idle = Query<Welm::INVIdleHandler>(kIdleHandler);
}

ModuleHost::~ModuleHost() {
  if (m_client) Find<int(Welm::IWelmMessageQueueClient*)>("TermModule")(m_client);
  if (m_library) dlclose(m_library);
}

bool ModuleHost::TickUntil(const std::function<bool()>& holds, Welm::TimeDelta limit) {
  // The real clock, since a test may have stopped the module's.
  using Clock = std::chrono::steady_clock;
  const auto end = Clock::now() + std::chrono::microseconds(limit.InMicroseconds());
  while (true) {
    Tick();
    if (holds()) return true;
    if (Clock::now() > end) return false;
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
  }
}

void* ModuleHost::FindSymbol(const char* name) {
  return m_library ? dlsym(m_library, name) : nullptr;
}
