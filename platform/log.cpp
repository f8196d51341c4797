#include "platform/log.h"

#include <fcntl.h>

#include <cstdint>
#include <memory>
#include <mutex>

#include "platform/files.h"
#include "platform/time.h"

namespace Welm {

std::atomic<LogLevel> g_logLevel = LogLevel::Info;

namespace {

constexpr size_t kKeptBytes = 8 * 1024 * 1024;
constexpr size_t kFileBlock = 64 * 1024;
constexpr int64_t kMostFileBytes = 20 * 1024 * 1024;  // then the next file begins

/// The newest lines, in a ring of fixed size. Each is a header followed by its text.
class KeptLines {
 public:
  void Add(int module, std::string_view text) {
    if (!m_ring) m_ring.reset(new char[kKeptBytes]);
    const Header header{module, uint32_t(text.size())};
    while (m_used + sizeof header + text.size() > kKeptBytes) DropOldest();
    Put({reinterpret_cast<const char*>(&header), sizeof header});
    Put(text);
  }

  template <class Accept>
  std::string Dump(Accept accept) const {
    std::string all;
    for (size_t at = 0; at < m_used;) {
      Header header;
      Get(at, reinterpret_cast<char*>(&header), sizeof header);
      at += sizeof header;
      if (accept(header.module)) {
        all.resize(all.size() + header.length);
        Get(at, all.data() + all.size() - header.length, header.length);
      }
      at += header.length;
    }
    return all;
  }

  void ForgetUntil(uint64_t end) {
    while (m_used > 0 && m_end - m_used < end) DropOldest();
  }
  uint64_t End() const { return m_end; }

 private:
  struct Header {
    int32_t module;
    uint32_t length;
  };

  void DropOldest() {
    Header header;
    Get(0, reinterpret_cast<char*>(&header), sizeof header);
    const size_t size = sizeof header + header.length;
    m_first = (m_first + size) % kKeptBytes;
    m_used -= size;
  }

  void Put(std::string_view bytes) {
    const size_t at = (m_first + m_used) % kKeptBytes;
    const size_t before = std::min(bytes.size(), kKeptBytes - at);
    memcpy(m_ring.get() + at, bytes.data(), before);
    memcpy(m_ring.get(), bytes.data() + before, bytes.size() - before);
    m_used += bytes.size();
    m_end += bytes.size();
  }

  void Get(size_t offset, char* bytes, size_t length) const {
    const size_t at = (m_first + offset) % kKeptBytes;
    const size_t before = std::min(length, kKeptBytes - at);
    memcpy(bytes, m_ring.get() + at, before);
    memcpy(bytes + before, m_ring.get(), length - before);
  }

  std::unique_ptr<char[]> m_ring;
  size_t m_first = 0;
  size_t m_used = 0;
  uint64_t m_end = 0;  // of all that was ever put in
};

/// "2026-12-22 18:46:15.123 ": only the milliseconds change within a second.
class TimeStamp {
 public:
  std::string_view For(Time now) {
    const time_t second = now.ToTimeT();
    if (second != m_second) {
      m_second = second;
      Time::Exploded t;
      now.Explode(true, t);
      snprintf(m_text, sizeof m_text, "%04d-%02d-%02d %02d:%02d:%02d.000 ", t.year, t.month,
               t.day_of_month, t.hour, t.minute, t.second);
    }
    const int ms = int(now.ToTimeTInMS() % 1000);
    m_text[20] = char('0' + ms / 100);
    m_text[21] = char('0' + ms / 10 % 10);
    m_text[22] = char('0' + ms % 10);
    return {m_text, 24};
  }

 private:
  time_t m_second = -1;
  char m_text[96] = {};
};

struct State {
  std::mutex mutex;
  TimeStamp stamp;
  KeptLines kept;
  std::string path;
  File file;
  std::string unwritten;  // for the file

  void OpenFile() { file = path.empty() ? File() : File(path, O_WRONLY | O_CREAT | O_APPEND); }

  void WriteFile() {
    if (unwritten.empty()) return;  // asked with every tick
    if (file && file.Size() >= kMostFileBytes) {
      OpenFile();  // another process of the client may have begun the next one
      if (file.Size() >= kMostFileBytes && Files().Rename(path, path + ".old")) OpenFile();
    }
    // A full disk loses lines; nobody could be told.
    if (file) (void)file.Write(unwritten);
    unwritten.clear();
  }
};

/// Never destroyed: threads may log while the process ends.
State& TheLog() {
  static State& state = *new State;
  return state;
}

constexpr std::string_view kLevelNames[] = {"INFO ", "WARNING ", "ERROR "};

}  // namespace

void SetLogLevel(LogLevel lowest) {
  g_logLevel = lowest;
}

void WriteLog(LogLevel level, int module, std::string_view text) {
  const Time now = Time::Now();
  State& log = TheLog();
  std::lock_guard lock(log.mutex);

  LogLine line;
  line << log.stamp.For(now) << kLevelNames[int(level)] << text.substr(0, 2000) << '\n';
  log.kept.Add(module, line.View());
  if (!log.file) return;
  log.unwritten.append(line.View());
  if (level >= LogLevel::Warning || log.unwritten.size() >= kFileBlock) log.WriteFile();
}

bool OpenLogFile(const std::string& path) {
  State& log = TheLog();
  std::lock_guard lock(log.mutex);
  log.WriteFile();
  log.path = path;
  log.OpenFile();
  return bool(log.file);
}

void FlushLog() {
  State& log = TheLog();
  std::lock_guard lock(log.mutex);
  log.WriteFile();
}

std::string DumpLog(uint64_t* end) {
  State& log = TheLog();
  std::lock_guard lock(log.mutex);
  if (end) *end = log.kept.End();
  return log.kept.Dump([](int) { return true; });
}

std::string DumpLog(int module) {
  State& log = TheLog();
  std::lock_guard lock(log.mutex);
  return log.kept.Dump([module](int of) { return of == module; });
}

void ResetLog(uint64_t end) {
  State& log = TheLog();
  std::lock_guard lock(log.mutex);
  log.kept.ForgetUntil(end);
}

}  // namespace Welm
