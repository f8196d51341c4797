// What the list of profile records can't say.
#include "profile.pb.h"
#include "records/profile_data_proto.h"

using namespace com::norvane::webapp::proto;

void KeepFirstAlternative(const FavoriteItem&, FavoriteItemData& r) {
  if (r.userinfo.present) r.h323device = {};
  if (r.userinfo.present || r.h323device.present) r.phonenum = {};
}

void KeepFirstAlternative(const FavoriteItemData&, FavoriteItem& m) {
  if (m.has_userinfo()) m.clear_h323device();
  if (m.has_userinfo() || m.has_h323device()) m.clear_phonenum();
}

void ShowBackground(const QHVirtualBackground&, QHVirtualBackgroundData& r) {
  r.leaveOut = false;
}

void LeaveOutBackgrounds(const UserProfileData& r, UserProfile& m) {
  const auto& records = r.qhvirtualbackgroundlist.value;
  if (!r.qhvirtualbackgroundlist.present || records.empty()) return;
  auto& written = *m.mutable_qhvirtualbackgroundlist()->mutable_qhvirtualbackgrounds();
  for (int i = static_cast<int>(records.size()) - 1; i >= 0; --i) {
    if (records[i].leaveOut.value) written.DeleteSubrange(i, 1);
  }
}
