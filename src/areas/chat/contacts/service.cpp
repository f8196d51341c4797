#include "areas/chat/contacts/service.h"

#include "areas/chat/chat_call.h"
#include "chat/contact_requests.h"
#include "platform/guid.h"
#include "requests/typed_row.h"

using NV_webservice::UcsBaseRequest;

namespace {

constexpr int32_t kFirst = 5000, kLast = 5199;

const NV_webservice::ChatRow* RowOf(const BaseRequest& typed) {
  using namespace NV_webservice;
  return FindRow({g_buddyGroupRequests, g_profileRequests, g_vipGroupRequests, g_lookupRequests},
                 typed.m_typedRequestId);
}

/// The server wants another web session id first.
bool IsForSession(const Reply& reply) {
  constexpr int32_t kSessionWanted = 490, kForbidden = 403;
  return reply.Status() == kSessionWanted ||
         (reply.Status() == kForbidden && reply.Request().GetSessionValue().IsEmpty());
}

}  // namespace

ContactService::ContactService(HubCore& core) : m_core(core) {
  core.typedRequests.Add(kFirst, kLast, *this);
}

/// Without an account, a meeting may have announced one.
const Welm::CStringT& ContactService::Server() const {
  const CNVWebServiceContext& context = m_core.context;
  if (m_core.useStoredServerURL) return context.user.urls.ucsDomain;
  const Welm::CStringT& ofAccount = context.GetDomainRecord(0).ucsDomain;
  return ofAccount.empty() ? context.GetDomainRecord(1).ucsDomain : ofAccount;
}

/// The body may name the request's id, so that is chosen first.
RequestPtr ContactService::BuildRequest(BaseRequest& base) {
  const NV_webservice::ChatRow* const row = RowOf(base);
  auto* const typed = dynamic_cast<UcsBaseRequest*>(&base);
  if (!row || !typed) return nullptr;
  const bool isSentAgain = typed->m_flags & BaseRequest::kRequestParked;
  typed->ucsRequestId = isSentAgain ? typed->m_requestId : Welm::WelmGUID().GetStr();
  const std::optional<Welm::CStringT> body = row->write(*typed, {});
  if (!body) return nullptr;
  return Begin(m_core.context, *row, Server(), *typed)
      .Id(typed->ucsRequestId)
      .Body(*body, NV_webservice::httprequest::kJson)
      .Finish();
}

void ContactService::ReadReply(BaseRequest& base, Reply& reply) {
  const NV_webservice::ChatRow& row = *RowOf(base);
  if (!reply.HasFailed() && IsForSession(reply)) {
    m_core.session.ParkRequestAndUpdateSession(base, reply.Request());
    return;
  }
  if (!row.read || !static_cast<UcsBaseRequest&>(base).wantsReply) return;
  if (const auto parsed = NV_webservice::ParseReply(reply)) {
    row.read(base, *parsed);
  } else {
    base.m_result = kUnusableJson;
  }
}
