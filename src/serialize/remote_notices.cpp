// Notices of a remote-control request: only those that name their kind count.
#include "records/remote_proto.h"
#include "request.pb.h"

void ReadNotices(const com::norvane::webapp::proto::RemoteControlRequestProto& m,
                 RemoteControlRequestData& r) {
  if (!m.has_system_notify()) return;
  auto& notices = r.system_notify.Fill();
  for (const auto& notice : m.system_notify().notices()) {
    if (notice.has_notifyid() && notice.has_int32value2()) {
      FromProtoToData(notice, notices.emplace_back());
    }
  }
}

void KeepOnlyIdOfUnknownKind(const SystemNotifyBodyData& r,
                             com::norvane::webapp::proto::SystemNotifyBody& m) {
  if (r.field2.present) return;
  const std::string id = m.notifyid();
  m.Clear();
  if (r.notifyId.present) m.set_notifyid(id);
}
