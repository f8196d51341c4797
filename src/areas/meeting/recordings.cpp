#include "areas/meeting/recordings.h"

#include <request.pb.h>
#include <response.pb.h>

#include "areas/meeting/web_calls.h"
#include "crypto/encodings.h"
#include "platform/stores.h"
#include "serialize/utf8.h"
#include "web_service_host_app.h"

using namespace com::norvane::webapp::proto;
using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t { kList = 152, kAddLocal = 220, kRemoveLocal = 221 };

IRecordingStore* Store() {
  return Welm::GetQuroAppPropDataApi<IRecordingStore>();
}

// From the web.

IRecording* Add(IRecordingStore& store, const RecordMeetingProto& m) {
  IRecording* const recording = store.Create();
  if (!recording) return nullptr;
  recording->SetInCloud(true);
  if (m.has_id()) recording->SetId(m.id());
  if (m.has_int64value2()) recording->SetFirstValue(m.int64value2());
  if (m.has_topic()) recording->SetTopic(m.topic());
  if (m.has_int64value4()) recording->SetSecondValue(m.int64value4());
  if (m.has_int32value5()) recording->SetNumber(m.int32value5());
  if (m.has_recordingurl()) recording->SetRecordingUrl(m.recordingurl());
  if (m.has_sharesettingurl()) recording->SetShareSettingUrl(m.sharesettingurl());
  if (m.has_sharelinkurl()) recording->SetShareLinkUrl(m.sharelinkurl());
  if (m.has_passcode()) recording->SetPassCode(m.passcode());
  if (m.has_boolvalue10()) recording->SetFlag(m.boolvalue10());
  if (m.has_clientiframeurl()) recording->SetClientFrameUrl(m.clientiframeurl());
  if (m.thumbnail().has_url()) recording->SetThumbnailUrl(m.thumbnail().url());
  if (m.thumbnail().has_number()) recording->SetThumbnailValue(m.thumbnail().number());
  return recording;
}

void TellRecordings(const ClassicReply& r) {
  std::vector<IRecording*> recordings;
  IRecordingStore* const store = Store();
  for (const RecordMeetingProto& meeting : r.message.recordings().meetings()) {
    IRecording* const recording = store ? Add(*store, meeting) : nullptr;
    if (recording) recordings.push_back(recording);
  }
  r.hub.sinks.Notify(&Sink::OnListRecordingDone, r.id, r.code, recordings);
}

// To the web.

/// The host may take its object back with any of these calls.
void FillLocalRecordingProto(INVWebServiceHostApp* const& host, const IRecording& recording,
                             LocalRecordingProto& m) {
  constexpr int64_t kMillisecondsPerSecond = 1000;
  Text machine;
  std::string location;
  if (host) host->GetDeviceName(machine);
  crypto::UrlUnescape(recording.GetLocation(), location);
  m.set_machineid(Utf8(host ? host->GetDeviceId() : Text()));
  m.set_machinename(Utf8(machine));
  m.set_int64value3(recording.GetFirstValue());
  m.set_int64value4(recording.GetSecondValue() * kMillisecondsPerSecond);
  m.set_topic(Utf8(recording.GetTopic()));
  m.set_location(Utf8(location));
  m.set_meetingid(Utf8(recording.GetId()));
}

bool IsToBeAdded(const IRecording* recording) {
  return recording && !recording->IsInCloud() && recording->GetPendingRequestId().empty() &&
         recording->GetState() == 0;
}

/// The recordings know the request that carries them, once there is one.
bool Send(HubCore& core, Type type, const char* path, const std::vector<IRecording*>& recordings,
          Text& id) {
  Request body;
  for (const IRecording* const recording : recordings) {
    FillLocalRecordingProto(core.context.m_pAppInstance, *recording,
                            *body.mutable_localrecordings()->add_localrecordings());
  }
  const bool isSent =
      Submit(core, id, ToWeb(core, type, path).RefuseIf(recordings.empty()).Proto(body));
  if (!isSent) return false;
  for (IRecording* const recording : recordings) recording->SetPendingRequestId(id);
  return true;
}

constexpr Conduct kUsualRecordings{.badStatus = Notice::After,
                                   .transferCode = TransferCode::OfBadStatus,
                                   .movedCode = kMoved,
                                   .unreadable = Notice::Before,
                                   .isSentAgain = true};
constexpr ClassicRow kCalls[] = {
    {kList, "NVWS::RDFListRecording", kUsualRecordings, TellRecordings},
    {kAddLocal, "NVWS::RDFSyncLocalRec2Web", kUsualRecordings,
     TellCode<&Sink::OnSyncLocalRecordingsDone>},
    {kRemoveLocal, "NVWS::RDFDelLocalRecFrmWeb", kUsualRecordings,
     TellCode<&Sink::OnDeleteLocalRecordingDone>},
};

}  // namespace

Recordings::Recordings(HubCore& core) : m_core(core) {
  AddCalls(core, kCalls);
}

bool Recordings::ListRecording(Text& id, const Text& source) {
  return Submit(m_core, id,
                ToWeb(m_core, kList, "recording/list")
                    .Version()
                    .Param("needThumbnail", "true")
                    .HeaderIfSet("QM-SRC", source));
}

bool Recordings::SyncLocalRec2Web(Text& id) {
  constexpr size_t kMost = 50;
  IRecordingStore* const store = Store();
  std::vector<IRecording*> recordings;
  for (uint32_t i = 0; store && i < store->GetCount() && recordings.size() < kMost; ++i) {
    IRecording* const recording = store->GetAt(i);
    if (IsToBeAdded(recording)) recordings.push_back(recording);
  }
  return Send(m_core, kAddLocal, "proto/recording/local/add", recordings, id);
}

bool Recordings::DelLocalRecFrmWeb(Text& id, int64_t recordingKey) {
  IRecordingStore* const store = Store();
  IRecording* const recording = store ? store->FindByKey(recordingKey) : nullptr;
  if (!recording || !recording->GetPendingRequestId().empty()) return false;
  return Send(m_core, kRemoveLocal, "proto/recording/local/del", {recording}, id);
}
