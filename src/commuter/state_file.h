// What is remembered of a transfer on disk, so that another run goes on where this one stopped.
// Later versions and earlier ones read each other's files.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "platform/time.h"

namespace commuter {

/// A part of a file that is loaded from its beginning to its end.
struct Fragment {
  int64_t next = 0;  // the position of the next byte to load
  int64_t remaining = 0;
  uint16_t checkBlocks = 0;  // of 64 bytes each, which end at `next`
  uint32_t checksum = 0;     // of these
  bool isLoading = false;

  int64_t End() const { return next + remaining; }
  bool IsFree() const { return remaining > 0 && !isLoading; }
  /// Bytes that were written at `next`.
  void Advance(std::string_view bytes);
};

struct DownloadState {
  Welm::Time createdAt;
  int64_t total = 0;
  std::string validator;  // the reply's tag or date, by which another version of the file shows
  std::vector<Fragment> fragments;

  /// Two streams share the file. Through a tunnel, which proxies like to cut, they take small
  /// bites.
  void Divide(bool throughTunnel, bool singleStream);

  /// Only when there is one.
  Fragment* FirstFree();
  bool HasFree() const;
  int64_t Remaining() const;

  std::string Write(const std::string& key) const;
  /// False for a file that is broken, too old, or says what can't be.
  bool Read(std::string_view bytes, const std::string& key);
};

struct UploadPart {
  int64_t offset = 0;
  uint32_t length = 0;
  uint32_t sent = 0;
  std::string tag;  // of the server, once it has the part
  bool isSending = false;

  bool IsFree() const { return tag.empty() && !isSending; }
};

struct UploadState {
  Welm::Time createdAt;
  int64_t fileSize = 0;
  int64_t fileTime = 0;  // of its last change, in microseconds
  uint16_t ends = 0;     // how often a run has ended
  int16_t lastResult = 0;
  std::string digest, metadata, uploadId, serverPath;
  std::vector<UploadPart> parts;

  void Divide();
  /// Only when there is one.
  UploadPart* FirstFree();
  bool HasFree() const;

  std::string Write(const std::string& key) const;
  bool Read(std::string_view bytes, const std::string& key);
};

}  // namespace commuter
