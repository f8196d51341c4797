// What replies of Exchange say, apart from their text.
#pragma once

#include "areas/calendar_mail/providers/exchange/soap_reply.h"
#include "core/reply.h"

constexpr int32_t kUnauthorizedStatus = 401;
constexpr int32_t kTransferFailed = 5003, kUnusable = 5002;

/// Problems with a company's own server aren't those of the network, so nobody looks for them.
inline NV_webservice::httprequest::ConnectionPolicy ExchangePolicy() {
  return {.proxyAuthPolicy = 1, .skipProxyProblemCheck = 1};
}

inline int32_t CodeOfTransfer(const Reply& reply) {
  return reply.HasFailed() ? kTransferFailed : int32_t(reply.Request().GetErrorCode());
}

/// 0: there is a text to read. Only reading the calendar has a code of its own for a refused login.
int32_t CodeOfCalendar(const Reply& reply, bool tellsRefusal = false);
constexpr bool kTellsRefusal = true;

int32_t ItemTypeNamed(const Welm::CStringT& name);
