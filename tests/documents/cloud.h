// The service of documents with a host that writes down what it hears.
#pragma once

#include <gmock/gmock.h>

#include "areas/documents/service.h"
#include "tests/support/area_on_web.h"
#include "tests/support/recording_host.h"

using Text = Welm::CStringT;
using Secret = Welm::CSensitiveStringT;

struct DocumentHost : RecordingHost, IQuroCloudDocumentServiceSink {
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  void NotifyLocalAddressChanged(const Text&, const Text&) override {}

  void OnSearchMyDocument(const Text& id, int32_t code, const DocSearchResult& r) override {
    std::string docs;
    for (const DocInfo& doc : r.docs) {
      docs += doc.docId + ":" + std::to_string(doc.collaborators.size()) +
              std::to_string(doc.shareLinkOption) + std::to_string(doc.updateTime) + " ";
    }
    Tell(id, "OnSearchMyDocument", code, r.recordsTotal, docs);
  }
  void OnPingDCS(const Text& id, int32_t code) override { Tell(id, "OnPingDCS", code); }
  void OnDownloadDocumentPackageData(const Text& id, int32_t code, const std::string& b) override {
    Tell(id, "OnDownloadDocumentPackageData", code, b);
  }
  void OnRequestSSR(const Text& id, int32_t code, const SsrResult& r) override {
    std::string items;
    for (const SsrItem& item : r.items) {
      items += (item.nonSvgFormat ? "png " : "svg ") + item.image;
      for (const float* side : {item.bounds, item.originalBounds}) {
        for (int i = 0; i < 4; ++i) items += " " + std::to_string(int(side[i]));
      }
      items += ";";
    }
    Tell(id, "OnRequestSSR", code, r.docId, r.pageId, items);
  }
  void OnGetDCSZList(const Text& id, int32_t code, const DcsZoneList& r) override {
    std::string agents;
    for (const Text& agent : r.agentEndpoints) agents += agent + " ";
    Tell(id, "OnGetDCSZList", code, agents, r.auth.Reveal());
  }
  void OnGetDocumentShareInfo(const Text& id, int32_t code, const DocShareInfo& r) override {
    Tell(id, "OnGetDocumentShareInfo", code, r.owner.userName, r.collaborators.size(), r.shareLink,
         r.shareScope, r.shareRole);
  }
  void OnAddCollaborator(const Text& id, int32_t code, const CollaboratorResult&) override {
    Tell(id, "OnAddCollaborator", code);
  }
  void OnUpdateCollaborator(const Text& id, int32_t code, const CollaboratorResult&) override {
    Tell(id, "OnUpdateCollaborator", code);
  }
  void OnDeleteCollaborator(const Text& id, int32_t code, const CollaboratorResult&) override {
    Tell(id, "OnDeleteCollaborator", code);
  }
  void OnUpdateDocumentShareLink(const Text& id, int32_t code, const ShareLinkResult& r) override {
    Tell(id, "OnUpdateDocumentShareLink", code, r.docId, r.shareLink, r.shareScope, r.shareRole);
  }
  void OnDownloadImageData(const Text& id, int32_t code, const std::string& body) override {
    Tell(id, "OnDownloadImageData", code, body);
  }
  void OnShareExistedWhiteboard(const Text& id, int32_t code) override {
    Tell(id, "OnShareExistedWhiteboard", code);
  }
  void OnShareNewWhiteboard(const Text& id, int32_t code, const Text& docId) override {
    Tell(id, "OnShareNewWhiteboard", code, docId);
  }
  void OnGetContacts(const Text& id, int32_t code, const std::vector<DocContact>& r) override {
    Tell(id, "OnGetContacts", code, r.size(), r.empty() ? "" : r[0].displayName);
  }
  void OnRevokeClientQHPair(const Text& id, int32_t code, bool status) override {
    Tell(id, "OnRevokeClientQHPair", code, status);
  }
  void OnDeleteWhiteboards(const Text& id, int32_t code) override {
    Tell(id, "OnDeleteWhiteboards", code);
  }
  void OnGetDocumentDcsUserRostersData(const Text& id, int32_t code,
                                       const std::string& body) override {
    Tell(id, "OnGetDocumentDcsUserRostersData", code, body);
  }
  void OnChangeOwner(const Text& id, int32_t code, const ChangeOwnerResult& r) override {
    Tell(id, "OnChangeOwner", code, r.status, r.errorCode, r.message, r.docId, r.createTime,
         r.updateTime, r.owner.id);
  }
  void OnSearchTemplates(const Text& id, int32_t code, const TemplateSearchResult& r) override {
    const bool isGlobal = !r.templates.empty() && r.templates[0].globalTemplate;
    Tell(id, "OnSearchTemplates", code, r.templates.size(), isGlobal);
  }
  void OnGetOwnerCode(const Text& id, int32_t code, const Secret& ownerCode) override {
    Tell(id, "OnGetOwnerCode", code, ownerCode.Reveal());
  }
  void OnRequestWBToken(const Text& id, int32_t code) override {
    Tell(id, "OnRequestWBToken", code);
  }
  void OnRequestConfWBToken(const Text& id, int32_t code) override {
    Tell(id, "OnRequestConfWBToken", code);
  }
  void OnShareWBInChat(const Text& id, int32_t code) override { Tell(id, "OnShareWBInChat", code); }

  Text lastId;

 private:
  template <class... Arguments>
  void Tell(const Text& id, const char* call, const Arguments&... arguments) {
    lastId = id;
    Note(call, arguments...);
  }
};

struct CloudTest : AreaOnWeb {
  CloudTest() {
    core.context.m_pAppInstance = &host;
    core.services.push_back(&service);
    SetDocumentServer(web.Url());
    service.Open();
    service.AddSink(&host);
  }

  void SetDocumentServer(const std::string& url) {
    ServerDomainInfo domains;
    domains.dasJoinDomain = url;
    core.context.SetDomainRecord(0, domains);
  }
  /// What the host hears next.
  std::string Hear() {
    const bool isTold = TickUntil([&] { return !host.Notes().empty(); });
    return isTold ? host.TakeNotes()[0] : "nothing";
  }

  DocumentHost host;
  CQuroCloudDocumentService service{core};
};
