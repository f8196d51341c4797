// Short videos that are uploaded while they are being recorded.
#pragma once

#include <vector>

#include "callbackable_entity.h"

/// `m_baseUrl` ends with "/". A timeout below 30 seconds changes nothing.
struct ClipCall : NV_webservice::CallbackableEntity {
  Welm::CStringT m_clipId;
  int32_t m_timeoutSeconds = 0;
  Welm::CStringT m_baseUrl;
};

struct ClipReply {
  int32_t m_status = 0;
  int32_t m_code = 0;
  int32_t m_errorCode = 0;
  Welm::CStringT m_message;
};

/// Its reply brings the id of the clip.
struct qQuroClipsStartRequestEntity : ClipCall, ClipReply {
  qQuroClipsStartRequestEntity() { m_entityType = 50018; }

  Welm::CStringT m_clipTitle;
  int64_t m_recordStartTime = 0;
  int32_t m_width = 0;
  int32_t m_height = 0;
  Welm::CStringT m_extension;
};

struct ClipSegment {
  int32_t sequence = 0;
  float seconds = 0;
  Welm::CStringT data;
};

/// Sends the first segment. Its status alone says whether the server has taken it.
struct qQuroClipsUploadRequestEntity : ClipCall, ClipReply {
  qQuroClipsUploadRequestEntity() { m_entityType = 50019; }

  Welm::CStringT m_partFileName;
  std::vector<ClipSegment> m_segments;
};

/// Its status alone says whether it is done; `m_success` stays 0.
struct qQuroClipsRequestEntity : ClipCall {
  enum Action : int32_t { kEnd = 50020, kCancel = 50021 };
  explicit qQuroClipsRequestEntity(Action action = kEnd) { m_entityType = action; }
};
