// Requests to mailboxes, whoever keeps them, and to the services beside them.
#pragma once

#include <map>

#include "areas/calendar_mail/mail/mail_row.h"
#include "core/hub_core.h"

class QuroMailWebService : public TypedRequestService {
 public:
  explicit QuroMailWebService(HubCore& core);

  RequestPtr BuildRequest(BaseRequest& typed) override;
  void ReadReply(BaseRequest& typed, Reply& reply) override;

 private:
  struct Kind {
    const MailRow* row;
    bool isGraph;
  };
  void Add(std::span<const MailRow> rows, bool isGraph = false);
  Welm::CStringT ServerOf(const Kind& kind, const MailAPIBaseRequest& r);
  bool AddLogin(NV_webservice::httprequest::CHttpRequest& request, const Kind& kind,
                const MailAPIBaseRequest& r, const Welm::CStringT& server);

  HubCore& m_core;
  std::map<int32_t, Kind> m_kinds;  // by their codes
};

/// What the owner of the record wishes of the transfer.
void FollowWishes(NV_webservice::httprequest::CHttpRequest& request, const MailAPIBaseRequest& r);
/// The stream hears of the progress, also when nobody has said how much will come.
void WatchTransfer(NV_webservice::httprequest::CHttpRequest& request,
                   IQPAdvDownloadingProgress* stream);

/// What the transfer itself says of a failure, as a MailGenericRequest::ErrorKind. 0: nothing.
int32_t TransferErrorOf(const Reply& reply);

/// Notes the outcome in the record, which may hold that of an earlier request.
void ReadMailReply(MailAPIBaseRequest& r, Reply& reply);
