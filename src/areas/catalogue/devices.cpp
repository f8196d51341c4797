#include "catalogue/devices.h"

#include <request.pb.h>

#include "areas/catalogue/catalogue.h"
#include "records/room_proto.h"
#include "requests/draft.h"
#include "requests/typed_row.h"
#include "serialize/utf8.h"

namespace {

using namespace com::norvane::webapp::proto;

RequestPtr CreateAddRemoteSessionRequest(CNVWebServiceContext& context,
                                         AddRemoteSessionRequest& r) {
  Request body;
  RemoteSessionProto& session = *body.mutable_remotesessionproto();
  if (!r.m_meetingId.empty()) session.set_meetingid(Utf8(r.m_meetingId));
  if (!r.m_controllerId.empty()) session.set_controllerid(Utf8(r.m_controllerId));
  if (!r.m_controllerName.empty()) session.set_controllername(Utf8(r.m_controllerName));
  if (!r.m_controllerEmail.empty()) session.set_controlleremail(Utf8(r.m_controllerEmail));
  if (!r.m_remoteId.empty()) session.set_remoteid(Utf8(r.m_remoteId));
  if (!r.m_remoteName.empty()) session.set_remotename(Utf8(r.m_remoteName));
  if (!r.m_remoteEmail.empty()) session.set_remoteemail(Utf8(r.m_remoteEmail));
  session.set_int64value8(r.m_field8);
  session.set_int64value9(r.m_field9);
  session.set_int64value10(r.m_field10);
  return Post(context, "report/addRemoteSession").Proto(body).Finish();
}

RequestPtr CreateSipPhoneStatusRequest(CNVWebServiceContext& context, SipPhoneStatusRequest& r) {
  Request body;
  FromDataToProto(r.m_phone, *body.mutable_sipphoneintegration());
  return Post(context, "sipphone/status/update").VersionQuery().Proto(body).Finish();
}

RequestPtr CreateDeviceUpdateRequest(CNVWebServiceContext& context, DeviceUpdateRequest& r) {
  const bool isUpdate = r.m_action == DeviceUpdateRequest::kUpdate;
  const bool isDeviceInfoOnly = isUpdate && r.m_deviceInfoOnly;
  Request body;
  body.set_boolvalue24(isDeviceInfoOnly);
  FromDataToProto(r.m_device, *body.mutable_appdeviceinfo());
  if (!isDeviceInfoOnly) {
    MDMDeviceInfo& managed = *body.mutable_mdmdeviceinfo();
    if (r.m_mdmDeviceId) managed.set_device_id(Utf8(*r.m_mdmDeviceId));
  }
  return Post(context, context.GetWebServerURL(),
              isUpdate ? "qp/device/update" : "qp/device/delete")
      .RefuseIf(!isUpdate && r.m_action != DeviceUpdateRequest::kDelete)
      .VersionQuery()
      .Proto(body)
      .Finish();
}

void Write(const Draft& draft, const RemoteControlCallbackRequest::MeetingJoin& join,
           ThirdPartyMeetingJoinRES& to) {
  ThirdPartyMeetingInfo& meeting = *to.mutable_thirdparty_meeting_info();
  if (const auto& from = join.m_meeting) {
    if (from->m_field1) meeting.set_int32value1(*from->m_field1);
    if (from->m_joinUrl) meeting.set_join_url(Utf8(*from->m_joinUrl));
    if (from->m_sipAddress) meeting.set_sip_address(Utf8(*from->m_sipAddress));
    if (from->m_meetingId) meeting.set_meeting_id(Utf8(*from->m_meetingId));
    if (from->m_passcode) meeting.set_passcode(Utf8(draft.Reveal(*from->m_passcode)));
  }
  if (join.m_roomId) to.set_room_id(Utf8(*join.m_roomId));
  if (join.m_joinTime) to.set_join_time(Utf8(*join.m_joinTime));
}

RequestPtr CreateRemoteControlCallbackRequest(CNVWebServiceContext& context,
                                              RemoteControlCallbackRequest& r) {
  Draft draft = Post(context, "qp/callback");
  Request body;
  RemoteControlResponseProto& answer = *body.mutable_rcresponse();
  answer.set_rcrequestid(Utf8(r.m_commandId));
  answer.set_int32value2(r.m_outcome);
  if (r.m_message) answer.set_res_message(Utf8(*r.m_message));
  if (r.m_field5) answer.set_int32value5(*r.m_field5);
  if (r.m_meeting) FromDataToProto(*r.m_meeting, *answer.mutable_meeting());
  if (r.m_alarm) {
    HealthcareAlarmRES& alarm = *answer.mutable_healthcare_alarm_res();
    if (r.m_alarm->m_field1) alarm.set_int32value1(*r.m_alarm->m_field1);
    if (r.m_alarm->m_roomId) alarm.set_room_id(Utf8(*r.m_alarm->m_roomId));
  }
  if (r.m_join) Write(draft, *r.m_join, *answer.mutable_third_party_meeting());
  return draft.Needs(r.m_commandId).Proto(body).Finish();
}

RequestPtr CreateCallLogRequest(CNVWebServiceContext& context, CallLogRequest& r) {
  Request body;
  CloudPBXCallLog& call = *body.mutable_cloudpbxcalllog();
  call.set_userid(Utf8(r.m_userId));
  call.set_int32value2(r.m_field2);
  call.set_incomingnumber(Utf8(r.m_incomingNumber));
  call.set_extension(Utf8(r.m_extension));
  call.set_int64value6(r.m_field6);
  call.set_remark(Utf8(r.m_remark));
  call.set_companynumber(Utf8(r.m_companyNumber));
  if (!r.m_peerNumber.empty() && !r.m_peerName.empty()) {
    call.mutable_callerid()->set_number(Utf8(r.m_peerNumber));
    call.mutable_callerid()->set_name(Utf8(r.m_peerName));
  }
  return Post(context, "pbx/client/calllog").Proto(body).Finish();
}

constexpr TypedRow kRows[] = {
    Row<CreateAddRemoteSessionRequest>(3), Row<CreateSipPhoneStatusRequest>(6),
    Row<CreateDeviceUpdateRequest>(7),     Row<CreateRemoteControlCallbackRequest>(11),
    Row<CreateCallLogRequest>(31),
};

}  // namespace

const std::span<const TypedRow> g_deviceRequests = kRows;
