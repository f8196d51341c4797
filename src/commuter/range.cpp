#include "commuter/range.h"

#include <algorithm>
#include <utility>

#include "httprequest/http_request.h"

namespace commuter {

RangeSession::RangeSession(commuter_sink_t& sink, const commuter_session_params& params,
                           CHttpRequest& request, NewsQueue& news)
    : commuter_curlsession(sink, params, request),
      m_news(news),
      m_next(params.rangeOffset),
      m_remaining(params.rangeLength) {}

void RangeSession::Rearm(commuter_handle& handle) {
  m_begin = m_next;
  m_verdict = kUnread;
  m_passedOnAt = Welm::Time::Now();
  handle.Load(m_next, m_remaining);
}

bool RangeSession::OnBody(commuter_handle& handle, std::string_view bytes) {
  constexpr auto kLongestKept = Welm::TimeDelta::FromSeconds(1);
  if (m_verdict == kUnread) m_verdict = Judge(handle);
  if (m_verdict != kTaken) return m_verdict == kIgnored;
  m_block.append(bytes);
  const bool isTooMuch = int64_t(m_block.size()) > m_remaining;
  const bool isDue = m_block.size() >= kBlock || Welm::Time::Now() - m_passedOnAt > kLongestKept;
  if (isTooMuch || isDue) PassOn();
  return !isTooMuch;
}

/// The listener gets the bytes of one version only, in their order.
RangeSession::Verdict RangeSession::Judge(const commuter_handle& handle) {
  constexpr long kWhole = 200, kPart = 206, kNoSuchRange = 416;
  const long status = handle.Status();
  if (status != kWhole && status != kPart && status != kNoSuchRange) return kIgnored;
  const ContentRange range = handle.Range();
  const bool isNext = status == kPart ? range.begin == m_next : status == kWhole && m_next == 0;
  const std::string validator = handle.Validator();
  if (!isNext || validator != m_validator.value_or(validator)) return kRefused;
  if (!m_validator) m_news.Post({.session = this, .total = std::max<int64_t>(range.total, 0)});
  m_validator = validator;
  return kTaken;
}

void RangeSession::PassOn() {
  m_block.resize(size_t(std::min(m_remaining, int64_t(m_block.size()))));
  if (m_block.empty()) return;
  m_next += int64_t(m_block.size());
  m_remaining -= int64_t(m_block.size());
  m_news.Post({.session = this, .bytes = std::exchange(m_block, {})});
  m_passedOnAt = Welm::Time::Now();
}

int32_t RangeSession::OnDone(commuter_handle& handle, CURLcode result) {
  if (m_verdict == kUnread && result == CURLE_OK) m_verdict = Judge(handle);
  PassOn();
  if (m_verdict == kRefused) return kNoRanges;
  if (m_verdict == kIgnored) return handle.Refusal();
  // Servers may send less than they were asked for. Behind the file's end there is no more.
  if (result == CURLE_OK && m_next >= handle.Range().total) m_remaining = 0;
  if (m_remaining == 0) return 0;
  return GoesOnAfter(m_next - m_begin, handle) ? 0 : FailureOf(result);
}

}  // namespace commuter
