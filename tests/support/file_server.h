// A web server of the ordinary kind on loopback, which hands out the files of a folder: with
// ranges, and with HTTP/2 over TLS.
#pragma once

#include <sys/types.h>

#include "tests/support/temp_folder.h"

class FileServer {
 public:
  FileServer();
  ~FileServer();
  FileServer(const FileServer&) = delete;

  /// Files that are put here can be fetched by name. "x.gz" is also there as "x", compressed on its
  /// way.
  const TempFolder& Files() const { return m_files; }

  /// The body of the last request to anything below "keep/", as it came. Such requests are answered
  /// with "Quro-File-ID: kept".
  std::string Kept() const;

  /// "https://127.0.0.1:<port>/<name>", or the same in the clear.
  std::string Url(const std::string& name, bool tls = true) const;

 private:
  TempFolder m_files, m_own;
  int m_tls_port, m_clear_port;
  pid_t m_process;
};
