// Which version is current: of the client, and of the programs that come with it.
#include <response.pb.h>

#include "areas/client/client_services.h"
#include "platform/deployment.h"
#include "platform/machine.h"
#include "platform/settings.h"
#include "requests/classic_call.h"
#include "requests/release_notes.h"

using Request = Completions::CHttpRequest;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kUpgrade = 20, kReleaseNotes = 36;

enum Component : int32_t { kOutlookPlugin = 2, kLyncPlugin = 3, kForAllPlatforms = 22 };

/// Empty for one that nobody knows.
Text NameOfComponent(int32_t kind) {
  const auto names = Welm::DeploymentList("programs", "names");
  return kind >= 1 && size_t(kind) <= names.size() ? names[kind - 1] : Text();
}

/// What the host has set; it knows the plug-ins.
Text Setting(const char* name) {
  Text value;
  if (const auto* const settings = Welm::GetAppContext()) settings->Read(name, value);
  return value;
}

Text VersionOfComponent(int32_t kind) {
  if (kind == kOutlookPlugin) return Setting("OutlookPluginVersion");
  return kind == kLyncPlugin ? Setting("LyncPluginVersion") : Welm::GetCurrentVersion();
}

/// This plug-in may be made for another one than the client.
Text ArchitectureOfComponent(int32_t kind) {
  const Text own = kind == kOutlookPlugin ? Setting("OutlookPluginArchitecture") : Text();
  return own.empty() ? Welm::GetPackageArchitecture() : own;
}

/// Whatever the result in the reply: what it tells counts.
constexpr ClassicRow kUpgradeCall[] = {
    {kUpgrade,
     "NVWS::RDFCheckUpgrade",
     {.badStatus = Notice::Before, .unreadable = Notice::Before, .unreadableCode = 0},
     [](const ClassicReply& r) {
       r.hub.sinks.Notify(&Sink::OnCheckUpgradeDone, Text(r.message.clientversion()),
                          Text(r.message.autoupdate()), Text(r.message.releasenotes()), r.id,
                          r.isReadable ? 0 : r.code);
     }}};

/// The same reader serves business calls, whose records have other names.
ReleaseNoteResult ResultOf(const ReleaseNotes& notes, int32_t manual) {
  return {.clientVersion = notes.m_clientVersion,
          .releaseNotes = notes.m_releaseNotes,
          .autoUpdate = notes.m_autoUpdate,
          .backgroundImage = notes.m_brandingImageUrl,
          .roomBackgroundImage = notes.m_roomBrandingImageUrl,
          .profile = notes.m_profile,
          .meeting = notes.m_meetingItem,
          .billingValue = notes.m_billingStatus,
          .hasBillingValue2 = notes.m_billingValue2.has_value(),
          .billingValue2 = notes.m_billingValue2.value_or(0),
          .hasBillingValue3 = notes.m_billingValue3.has_value(),
          .billingValue3 = notes.m_billingValue3.value_or(0),
          .lhsLuv = notes.m_lhsLuv,
          .manual = manual};
}

void ReadReleaseNote(HubCore& hub, Request& request, bool failed) {
  const CWelmPerfTelemetryStacks scope("webservice", "NVWS::RDFGetReleaseNote");
  hub.OnHttpRequestFinished(request, failed);
  ReleaseNotes notes;
  notes.m_billingStatus = 100;  // unless the reply says more
  bool isGood = false;
  Reply reply(request, failed);
  if (const auto* const message = failed ? nullptr : reply.GoodMessage()) {
    if (hub.session.ResendForResultCode(request, message->result())) return;
    isGood = ReadReleaseNotes(hub, *message, notes);
  } else if (!failed) {
    const bool isRefused = reply.Status() != 200;
    hub.sinks.Notify(&Sink::OnRequestIssue, request.GetURL(),
                     isRefused ? Sink::kRefused : Sink::kUnreadable, uint32_t(reply.Status()));
  }
  hub.sinks.Notify(&Sink::OnGetReleaseNoteDone, request.GetRequestID(), isGood,
                   ResultOf(notes, request.GetUserInt()));
}

}  // namespace

bool ClientServices::CheckUpgrade(int32_t componentKind, Text& requestId) {
  Draft draft = Post(m_hub.context, "product/version", kUpgrade);
  draft.Param("productName", NameOfComponent(componentKind))
      .Param("cv", VersionOfComponent(componentKind))
      .Header("cpu-arch", ArchitectureOfComponent(componentKind));
  if (componentKind == kForAllPlatforms) draft.Header("isApplyAllPlatform", "true");
  return Submit(m_hub, requestId, draft);
}

bool ClientServices::GetReleaseNote(Text& requestId, int32_t manual) {
  Draft draft = Post(m_hub.context, "releasenotes", kReleaseNotes);
  AddUpdatePolicy(m_hub, draft, manual);
  draft.Request().SetUserInt(manual);
  return Submit(m_hub, requestId, draft);
}

void ClientServices::AddUpdates() {
  AddCalls(m_hub, kUpgradeCall);
  m_hub.completions.Add(kReleaseNotes, std::bind_front(ReadReleaseNote, std::ref(m_hub)));
}
