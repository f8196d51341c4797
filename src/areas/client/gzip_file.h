// A file that is packed while it is written.
#pragma once

#include <zlib.h>

#include <string>
#include <string_view>

#include "platform/files.h"

class GzipFile {
 public:
  explicit GzipFile(const std::string& path);
  /// Removes the file unless it was finished.
  ~GzipFile();
  GzipFile(const GzipFile&) = delete;

  /// Once a piece was lost, nothing that follows makes the file good.
  bool Write(std::string_view bytes);
  /// False when any byte could be missing.
  bool Finish();

 private:
  bool Pack(std::string_view bytes, int flush);

  const std::string m_path;
  Welm::File m_file;
  z_stream m_stream{};
  bool m_isGood;
  bool m_isFinished = false;
};
