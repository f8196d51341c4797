#include "areas/account/account_calls.h"

#include <response.pb.h>

#include "areas/account/account.h"
#include "areas/account/signed_in_profile.h"

using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

constexpr int32_t kUpload = 65, kUpdate = 66;

void TellUpload(const ClassicReply& r) {
  const bool isAnswered =
      r.code != ResultCode::kNoReply && r.request.GetHttpStatus() == kGoodStatus;
  r.hub.sinks.Notify(&Sink::OnUserUploadPicture, r.id, isAnswered ? Kept<Text>(r.request) : Text(),
                     r.code, UserProfilePtr(MakeProfile(r.message)));
}

constexpr ClassicRow kCalls[] = {
    {kUpload, "NVWS::RDF_UserUploadPicture", kProfileConduct, TellUpload},
    {kUpdate, "NVWS::RDF_UserUpdateProfile", kProfileConduct,
     TellProfile<&Sink::OnUserUpdateProfile>},
};

}  // namespace

void AccountCalls::ServePicture() {
  AddCalls(m_hub, kCalls);
}

bool AccountCalls::UserUploadPicture(const Text& path, Text& requestId) {
  return Submit(m_hub, requestId,
                Post(m_hub.context, "profile/picture/upload", kUpload)
                    .Needs(path)
                    .VersionQuery()
                    .With(&CNVWebServiceContext::AddClientID2Header)
                    .UploadFile(path)
                    .Keep(path));
}

bool AccountCalls::UserUpdateProfile(const Text& firstName, const Text& lastName,
                                     const Text& displayName, const Text& source, Text& requestId) {
  return Submit(m_hub, requestId,
                AskWebServer(m_hub, "profile/update", kUpdate)
                    .RefuseIf(firstName.empty() && lastName.empty())
                    .Param("firstName", firstName)
                    .Param("lastName", lastName)
                    .Param("displayName", displayName)
                    .HeaderIfSet("QM-SRC", source));
}

bool AccountCalls::UpdateMmzRegion(const Text& region, Text& requestId) {
  return Submit(
      m_hub, requestId,
      AskWebServer(m_hub, "profile/update", kUpdate).Needs(region).Param("mmzRegion", region));
}
