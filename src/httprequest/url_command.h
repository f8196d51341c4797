// Join links and URL commands.
#pragma once

#include "httprequest/web_addresses.h"
#include "include/url_command.h"

namespace NV_webservice {

class CTLBUrlCmdTookit final : public ITLBUrlCmdTookit {
 public:
  /// Without a hub nothing is parsed or built.
  explicit CTLBUrlCmdTookit(httprequest::IWebAddresses* hub) : m_hub(hub) {}

  int32_t ParseJoinURL(const Welm::CStringT& text, Welm::CStringT& t) override;
  int32_t BuildJoinURL(Welm::CStringT& url) override;
  int32_t BuildJoinURLForNumber(int64_t number, int32_t unused, Welm::CStringT& url,
                                int32_t webClient) override;
  int32_t ParseURLCommand(const Welm::CStringT& command, int32_t& accepted) override;
  Welm::CStringT GetChatAddress1() override { return ChatAddress(m_text1); }
  Welm::CStringT GetChatAddress3() override { return ChatAddress(m_text3); }

 private:
  bool IsOwnLink(const Welm::CStringT& link) const;
  Welm::CStringT ChatAddress(const Welm::CStringT& id) const;

  httprequest::IWebAddresses* const m_hub;
};

/// `domain` may also be a URL, whose host then counts.
bool IsHostInDomain(const Welm::CStringT& host, const Welm::CStringT& domain);

}  // namespace NV_webservice
