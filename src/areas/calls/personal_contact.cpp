#include "calls/personal_contact.h"

#include "areas/calls/calls.h"
#include "areas/calls/json_reply.h"
#include "platform/json.h"
#include "requests/business_call.h"
#include "requests/draft.h"

using NV_webservice::httprequest::kEmitterRequest;

namespace {

struct PersonalContactCall final : BusinessCall<qPersonalContactRequestEntity> {
  using BusinessCall::BusinessCall;

  RequestPtr ConstructRequest(bool&) override {
    constexpr const char* kPaths[] = {"api/imcommon/client/1.0/user/personalContact/add",
                                      "api/imcommon/client/1.0/user/personalContact/update",
                                      "api/imcommon/client/1.0/user/personalContact/delete"};
    const auto& r = m_record;
    const int32_t action = r.m_action;
    if (action < r.kAdd || action > r.kDelete) return nullptr;
    return Post(m_context, GetServer(), kPaths[action], kEmitterRequest)
        .RefuseIf(r.m_name.empty() && action != r.kDelete)
        .RefuseIf(r.m_id.empty() && action != r.kAdd)
        .Param("personalContactId", r.m_id)
        .Param("name", r.m_name)
        .Param("company", r.m_company)
        .Param("email", r.m_email)
        .Param("fax", r.m_fax)
        .Param("homePhoneNum", r.m_homePhoneNum)
        .Param("mobile", r.m_mobile)
        .Param("officePhoneNum", r.m_officePhoneNum)
        .Param("phoneNum", r.m_phoneNum)
        .Header("qak", m_core.session.GetMemo(kWebSessionMemo).m_value.Reveal())
        .Finish();
  }

  EmitterResult OnRequestSucceeded(CHttpRequest& request) override {
    Reply reply(request, false);
    if (const Json::Value* const json = ReadJsonObject(reply, m_record)) Read(*json);
    return EmitterResult::Done;
  }

 private:
  Text GetServer() {
    constexpr int32_t kContactService = 147;
    const Text server = m_context.GetServerDomain(kContactService);
    return server.empty() ? m_context.GetWebServerURL() : server;
  }

  void Read(const Json::Value& json) {
    auto& r = m_record;
    Welm::Take(
        json,
        {{"status", r.m_status}, {"errorCode", r.m_errorCode}, {"errorMessage", r.m_errorMessage}});
    r.m_actionEcho = r.m_action;
    if (!json.isMember("result")) return;
    const Json::Value& result = json["result"];
    if (r.m_action == r.kAdd && result.isObject()) {
      if (result.isMember("personalContact")) ReadContact(result["personalContact"]);
      return;
    }
    r.m_contact.id = r.m_id;
    r.m_contact.name = r.m_name;
    r.m_resultFlag = result.isBool() || result.isNumeric() ? result.asBool() : !result.empty();
  }

  void ReadContact(const Json::Value& json) {
    PersonalContact& contact = m_record.m_contact;
    Welm::Take(json, {{"id", contact.id},
                      {"name", contact.name},
                      {"accountId", contact.accountId},
                      {"userId", contact.userId},
                      {"groupId", contact.groupId},
                      {"groupName", contact.groupName},
                      {"email", contact.email},
                      {"officePhoneNumber", contact.officePhoneNumber},
                      {"homePhoneNumber", contact.homePhoneNumber},
                      {"mobile", contact.mobile},
                      {"fax", contact.fax},
                      {"phoneNumber", contact.phoneNumber},
                      {"company", contact.company},
                      {"createTime", contact.createTime},
                      {"modifyTime", contact.modifyTime}});
    m_record.m_resultFlag = true;
  }
};

}  // namespace

void ServePersonalContact(HubCore& core) {
  Serve<PersonalContactCall>(core, 50023);
}
