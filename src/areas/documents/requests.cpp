// Documents, what agents know of them, and their pages as images.
#include "areas/documents/service.h"
#include "crypto/encodings.h"
#include "platform/json.h"

using namespace NV_webservice::httprequest;

namespace {

constexpr char kDocuments[] = "api/v1/documents";
constexpr char kAgentDocuments[] = "dcs/api/v1/documents";

const char* ColumnOf(uint32_t sortColumn) {
  constexpr const char* kColumns[] = {"update_time", "create_time", "doc_owner", "doc_name"};
  return kColumns[sortColumn < std::size(kColumns) ? sortColumn : 0];
}

}  // namespace

int32_t CQuroCloudDocumentService::SearchMyDocument(const DocSearchParams_s& p, Text& id) {
  return Search(601, "api/v1/documents/belonging/mine", p, id);
}

int32_t CQuroCloudDocumentService::SearchTemplates(const DocSearchParams_s& p, Text& id) {
  return Search(625, "api/v1/templates", p, id);
}

int32_t CQuroCloudDocumentService::Search(int32_t type, std::string_view path,
                                          const DocSearchParams_s& p, Text& id) {
  Draft draft = At("", kGet, type, path);
  if (p.startIndex || p.limit) {
    draft.Query("startIndex", p.startIndex).Query("limit", p.limit);
  } else {
    draft.Query("pageSize", p.pageSize).Query("pageNumber", p.pageNumber);
  }
  draft.Query("sortColumn", ColumnOf(p.sortColumn)).Query("sortAsc", p.sortAsc ? "true" : "false");
  if (p.previewWidth && p.previewHeight) {
    draft.Query("previewSize",
                std::to_string(p.previewWidth) + "x" + std::to_string(p.previewHeight));
  }
  if (!p.searchKey.empty()) draft.Query("searchKey", Escaped(p.searchKey));
  return Send(draft.Finish(), id);
}

int32_t CQuroCloudDocumentService::GetDCSZList(const Text& serverUrl, const Text& docId,
                                               const Secret& cgk, Text& id) {
  return Send(At(serverUrl, kGet, 605, kDocuments).Segment(AsGiven(docId)).Segment("dcsz").Finish(),
              id, cgk);
}

int32_t CQuroCloudDocumentService::DownloadImageData(const DocDownloadParams_s& p, Text& id) {
  return Send(At(p.serverUrl, kGet, 612, kDocuments)
                  .Segment(AsGiven(p.docId))
                  .Segment("download")
                  .Needs(p.fileId)
                  .Header("Quro-File-ID", p.fileId)
                  .NeverGiveUp()
                  .Finish(),
              id, p.cgk);
}

int32_t CQuroCloudDocumentService::DeleteWhiteboards(const DocIdListParams_s& p, Text& id) {
  return Send(At(p.serverUrl, kDelete, 618, kDocuments)
                  .RefuseIf(p.docIds.empty())
                  .Json(Welm::ObjectOf({{"docIdList", Welm::ArrayOf(p.docIds)}}))
                  .Finish(),
              id);
}

// Agents.

int32_t CQuroCloudDocumentService::PingDCS(const Text& host, const Text& suffix, Text& id) {
  Draft draft = AtAgent(host, kGet, 603, "dcs/ping/");
  Text segment;
  for (int next = suffix.Tokenize('/', 0, segment); next;
       next = suffix.Tokenize('/', next, segment)) {
    if (!segment.empty()) draft.Segment(AsGiven(segment));
  }
  return Send(draft.Finish(), id);
}

int32_t CQuroCloudDocumentService::DownloadDocumentPackageData(const DocPackageParams_s& p,
                                                               Text& id) {
  return Send(AtAgent(p.host, kGet, 604, kAgentDocuments)
                  .Segment(AsGiven(p.docId))
                  .Path("pages")
                  .Segment(AsGiven(p.pageId))
                  .Path("packages")
                  .Segment(AsGiven(p.packageId))
                  .HeaderIfSet("access-point", p.accessPoint)
                  .Bearer(p.bearerToken.Reveal())
                  .Cookie("qmk", m_core.context.ForServer(p.host, m_qmkCookie))
                  .NeverGiveUp()
                  .Finish(),
              id);
}

int32_t CQuroCloudDocumentService::GetDocumentDcsUserRostersData(const DcsRosterParams_s& p,
                                                                 Text& id) {
  return Send(AtAgent(p.host, kGet, 622, kAgentDocuments)
                  .Path("roasters")  // so the agents spell it
                  .Segment(AsGiven(p.docId))
                  .HeaderIfSet("access-point", p.accessPoint)
                  .Bearer(p.bearerToken.Reveal())
                  .Cookie("qmk", m_core.context.ForServer(p.host, m_qmkCookie))
                  .Finish(),
              id);
}

int32_t CQuroCloudDocumentService::RequestSSR(const SSRRenderParams_s& p, Text& id) {
  Json::Value body;
  body["das_domain"] = p.dasDomain.empty() ? m_core.context.GetDocsServerURL() : p.dasDomain;
  body["docid"] = p.docId;
  body["pageid"] = p.pageId;
  body["revisionid"] = p.revisionId;
  body["objid"] = std::to_string(p.objId);
  Json::Value& events = body["data"] = Json::Value(Json::arrayValue);
  for (const SSRDataEvent_s& event : p.dataEvents) {
    events.append(Welm::ObjectOf(
        {{"format", event.format ? "png" : "svg"}, {"data_event", crypto::ToBase64(event.data)}}));
  }
  return Send(AtAgent(p.host, kPost, 606, "ssr/v2")
                  .Needs(p.docId)
                  .Needs(p.pageId)
                  .Header("Authorization", p.authorization.Reveal())
                  .HeaderIfSet("access-point", p.accessPoint)
                  .Cookie("qmk", m_core.context.ForServer(p.host, m_qmkCookie))
                  .Json(body)
                  .Finish(),
              id, p.cgk);
}
