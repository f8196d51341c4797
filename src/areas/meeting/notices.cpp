#include "areas/meeting/notices.h"

#include <response.pb.h>

#include "areas/meeting/web_calls.h"
#include "platform/machine.h"

using Sink = INVWebServiceSink;
using Text = Welm::CStringT;

namespace {

enum Type : int32_t {
  kNotice = 511,
  kTopic = 512,
  kSendCode = 513,
  kVerifyCode = 514,
};

RequestPtr CreateSMSRequest(HubCore& core, Type type, const char* path, const SMSCodeParams_s& p) {
  constexpr int32_t kJoining = 6;
  Text server = core.context.GetWebServerURL(kJoining);
  FillFallbackDomain(core.context, server);
  RequestPtr request =
      Post(core.context, server, path, type)
          .Version()
          .Param("mn", p.mn)
          .Param("cc", p.cc)
          .Param("pn", p.pn)
          .Param("suid", p.suid)
          .Param("pk", p.pk)
          .Param("scode", type == kVerifyCode ? p.scode : Welm::CSensitiveStringT())
          .Param("qm_j_token", p.qm_j_token)
          .Param("qm_j_stype", p.qm_j_stype)
          .Param("mid", p.mid)
          .ParamIfSet("qm_cfm", p.qm_cfm)
          .Param("jmak", p.jmak)
          .Param("qm_sn", p.qm_sn)
          .Finish();
  return Sign(std::move(request), {p.imKey, p.mn, path});
}

constexpr ClassicRow kCalls[] = {
    {kNotice, "NVWS::RDF_ConfNotify", {}, TellCode<&Sink::OnConfNotifyDone>},
    {kTopic,
     "NVWS::RDF_UpdateMeetingTopic",
     {.unreadableCode = 200},  // hosts take it for a success
     TellCode<&Sink::OnUpdateMeetingTopicDone>},
    {kSendCode, "NVWS::RDF_ReqSMSVerifyCode", {}, TellItem<&Sink::OnReqSMSVerifyCodeDone>},
    {kVerifyCode, "NVWS::RDF_VerifySMSCode", {}, TellItem<&Sink::OnVerifySMSCodeDone>},
};

}  // namespace

MeetingNotices::MeetingNotices(HubCore& core) : m_core(core) {
  AddCalls(core, kCalls);
}

bool MeetingNotices::ConfNotify(const ConfNotifyParams_s& p, Text& id) {
  Text system;
  bool is64Bit;
  Welm::GetOSVersion(system, is64Bit);
  RequestPtr request = ToWeb(m_core, kNotice, "conf/notify")
                           .Version()
                           .Param("mn", p.mn)
                           .Param("id", p.id)
                           .Param("uname", p.uname)
                           .Param("phoneId", p.phoneId)
                           .Param("pk", p.pk)
                           .Param("cams", p.cams)
                           .Param("spks", p.spks)
                           .Param("mics", p.mics)
                           .Param("nets", p.nets)
                           .Param("osVersion", system)
                           .Param("deviceType", "Mac")
                           .ParamIfSet("event", p.event)
                           .HeaderIfSet("imak", p.imak)
                           .CookieIfSet("_QM_MTG_TRACK_ID", p.trackId)
                           .Finish();
  return Submit(m_core, id, Sign(std::move(request), {p.imKey, p.mn, "conf/notify"}));
}

bool MeetingNotices::UpdateMeetingTopic(const UpdateMeetingTopicParams_s& p, Text& id) {
  RequestPtr request = ToWeb(m_core, kTopic, "conf/uim")
                           .Version()
                           .Param("mn", p.mn)
                           .Param("topic", p.topic)
                           .Param("id", p.id)
                           .Param("pk", p.pk)
                           .Finish();
  return Submit(m_core, id, Sign(std::move(request), {p.imKey, p.mn, "conf/uim"}));
}

bool MeetingNotices::ReqSMSVerifyCode(const SMSCodeParams_s& params, Text& id) {
  return Submit(m_core, id, CreateSMSRequest(m_core, kSendCode, "conf/sendsms", params));
}

bool MeetingNotices::VerifySMSCode(const SMSCodeParams_s& params, Text& id) {
  return Submit(m_core, id, CreateSMSRequest(m_core, kVerifyCode, "conf/verifysms", params));
}
