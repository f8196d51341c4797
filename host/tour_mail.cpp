#include <json/value.h>

#include <cstdio>

#include "calendar_mail/mail_requests.h"
#include "host/tour.h"
#include "platform/json.h"

/// At Microsoft. Google's mail and the product's own are asked with other codes in the same way.
void ShowMail(Tour& tour) {
  if (tour.service.empty()) return;
  MailGraphFolderListRequest list(MailWorker_GraphApiListFolders);
  list.m_graphBaseUrl = tour.service;
  list.m_accessToken = "example-token";
  const bool isAnswered = tour.api.SendTypedRequest(&list, 1) &&
                          tour.module.TickUntil([&] { return list.m_replyStatus != 0; });
  Json::Value reply;
  Require(isAnswered && list.m_success && Welm::ParseJson(list.m_responseBody, reply),
          "no readable reply from the mail service");
  const Json::Value& inbox = reply["value"][0];
  printf("mail     %u folders, %d unread in %s\n", reply["value"].size(),
         inbox["unreadItemCount"].asInt(), inbox["displayName"].asCString());
}
