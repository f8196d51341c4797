#include "commuter/library.h"

#include <fcntl.h>

#include <algorithm>

#include "commuter/download.h"
#include "commuter/range.h"
#include "commuter/upload.h"
#include "httprequest/http_request.h"

namespace commuter {
namespace {

using Params = commuter_session_params;
using NV_webservice::httprequest::GrowingName;

constexpr int32_t kProxyNotice = 1, kSpeedLimit = 2;

bool IsFolder(const std::string& path) {
  return path.ends_with('/') || path.ends_with('\\');
}

bool IsSmall(const std::string& path) {
  const int64_t size = Welm::File(path, O_RDONLY).Size();
  return size >= 0 && size < commuter_upldsession::kSmallest;
}

}  // namespace

int32_t TransferLibrary::create_session(commuter_sink_t* sink, void* easyHandle,
                                        const Params& params, CHttpRequest* request) {
  if (!sink || !easyHandle || !request || IsFolder(params.localPath)) return kBadDescription;
  if (params.guid.empty()) return kBadDescription;
  if (Find(params.guid)) return kSameId;
  if (!m_runner) {
    auto runner = std::make_unique<commuter_curlrunner>(m_news);
    if (!runner->Start()) return kNoThread;
    m_runner = std::move(runner);
    m_runner->LimitSpeed(m_isLimited);
  }
  SessionPtr session = MakeSession(*sink, params, *request);
  if (!session) return kBadDescription;
  m_sessions.push_back(std::move(session));
  m_runner->Begin(*m_sessions.back());
  return 0;
}

TransferLibrary::SessionPtr TransferLibrary::MakeSession(commuter_sink_t& sink,
                                                         const Params& params,
                                                         CHttpRequest& request) {
  if (params.kind == Params::kAsConfigured) {
    return std::make_shared<PlainSession>(sink, params, request);
  }
  if (params.kind == Params::kUpload) return MakeUpload(sink, params, request);
  if (params.localPath.empty()) {
    return std::make_shared<RangeSession>(sink, params, request, m_news);
  }
  GrowingName name = GrowingName::Plain(params.localPath);
  if (name.Path().empty()) return nullptr;  // another download grows there
  return std::make_shared<commuter_dnldsession>(sink, params, request, std::move(name));
}

/// Null for what goes with one request, which the engine sends by itself.
TransferLibrary::SessionPtr TransferLibrary::MakeUpload(commuter_sink_t& sink, const Params& params,
                                                        CHttpRequest& request) const {
  if (params.uploadInfo.userJid.empty() || IsSmall(params.localPath)) return nullptr;
  const bool isUnderWay = std::ranges::any_of(m_sessions, [&](const SessionPtr& each) {
    const auto* const upload = dynamic_cast<const commuter_upldsession*>(each.get());
    return upload && upload->IsSameAs(params);
  });
  if (isUnderWay) return nullptr;
  return std::make_shared<commuter_upldsession>(sink, params, request);
}

commuter_curlsession* TransferLibrary::Find(const Welm::CStringT& guid) const {
  const auto found = std::ranges::find_if(
      m_sessions, [&](const SessionPtr& each) { return each->params.guid == guid; });
  return found == m_sessions.end() ? nullptr : found->get();
}

void TransferLibrary::SetLimit(int32_t kind, int32_t value) {
  if (kind == kSpeedLimit) m_isLimited = value != 0;
  if (!m_runner) return;
  if (kind == kSpeedLimit) m_runner->LimitSpeed(m_isLimited);
  if (kind == kProxyNotice) m_runner->OnProxyAnswer(value);
}

void TransferLibrary::CancelRequest(const Welm::CStringT& guid, int32_t code) {
  if (commuter_curlsession* const session = Find(guid)) m_runner->Cancel(*session, code);
}

/// Whoever hears of something may shut the library down or let it deliver the rest.
void TransferLibrary::drain() {
  for (HostNews& news : m_news.TakeAll()) m_toDeliver.push_back(std::move(news));
  while (!m_toDeliver.empty()) {
    const HostNews news = std::move(m_toDeliver.front());
    m_toDeliver.pop_front();
    const auto place = std::ranges::find(m_sessions, news.session, &SessionPtr::get);
    const SessionPtr session = *place;  // which may end meanwhile
    if (news.isEnd) {
      m_sessions.erase(place);
      DeliverEnd(*session);
    } else if (!session->isCancelled && !session->isRefused) {
      Deliver(news);
    }
  }
}

void TransferLibrary::Deliver(const HostNews& news) {
  commuter_curlsession& session = *news.session;
  if (news.total >= 0) {
    return session.sink.on_headers_complete(&session, news.total, &session.request);
  }
  const size_t taken = session.params.onBody(news.bytes.data(), news.bytes.size());
  session.isRefused = taken != news.bytes.size();
  if (session.isRefused && Find(session.params.guid)) m_runner->End(session, kNotWritten);
}

void TransferLibrary::DeliverEnd(commuter_curlsession& session) {
  if (session.isRefused && session.result == 0) {  // it had all been loaded by then
    session.result = kNotWritten;
    session.sink.on_session_ended(&session, session.result, &session.request);
  }
  if (session.cancelReason) {
    session.sink.on_cancel_finished(&session, *session.cancelReason, &session.request);
  } else {
    session.sink.on_session_finished(&session, session.result, &session.request);
  }
}

void TransferLibrary::Shutdown() {
  m_runner.reset();
  m_news.TakeAll();
  m_toDeliver.clear();
  m_sessions.clear();
  m_isLimited = false;
}

}  // namespace commuter
