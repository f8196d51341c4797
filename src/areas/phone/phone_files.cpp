#include "areas/phone/phone_files.h"

#include <pbx.pb.h>

#include "areas/phone/requests/phone_row.h"
#include "crypto/encodings.h"
#include "file_service/file_service_api.h"
#include "httprequest/mime_types.h"
#include "httprequest/own_domains.h"
#include "httprequest/url_parser.h"
#include "platform/log.h"
#include "platform/numbers.h"
#include "qNet/url_request_client.h"
#include "requests/draft.h"
#include "result_codes.h"
#include "serialize/message_buffer.h"

using namespace NV_webservice::httprequest;
using Listener = IPBXWebServiceListener;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kDownload = 315, kPlayURL = 316;
constexpr int32_t kFailed = -1;

/// The number in a header of the reply; `number` stays without one.
template <class Number>
bool ReadHeader(const CHttpRequest& request, const char* name, Number& number) {
  Text value;
  return request.GetResponseHeader(name, value) && Welm::ReadNumber(value, number);
}

RequestPtr CreateFileRequest(CNVWebServiceContext& context, const PBXFileRequestInfo& file,
                             int32_t replaceTarget) {
  const Text url = WithScheme(file.url);
  const bool isOwn = context.MayKnowUser(url);
  ConnectionPolicy policy = ConnectionPolicy::ForBuilders();
  policy.unrestrictedAuth = 1;
  Draft draft = Get(context, url, "", kDownload);
  draft.ReplyHeaders().NoCommonHeaders().Policy(policy);
  draft.ToFile(file.localPath, 0,
               {.extensionFromContentType = file.extensionFromContentType,
                .keepPartialFile = file.keepPartialFile,
                .replaceTarget = replaceTarget != 0});
  if (isOwn && file.isDownload) {
    draft.Header("x-qm-download", "true").HeaderIfSet("x-qm-escrow", file.escrow ? "true" : "");
  }
  RequestPtr request = draft.Finish();
  if (!request) return nullptr;
  request->SetProgressSink(file.progress);
  if (file.hasPreSignature) context.AddPreSigHeader(*request, true);
  context.AddPBXToken(*request, "pak");
  return request;
}

/// The answer is a redirect, which isn't followed.
RequestPtr CreatePlayURLRequest(CNVWebServiceContext& context, const PBXPlayFileURLInfo& file) {
  const Text url = WithScheme(file.url);
  RequestPtr request = Get(context, url, "", kPlayURL)
                           .Header("x-qm-download", "false")
                           .HeaderIfSet("x-qm-escrow", file.escrow ? "true" : "")
                           .ReplyHeaders()
                           .NoCommonHeaders()
                           .Finish();
  if (!request) return nullptr;
  request->SetFollowLocation(false);
  context.AddPreSigHeader(*request, true);
  context.AddPBXToken(*request, "pak");
  return request;
}

Text PromptURL(CNVWebServiceContext& context, int32_t kind, const Text& path) {
  Text server = context.GetPBXWebServerURL();
  while (server.ends_with('/')) server.pop_back();
  if (server.empty()) return {};
  return server + "/" + NV_webservice::PhonePath(*NV_webservice::FindPhoneRow(kind)) + path;
}

}  // namespace

PhoneFiles::PhoneFiles(HubCore& hub) : m_core(hub) {
  hub.completions.Add(*this, {{kDownload, &PhoneFiles::OnResponseFor_PbxDownloadFileRequest},
                              {kPlayURL, &PhoneFiles::OnResponseFor_PbxPlayFileURLRequest}});
}

bool PhoneFiles::NotifyListeners(const SessionTokenSet_s& keys) {
  m_listeners.Notify(&Listener::OnNotify, keys);
  return true;
}

// Requests.

bool PhoneFiles::Submit(RequestPtr request, Text& requestId) {
  if (!request) return false;
  requestId = request->GetRequestID();
  return m_core.client->SubmitRequest(std::move(request));
}

bool PhoneFiles::ProcessFileRequest(const PBXFileRequestInfo& file, Text& requestId,
                                    int32_t replaceTarget) {
  if (m_core.user.phoneKey.IsEmpty()) return false;
  return Submit(CreateFileRequest(m_core.context, file, replaceTarget), requestId);
}

bool PhoneFiles::ProcessPlayFileURLRequest(const PBXPlayFileURLInfo& file, Text& requestId) {
  if (m_core.user.phoneKey.IsEmpty()) return false;
  return Submit(CreatePlayURLRequest(m_core.context, file), requestId);
}

// Replies. Without a listener nobody needs them.

bool PhoneFiles::IsSentAgain(const CHttpRequest& request, int32_t code) {
  constexpr int32_t kKeyExpired = 206;
  if (code != kKeyExpired || !m_core.session.ResendForResultCode(request, code)) return false;
  Welm::Log(Welm::LogLevel::Warning,
            request.m_type == kPlayURL ? "OnResponseFor_PbxPlayFileURLRequest"
                                       : "[PBXWebService::OnResponseFor_PbxDownloadFileRequest]",
            " session expired !!!!!!!");
  return true;
}

void PhoneFiles::OnResponseFor_PbxDownloadFileRequest(CHttpRequest& request, bool failed) {
  constexpr int32_t kNewSessionWanted = 201;
  if (m_listeners.IsEmpty()) return;
  const int32_t status = request.GetHttpStatus(), transferCode = int32_t(request.GetErrorCode());
  uint32_t serverCode = uint32_t(kFailed), internalCode = 0;
  int32_t code = transferCode;
  if (failed) {
    code = ResultCode::kNoReply;
  } else if (status != 200) {
    if (status == 500 || status == 502) ReadHeader(request, "x-unified-error", serverCode);
  } else if (ReadHeader(request, "x-internal-error", internalCode) && internalCode) {
    Welm::Log(
        Welm::LogLevel::Error,
        "[PBXWebService::OnResponseFor_PbxDownloadFileRequest] internal err code: ", internalCode);
    if (IsSentAgain(request, int32_t(internalCode))) return;
    code = internalCode == kNewSessionWanted ? kNewSessionWanted : kFailed;
  } else {
    code = 0;
  }
  Welm::Log(Welm::LogLevel::Info,
            "[PBXWebService::OnResponseFor_PbxDownloadFileRequest]  req type ", request.m_type,
            ", req ID : ", request.GetRequestID(), " ret_code : ", status,
            ", error_code: ", int32_t(serverCode));
  m_listeners.Notify(&Listener::OnDownloadFileResult, request.GetRequestID(),
                     request.GetDownloadFilePath(), code, int32_t(serverCode));
}

void PhoneFiles::OnResponseFor_PbxPlayFileURLRequest(CHttpRequest& request, bool failed) {
  if (m_listeners.IsEmpty()) return;
  const int32_t status = request.GetHttpStatus();
  Text location;
  int32_t code = int32_t(request.GetErrorCode());
  if (failed) {
    code = ResultCode::kNoReply;
  } else if (status == 302) {
    request.GetResponseHeader("Location", location);
    code = location.empty() ? kFailed : 0;
  } else if (status == 200) {
    NV_webservice::ResponseEx message;
    const bool isMessage =
        ParseProtoFromBuffer(message, {request.GetResponseData(), request.GetResponseDataSize()});
    code = isMessage ? message.result() : 0;
    if (IsSentAgain(request, code)) return;
  }
  // What stands behind "?" may be the key to the file.
  Welm::Log(Welm::LogLevel::Info, "[PBXWebService::OnResponseFor_PbxPlayFileURLRequest]  req type ",
            request.m_type, ", req ID : ", request.GetRequestID(),
            " location : ", location.substr(0, location.find('?')), ", retcode: ", status,
            ", result: ", code);
  m_listeners.Notify(&Listener::OnPlayFileURLResult, request.GetRequestID(), location, code);
}

// Addresses and types.

Text PhoneFiles::GetPlayFileURL(const Text& path, const Text& type, const Text& subType) {
  constexpr int32_t kPrompt = 6058;
  Text url = PromptURL(m_core.context, kPrompt, path);
  if (url.empty()) return {};
  for (const auto& [name, value] : {std::pair("type", type), std::pair("subType", subType)}) {
    if (value.empty()) continue;
    url += (url.find('?') == Text::npos ? "?" : "&") + Text(name) + "=" + crypto::UrlEscape(value);
  }
  return url;
}

Text PhoneFiles::GetEndpointURL6071(const Text& path) {
  return PromptURL(m_core.context, 6071, path);
}

Text PhoneFiles::GetMimeType(const Text& extension) {
  if (extension.empty()) return {};
  return MimeTypeForExtension(extension.starts_with('.') ? extension : "." + extension);
}

IUrlParser* PhoneFiles::CreateUrlParser() {
  auto* const parser = new UrlParser;
  parser->add_ref();
  return parser;
}

// The phone's own chat files.

void PhoneFiles::FileServiceCall0(IQuroFileServiceSink* sink) {
  if (m_fileService) m_fileService->AddSink(sink);
}

void PhoneFiles::FileServiceCall1(IQuroFileServiceSink* sink) {
  if (m_fileService) m_fileService->RemoveSink(sink);
}

void PhoneFiles::FileServiceCall2(IQPAdvDownloadingProgress* sink) {
  if (m_fileService) m_fileService->RemoveProgressSink(sink);
}
