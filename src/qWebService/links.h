// Which links open in the client, and what texts contain.
#pragma once

#include "core/hub_core.h"
#include "web_service_api.h"

class Links : public virtual INVWebServiceAPI {
 public:
  explicit Links(HubCore& core) : m_core(core) {}

  std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> CreateUrlCmdToolkit() override;
  void ReleaseUrlCmdToolkit(std::unique_ptr<NV_webservice::ITLBUrlCmdTookit>) override {}

  bool CheckURLCommand(const Text& url) override;
  bool IsJsAppURL(const Text& url) override;
  bool GetWebLinkKind(const Text& url, int32_t& kind) override;
  void SetLinkHostURL(const Text& url) override { m_core.linkHostURL = url; }
  bool IsLinkHost(const Text& host) override;

  bool RegexMatch(const Text& text, const Text& pattern) override;
  bool RegexFindAll(const Text& text, const Text& pattern, std::vector<Text>& found,
                    int32_t index) override;
  bool ParseNameTag(const Text& bytes, NameTagInfo_s& tag) override;
  int SerializeNameTag(const NameTagInfo_s& tag, Text& bytes) override;
  int SendRawRequestSync(const Text& url, const Text* lines, int32_t count, const Text& body,
                         Text& reply) override;

 private:
  bool IsOnWebServer(const Text& host);

  HubCore& m_core;
};
