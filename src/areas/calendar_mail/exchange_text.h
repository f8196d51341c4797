// What requests to Exchange are made of. Each is one SOAP message:
//
//   const auto header = BuildEwsSoapHeader(server, impersonated);
//   draft.Body(EwsMessage(header, EwsGetItem(server, id, changeKey)), kXml);
#pragma once

#include "areas/calendar_mail/event_properties.h"
#include "requests/draft.h"

/// As a server's replies report it; 0.0 until there was one.
struct ExchangeVersion {
  int32_t major = 0;
  int32_t minor = 0;
  auto operator<=>(const ExchangeVersion&) const = default;
};

/// Tells the server which version of its language is meant, and for whom the client acts: an empty
/// address stands for the user himself. `more` is what an operation adds.
Markup BuildEwsSoapHeader(const ExchangeVersion& server, const Welm::CStringT& impersonated,
                          bool knows2013 = false, const Markup& more = {});

/// The server that has this mailbox shall answer.
Draft& AddAnchorMailboxHeader(Draft& draft, const Welm::CStringT& impersonated,
                              const Welm::CStringT& mailbox);

/// The whole message. The prefixes "soap", "t" and "m" are known in it.
Welm::CStringT EwsMessage(const Markup& header, const Markup& operation);

Markup EwsItemId(const Welm::CStringT& id, const Welm::CStringT& changeKey);
/// The series to which that occurrence belongs.
Markup EwsSeriesOf(const Welm::CStringT& id, const Welm::CStringT& changeKey);

// Operations.

/// The ids of at most 500 items in that time. A mailbox without an address goes by its user's name.
Markup EwsFindItem(const Welm::CStringT& start, const Welm::CStringT& end,
                   const Welm::CStringT& mailbox, const Welm::CStringT& userName);
/// All that the client shows of a meeting.
Markup EwsGetItem(const ExchangeVersion& server, const Welm::CStringT& id,
                  const Welm::CStringT& changeKey);
/// The same of several, and when they were changed. `more` names further fields.
Markup EwsGetItems(const ExchangeVersion& server, const Markup& ids,
                   std::vector<std::string_view> more = {});
Markup EwsDeleteItem(const Markup& id, const char* occurrences = "SpecifiedOccurrenceOnly");
