#include "areas/file_service/file_draft.h"

#include "core/constants.h"
#include "platform/deployment.h"
#include "platform/files.h"
#include "web_service_host_app.h"

using namespace NV_webservice::httprequest;

Welm::CStringT FilePlace::Server(const FileServer& server) {
  if (hub.context.m_pAppInstance) hub.context.m_pAppInstance->BeforeFileRequest();
  auto* const host = hub.context.m_pAppInstance;  // may have been taken back meanwhile
  if (!host) return {};
  if (!server.host.empty()) return WithHttps(server.host);
  return hub.context.Announce(host->GetFileServerURL(server.kind, server.subKind));
}

IQPAdvDownloadingProgress* FilePlace::LinkTo(IQPAdvDownloadingProgress* sink) {
  if (!sink) return nullptr;
  std::erase_if(progress, [](const auto& each) { return each.second.use_count() == 1; });
  auto& link = progress[sink];
  if (!link) link = std::make_shared<ProgressLink>();
  link->target = sink;
  return link.get();
}

Welm::CStringT SanitizeDownloadPath(Welm::CStringT path) {
  const auto isStepUp = [&](size_t at) {
    const auto isSeparator = [](char c) { return c == '/' || c == '\\'; };
    return path.size() >= at + 3 && path[at] == '.' && path[at + 1] == '.' &&
           isSeparator(path[at + 2]) && (at == 0 || isSeparator(path[at - 1]));
  };
  for (size_t at = 1; at < path.size();) {
    if (isStepUp(at)) {
      path.erase(at - 1, 3);
    } else {
      ++at;
    }
  }
  if (isStepUp(0)) path.erase(0, 3);
  return path;
}

FileDraft::FileDraft(FilePlace& at, FileCall call, HttpMethod method, const Welm::CStringT& server,
                     std::string_view path)
    : m_at(at), m_draft(at.hub.context, method, server, path, TypeOf(call, at.isPhone)) {
  m_draft.ReplyHeaders().Header("Quro-File-Origin", "redirect=support_auth");
}

FileDraft& FileDraft::Version() {
  return Query("v", kServiceVersion);
}

FileDraft& FileDraft::Business(FileBusiness business) {
  constexpr const char* kNames[] = {"none", "imchat", "phone", "meeting",       "qh",
                                    "cci",  "im",     "qe",    "imcustomemoji", "chatEmailFile"};
  const auto index = uint32_t(business);
  return index < std::size(kNames) ? Query("business", kNames[index]) : *this;
}

FileDraft& FileDraft::Attribute(std::string_view name, std::string_view value) {
  return Query("attr", AsGiven(std::string(name).append(":").append(value)));
}

FileDraft& FileDraft::FileName(const Welm::CStringT& path) {
  const Welm::CStringT name = Welm::CFileName(path).GetFileNamePart();
  return name.empty() ? *this : Query("name", Escaped(name));
}

FileDraft& FileDraft::Token(const char* cookie, const Welm::CSensitiveStringT& token) {
  if (!token.IsEmpty()) m_draft.Cookie(cookie, token.View());
  return *this;
}

FileDraft& FileDraft::Bearer(const Welm::CSensitiveStringT& token) {
  if (!token.IsEmpty()) m_draft.Bearer(token.Reveal());
  return *this;
}

FileDraft& FileDraft::Policy(bool loginFollows) {
  if (m_at.isPhone) {
    m_draft.Policy({.proxyAuthPolicy = 1, .unrestrictedAuth = 1});
  } else if (loginFollows) {
    m_draft.Policy({.unrestrictedAuth = 1});
  }
  return *this;
}

FileDraft& FileDraft::Progress(const FileProgress& progress) {
  Request().SetProgressSink(m_at.LinkTo(progress.sink), progress.id);
  return *this;
}

FileDraft& FileDraft::FreshConnection(bool isWanted) {
  if (isWanted) Request().SetFreshConnect();
  return *this;
}

FileDraft& FileDraft::File(const char* field, const Welm::CStringT& path, const FileCipher& cipher,
                           const Welm::CStringT& contentType) {
  if (cipher.key.IsEmpty() || cipher.iv.IsEmpty()) {
    return RefuseIf(!Request().AddFormFile(field, path, contentType));
  }
  return RefuseIf(!Request().AddFormItem({.crypto = &m_at.hub.crypto,
                                          .key = cipher.key.Reveal(),
                                          .iv = cipher.iv.Reveal(),
                                          .path = path,
                                          .fieldName = field,
                                          .contentType = "text/plain",
                                          .fileName = Welm::CFileName(path).GetFileNamePart(),
                                          .algorithm = cipher.algorithm}));
}

FileDraft& FileDraft::Decrypt(const Welm::CStringT& target, const FileCipher& cipher) {
  constexpr int32_t kHasFixedIV = 2;
  Welm::CStringT iv = cipher.iv.Reveal();
  if (iv.empty() && cipher.algorithm == kHasFixedIV) {
    iv = Welm::DeploymentText("file_service", "fixed_iv");
  }
  if (cipher.key.IsEmpty() || iv.empty()) return *this;
  // With another algorithm the file stays as it comes.
  Request().AddFormItem({.crypto = &m_at.hub.crypto,
                         .key = cipher.key.Reveal(),
                         .iv = iv,
                         .path = target,
                         .algorithm = cipher.algorithm});
  return *this;
}
