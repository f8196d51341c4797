#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "platform/json.h"

using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t { kData = 536, kAction = 537, kEncryption = 540, kDecryption = 541 };

void TellData(const ClassicReply& r) {
  std::map<Text, Text> data;
  for (const auto& option : r.message.keyvaloptions54()) {
    if (option.has_key() && option.has_val()) data[option.key()] = option.val();
  }
  r.hub.sinks.Notify(&Sink::OnGetQrData, r.id, r.code, data);
}

constexpr Conduct kQrConduct{.unreadableCode = 0};
constexpr ClassicRow kCalls[] = {
    {kData, "NVWS::RDFGetQrData", kQrConduct, TellData},
    {kAction, "NVWS::RDFPostQrAction", kQrConduct, TellCode<&Sink::OnPostQrAction>},
};

void TellText(HubCore& hub, decltype(&Sink::OnEncyrptQrInfo) operation,
              Account::CHttpRequest& request, bool failed) {
  constexpr int32_t kBadStatus = 5000, kNoCode = -1;
  Reply reply(request, failed);
  int32_t code = failed ? ResultCode::kNoReply : kBadStatus;
  Text data;
  if (!failed && reply.Status() == kGoodStatus) {
    code = kNoCode;
    if (const Json::Value* const json = reply.Json()) {
      Welm::Take(*json, {{"code", code}, {"data", data}});
    }
  }
  hub.sinks.Notify(operation, request.GetRequestID(), code, data);
}

struct Field {
  const char* name;
  const Text& value;
};
RequestPtr CreateQrRequest(CNVWebServiceContext& context, const char* path, int32_t type,
                           const Field& first, const Field& second) {
  return Post(context, path, type)
      .Needs(first.value)
      .Needs(second.value)
      .Param(first.name, first.value)
      .Param(second.name, second.value)
      .Finish();
}

}  // namespace

void AccountCalls::ServeQrCodes() {
  HubCore& hub = m_hub;
  AddCalls(hub, kCalls);
  hub.completions.Add(kEncryption, [&hub](Account::CHttpRequest& request, bool failed) {
    const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFEncyrptQrInfo");
    TellText(hub, &Sink::OnEncyrptQrInfo, request, failed);
  });
  hub.completions.Add(kDecryption, [&hub](Account::CHttpRequest& request, bool failed) {
    const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFDecryptQrInfo");
    TellText(hub, &Sink::OnDecryptQrInfo, request, failed);
  });
}

int AccountCalls::GetQrData(const Text& t, const Text& ein, Text& requestId) {
  return Submit(
      m_hub, requestId,
      CreateQrRequest(m_hub.context, "nws/qh/1.0/qr/data", kData, {"t", t}, {"ein", ein}));
}

int AccountCalls::PostQrAction(const Text& t, const Text& ein, Text& requestId) {
  return Submit(m_hub, requestId,
                CreateQrRequest(m_hub.context, "nws/qh/1.0/qr", kAction, {"t", t}, {"ein", ein}));
}

int AccountCalls::EncyrptQrInfo(const Text& type, const Text& oriInfo, Text& requestId) {
  return Submit(m_hub, requestId,
                CreateQrRequest(m_hub.context, "nws/qh/1.0/qr/ein/get", kEncryption, {"type", type},
                                {"oriInfo", oriInfo}));
}

int AccountCalls::DecryptQrInfo(const Text& type, const Text& encInfo, Text& requestId) {
  return Submit(m_hub, requestId,
                CreateQrRequest(m_hub.context, "nws/qh/1.0/qr/oin/get", kDecryption, {"type", type},
                                {"encInfo", encInfo}));
}
