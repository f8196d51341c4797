#include "areas/documents/service.h"

#include "requests/classic_call.h"

CQuroCloudDocumentService::CQuroCloudDocumentService(HubCore& core) : m_core(core) {
  AddCompletions();
}

int32_t CQuroCloudDocumentService::Terminate() {
  ResetTokenContext(m_wbkCtx);
  ResetTokenContext(m_confWbkCtx);
  m_roomCode.refreshedAt = {};
  m_sinks.Clear();
  m_isOpen = false;
  return 1;
}

int32_t CQuroCloudDocumentService::AddSink(Sink* sink) {
  m_sinks.Add(sink);
  return sink != nullptr;
}

int32_t CQuroCloudDocumentService::RemoveSink(Sink* sink) {
  m_sinks.Remove(sink);
  return sink != nullptr;
}

CQuroCloudDocumentService::Text CQuroCloudDocumentService::GetDocServerURL() {
  return m_documentServer.empty() ? m_core.context.GetDocsServerURL() : m_documentServer;
}

void CQuroCloudDocumentService::SetDocServerURL(const Text& url) {
  m_documentServer = url;
  m_core.context.Announce(url);
}

int32_t CQuroCloudDocumentService::GetLastReplyInfo(Text& trackingId, uint32_t& status) {
  trackingId = m_lastTrackingId;
  status = uint32_t(m_lastHttpStatus);
  return m_lastHttpStatus;
}

int32_t CQuroCloudDocumentService::Send(RequestPtr request, Text& id, const Secret& cgk) {
  Text sent;
  const bool isOneCookie = cgk.View().find(';') == std::string_view::npos;
  if (!request || !isOneCookie) return 0;
  const bool isPrivate = NV_webservice::httprequest::IsHttps(request->GetURL());
  if (isPrivate && !request->AddCookie("cgk", cgk.Reveal())) return 0;
  if (!Submit(m_core, sent, std::move(request))) return 0;
  id = sent;
  return 1;
}

Draft CQuroCloudDocumentService::AtWithoutQmk(const Text& serverUrl, HttpMethod method,
                                              int32_t type, std::string_view path) {
  const Text server = serverUrl.empty() ? m_core.context.GetDocsServerURL() : serverUrl;
  Draft draft(m_core.context, method, server, path, type);
  draft.RefuseIf(!IsReady()).ReplyHeaders().VersionHeader();
  return draft;
}

Draft CQuroCloudDocumentService::At(const Text& serverUrl, HttpMethod method, int32_t type,
                                    std::string_view path) {
  const Text server = serverUrl.empty() ? m_core.context.GetDocsServerURL() : serverUrl;
  Draft draft = AtWithoutQmk(server, method, type, path);
  draft.Cookie("qmk", m_core.context.ForServer(server, m_qmkCookie));
  return draft;
}

Draft CQuroCloudDocumentService::AtAgent(const Text& host, HttpMethod method, int32_t type,
                                         std::string_view path) {
  const Text server = "https://" + host;
  Draft draft(m_core.context, method, server, path, type);
  // Anything but a host would lead somewhere else.
  draft.Needs(host).RefuseIf(host.find_first_of("/\\?#@") != host.npos);
  draft.RefuseIf(!IsReady()).ReplyHeaders();
  return draft;
}

// Room systems.

void CQuroCloudDocumentService::StartQHAuthCodeRefresh(const Text& docId, const Secret& code) {
  m_roomCode = {docId, code, Welm::Time::Now()};
}

void CQuroCloudDocumentService::RefreshRoomCode(Welm::Time now) {
  constexpr auto kInterval = Welm::TimeDelta::FromSeconds(7080);
  Welm::Time& last = m_roomCode.refreshedAt;
  if (last.IsNull() || (now >= last && now - last < kInterval)) return;
  last = now;
  Text id;
  RefreshQHAuthCode("", m_roomCode.docId, m_roomCode.code, id);
}

// As a part of the hub.

void CQuroCloudDocumentService::OnIdle(Welm::Time now) {
  const CWelmPerfTelemetryStacks scope("webservice", "m_cloudDocumentService.OnIdle");
  if (!m_isOpen) return;
  RefreshRoomCode(now);
  if (NeedsTokenRefresh(m_confWbkCtx)) DoRequestWBToken(true);
  if (m_isNetworkReady && NeedsTokenRefresh(m_wbkCtx)) DoRequestWBToken(false);
}

/// What has failed without a network is asked for once more.
void CQuroCloudDocumentService::NetworkChanged(bool up) {
  if (up && !m_isNetworkReady) m_wbkCtx.askedAt = m_confWbkCtx.askedAt = {};
  m_isNetworkReady = up;
}

/// Called with every tick while the session is good. The switch may have been on before there was
/// one, or the token was refused with the one before.
void CQuroCloudDocumentService::SessionRenewed() {
  const bool hasNewSession = m_wbkCtx.askedAt < m_core.session.GetMemo(kWebSessionMemo).m_setTime;
  const bool lacksGoodOne = !m_wbkCtx.status && m_wbkCtx.req_id.empty();
  if (IsReady() && m_wbkCtx.refreshOn && lacksGoodOne && hasNewSession) DoRequestWBToken(false);
}

void CQuroCloudDocumentService::SignedOut() {
  ResetTokenContext(m_wbkCtx);
  StopQHAuthCodeRefresh();
  ClearSecondaryCode();
  m_core.context.Announce(m_documentServer);  // it is nobody's in particular
}
