// The host process that tests kill: it logs until then.
//   log_host FOLDER JOURNAL PORT
#include <fcntl.h>
#include <signal.h>
#include <sys/prctl.h>
#include <unistd.h>

#include <chrono>
#include <map>
#include <mutex>
#include <thread>

#include "platform/host.h"
#include "qWebService/monitor_logs.h"
#include "tests/monitor_log_processes/host_process.h"
#include "tests/support/http_message.h"

using NV_webservice::LogUpload;

namespace {

/// Unlike the number of a process, it never comes again.
const std::string g_name =
    std::to_string(std::chrono::steady_clock::now().time_since_epoch().count());

/// Posts the lines to the path "/PROCESS/CHANNEL".
class LoopbackUploader : public NV_webservice::LogUploader {
 public:
  // The worker must run before the first Send, which posts to it.
  explicit LoopbackUploader(int port) : m_port(port) { m_worker.Start(); }

  // The request runs on the worker, so that a slow server does not stop the logging. The second
  // function runs in the default message loop, which LogForever drains, and calls done there. Both
  // share the reply through a pointer, as each is a function object of its own.
  bool Send(LogUpload upload, Done done) override {
    const auto reply = std::make_shared<std::string>();
    return m_worker.Post(
        [this, upload = std::move(upload), reply] { *reply = Post(upload); },
        [this, done = std::move(done), reply] {
          // A reply without the blank line after its head was cut short and counts as failed, just
          // like an empty one.
          const size_t body = reply->find("\r\n\r\n");
          const bool isGood = reply->starts_with("HTTP/1.1 200") && body != reply->npos;
          if (isGood) m_lastSuccess = std::chrono::steady_clock::now();
          done(isGood ? 0 : -1, isGood ? std::string_view(*reply).substr(body + 4) : "");
        },
        &Welm::QuroWorkerFactory::GetDefaultMessageLoop());
  }

  auto SinceLastSuccess() const { return std::chrono::steady_clock::now() - m_lastSuccess; }

 private:
  std::string Post(const LogUpload& upload) const {
    const auto stream = ConnectToLoopback(m_port);
    if (!stream) return {};
    // Asking the server to close the connection lets the loop below read until the end without
    // looking at the reply's length.
    stream->Write("POST /" + g_name + "/" + std::to_string(upload.channel) +
                  " HTTP/1.1\r\nHost: localhost\r\nConnection: close\r\nContent-Length: " +
                  std::to_string(upload.text.size()) + "\r\n\r\n" + upload.text);
    std::string reply;
    char bytes[4096];
    while (const size_t length = stream->Read(bytes, sizeof bytes)) reply.append(bytes, length);
    return reply;
  }

  const int m_port;
  // Starts at the present, so that the pauses in LogForever are short at first.
  std::chrono::steady_clock::time_point m_lastSuccess = std::chrono::steady_clock::now();
  Welm::Worker m_worker;
};

/// Notes what a log file holds whenever that is sure to last.
class JournalFiles : public Welm::IFiles {
 public:
  explicit JournalFiles(const std::string& journal) : m_journal(journal) {
    // From here on, file operations that go through Welm come to this object, so it has to exist
    // as long as the hub works.
    Welm::SetFilesForTesting(this);
  }

  int Open(const std::string& path, int flags, mode_t mode) override {
    const int fd = m_files.Open(path, flags, mode);
    const std::lock_guard lock(m_mutex);
    // Sync gets only a descriptor, so the path is remembered here. A number that is used again
    // gets its new path with the next Open.
    m_paths[fd] = path;
    return fd;
  }
  bool Sync(int fd) override {
    const bool isSynced = m_files.Sync(fd);
    const std::lock_guard lock(m_mutex);
    // Noted only after the sync succeeded. A kill between the two leaves a stored title out of the
    // journal, which does no harm; the other order could report a loss of something never stored.
    if (isSynced) Note(m_paths[fd]);
    return isSynced;
  }
  bool Rename(const std::string& from, const std::string& to) override {
    const bool isRenamed = m_files.Rename(from, to);
    const std::lock_guard lock(m_mutex);
    // A file synced under a name without ".bin" has not been noted yet, so its content is noted
    // once it has the final name.
    if (isRenamed) Note(to);
    return isRenamed;
  }

  ssize_t Read(int fd, char* bytes, size_t n) override { return m_files.Read(fd, bytes, n); }
  ssize_t Write(int fd, const char* bytes, size_t n) override {
    return m_files.Write(fd, bytes, n);
  }
  int64_t Seek(int fd, int64_t at, int whence) override { return m_files.Seek(fd, at, whence); }
  bool Truncate(int fd, int64_t length) override { return m_files.Truncate(fd, length); }
  bool Close(int fd) override { return m_files.Close(fd); }
  bool Lock(int fd, bool wait) override { return m_files.Lock(fd, wait); }
  bool Remove(const std::string& path) override { return m_files.Remove(path); }
  bool MakeFolder(const std::string& path, mode_t m) override {
    return m_files.MakeFolder(path, m);
  }
  bool SyncFolder(const std::string& path) override { return m_files.SyncFolder(path); }

 private:
  void Note(const std::string& path) {
    if (!path.ends_with(".bin")) return;
    const int from = open(path.c_str(), O_RDONLY);
    // Several processes share the journal. Appending each note with a single write keeps one from
    // overwriting another.
    const int to = open(m_journal.c_str(), O_WRONLY | O_APPEND | O_CREAT, 0600);
    std::string bytes(lseek(from, 0, SEEK_END), '\0');
    // Finding the size has moved the position to the end, so the read names offset 0 itself.
    if (pread(from, bytes.data(), bytes.size(), 0) < 0) abort();
    bytes.insert(0, "\n");  // a kill may have cut the last note short
    if (write(to, bytes.data(), bytes.size()) < 0) abort();
    close(from);
    close(to);
  }

  Welm::IFiles& m_files = Welm::SystemFiles();
  const std::string m_journal;
  std::mutex m_mutex;
  std::map<int, std::string> m_paths;
};

void LogForever(const std::string& folder, const std::string& journal, int port) {
  using std::chrono::steady_clock;
  Welm::Time::SetClockForTesting([start = steady_clock::now()] {
    const auto passed = steady_clock::now() - start;
    return Welm::Time::FromTimeT(1800000000) +
           Welm::TimeDelta::FromMicroseconds(std::chrono::nanoseconds(passed).count());
  });
  Welm::HostData data;
  data.dataFolder = folder;
  Welm::StartHost(data);
  // Set up before the hub, so that the journal misses none of the hub's writes.
  JournalFiles files(journal);

  HubCore core;
  core.worker = Welm::QuroWorkerFactory::MakeWorker();
  core.worker->Start();
  core.crypto.SetProtectionSecrets(kLogSecret, "");
  LoopbackUploader uploader(port);
  MonitorLogs logs(core, &uploader);
  logs.AfterInit();
  for (int number = 0;; ++number) {
    const auto channel = NV_webservice::MonitorLogChannel(number % 3);
    auto item = logs.GetChannel(channel).CreateLogItem();
    item->SetEvent("Chat", "ChatTelemetries", "ChatTelemetries", "");
    item->SetString(149, g_name + "." + std::to_string(number));
    // The remainder by 7 comes first so that channel and priority do not move in step. With number
    // % 3 alone, channel 0 would get only priority 1; like this, number 6 gives channel 0 priority
    // 1 and number 9 gives it priority 3.
    logs.GetChannel(channel).AddLogItem(std::move(item), 1 + number % 7 % 3);

    // Delivers the uploader's answers on this thread before the heartbeat decides what to send
    // next.
    Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain();
    logs.OnIdle(Welm::Time::Now());
    // The longer a busy disk lets nothing leave, the less is logged: a channel that gets full drops
    // even what is stored.
    std::this_thread::sleep_for(std::chrono::microseconds(300) + uploader.SinceLastSuccess() / 100);
  }
}

}  // namespace

int main(int, char** arguments) {
  // Has the kernel kill this process when its parent ends, so that an aborted test leaves no host
  // logging forever.
  prctl(PR_SET_PDEATHSIG, SIGKILL);
  LogForever(arguments[1], arguments[2], atoi(arguments[3]));
}
