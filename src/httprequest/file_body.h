// A reply that becomes a file. It grows beside its target, under the target's name with an ending
// of its own, and is put in place when it is whole and on disk. What a server says instead of
// sending the file is kept in memory.
#pragma once

#include "crypto/core/file_streams.h"
#include "httprequest/body_sink.h"
#include "httprequest/growing_file.h"
#include "httprequest/memory_body.h"
#include "platform/files.h"

namespace NV_webservice::httprequest {

class FileBody : public BodySink {
 public:
  explicit FileBody(const HttpRequestInfo& info);

  bool Restart(int32_t status) final;
  bool Write(const char* bytes, size_t length) final;
  bool IsSlowToFinish(const BodyEnd&) const final { return true; }
  void Finish(const BodyEnd& end, HttpReply& reply) final;

 protected:
  /// Opens the file, or empties it.
  virtual bool Begin();
  virtual bool Put(std::string_view bytes);
  /// False when any byte could be missing.
  virtual bool End();

  const HttpRequestInfo& m_info;
  const GrowingName m_name;
  Welm::CStringT m_target;

 private:
  /// What came is of no use.
  void Discard();

  MemoryBody m_refusal;
  bool m_isRefused = false;
  Welm::File m_file;
  std::string m_block;  // not written yet
  bool m_begun = false;
};

/// The same for a file that travels encrypted.
class DecryptedFileBody final : public FileBody {
 public:
  explicit DecryptedFileBody(const HttpRequestInfo& info);

 private:
  bool Begin() override;
  bool Put(std::string_view bytes) override;
  bool End() override;

  std::unique_ptr<crypto::WelmDecFileStream> m_stream;
};

}  // namespace NV_webservice::httprequest
