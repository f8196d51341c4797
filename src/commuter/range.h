// A range of a file that goes to a listener on the host thread, with one request after the other.
#pragma once

#include <optional>

#include "commuter/session.h"

namespace commuter {

class RangeSession final : public commuter_curlsession {
 public:
  RangeSession(commuter_sink_t& sink, const commuter_session_params& params, CHttpRequest& request,
               NewsQueue& news);

  bool HasWorkFor(const commuter_handle&) const override { return m_remaining > 0; }
  void Rearm(commuter_handle& handle) override;
  bool OnBody(commuter_handle& handle, std::string_view bytes) override;
  int32_t OnDone(commuter_handle& handle, CURLcode result) override;
  void OnAbandoned(commuter_handle&) override { PassOn(); }

 private:
  Verdict Judge(const commuter_handle& handle);
  void PassOn();

  NewsQueue& m_news;
  int64_t m_next;  // the position of the next byte to pass on
  int64_t m_remaining;
  std::optional<std::string> m_validator;  // of the file, once its size has been told

  // Of one request.
  int64_t m_begin = 0;
  Verdict m_verdict = kUnread;
  std::string m_block;  // not passed on yet
  Welm::Time m_passedOnAt;
};

}  // namespace commuter
