// Every call about documents: what the server gets, and what the host hears.
#include "tests/documents/cloud.h"
#include "tests/support/written_request.h"

namespace {

using Service = IQuroCloudDocumentService;

/// Only what is special about the request.
std::string Shown(const ReceivedRequest& request) {
  std::string text = request.method + " " + request.target;
  for (const char* name : {"access-point", "auth-code", "Authorization", "jmak", "qm_wb_client_qak",
                           "Quro-File-ID", "wbk", "x_qm_aid", "x-qm-haid"}) {
    const std::string value = request.Header(name);
    if (!value.empty()) text += " <" + std::string(name) + ": " + value + ">";
  }
  for (const char* name : {"cgk", "qmk"}) {
    const std::string value = CookieOf(request, name);
    if (!value.empty()) text += " " + std::string(name) + "=" + value;
  }
  if (!request.Header("cv").empty()) text += " cv";
  const bool isForm = request.Header("Content-Type").starts_with("multipart");
  return text + (isForm ? " form cv=" + request.Field("cv") : request.body);
}

struct Call {
  std::function<int32_t(Service&, Text&)> send;
  const char* sent;
  const char* reply;
  const char* heard;
};

}  // namespace

TEST_F(CloudTest, SendsEveryCallAndReadsEveryReply) {
  service.SetQmkCookie("k/1");
  const Text agent = web.Url().substr(8);
  constexpr const char* kNoReply = "no json";
  const ExistedWhiteboardShareParams_s existed{.meetingNum = "1",
                                               .displayName = "Ann Lée?>",
                                               .docId = "d",
                                               .confId = "c",
                                               .conftoken = "t",
                                               .isbo = true,
                                               .user = 7};
  const NewWhiteboardParams_s blank{.docName = "n", .confId = "c"};
  NewWhiteboardParamsV2_s copy;
  copy.confId = "c", copy.templateId = "t/1", copy.wbConfToken = "w", copy.aid = "abc";
  const CollaboratorParams_s people{.docId = "d",
                                    .entries = {{.id = "p", .text1 = "x", .role = 2, .type = 3}}};

  const Call kCalls[] = {
      {[](Service& s, Text& id) { return s.SearchMyDocument({}, id); },
       "GET /api/v1/documents/belonging/"
       "mine?pageSize=0&pageNumber=0&sortColumn=update_time&sortAsc=false qmk=k%2F1 cv",
       R"({"recordsTotal":9,"data":[{"docId":"a","collaborators":[{}],"updateTime":5000000000,
           "userPermissionOptions":{"shareLinkOption":4}}]})",
       "OnSearchMyDocument(0, 9, a:145000000000 )"},
      {[](Service& s, Text& id) {
         return s.SearchTemplates({.searchKey = "a&b c",
                                   .limit = 20,
                                   .sortColumn = 3,
                                   .sortAsc = true,
                                   .previewWidth = 320,
                                   .previewHeight = 240},
                                  id);
       },
       "GET /api/v1/templates?startIndex=0&limit=20&sortColumn=doc_name&sortAsc=true"
       "&previewSize=320x240&searchKey=a%26b%20c qmk=k%2F1 cv",
       R"({"data":[{"templateId":"t"}]})", "OnSearchTemplates(0, 1, true)"},
      {[&](Service& s, Text& id) { return s.PingDCS(agent, "", id); }, "GET /dcs/ping/", kNoReply,
       "OnPingDCS(0)"},
      {[&](Service& s, Text& id) {
         return s.DownloadDocumentPackageData({.host = agent,
                                               .docId = "a/d%2B",
                                               .packageId = "p",
                                               .pageId = "1",
                                               .accessPoint = "ap",
                                               .bearerToken = "b"},
                                              id);
       },
       "GET /dcs/api/v1/documents/a%2Fd%2B/pages/1/packages/p <access-point: ap> "
       "<Authorization: Bearer b> qmk=k%2F1",
       "bytes", "OnDownloadDocumentPackageData(0, bytes)"},
      {[](Service& s, Text& id) { return s.GetDCSZList("", "d%2B", "c/1", id); },
       "GET /api/v1/documents/d%2B/dcsz cgk=c/1 qmk=k%2F1 cv",
       R"({"agent_endpoints":["a","","b"],"auth":"x"})", "OnGetDCSZList(0, a b , x)"},
      {[&](Service& s, Text& id) {
         return s.RequestSSR({.objId = UINT64_MAX,
                              .docId = "d",
                              .pageId = "1",
                              .host = agent,
                              .cgk = "c",
                              .dasDomain = "das",
                              .authorization = "A 1",
                              .dataEvents = {{.format = 1, .data = "raw"}}},
                             id);
       },
       R"(POST /ssr/v2 <Authorization: A 1> cgk=c qmk=k%2F1{"das_domain":"das","data":[)"
       R"({"data_event":"cmF3","format":"png"}],"docid":"d","objid":"18446744073709551615",)"
       R"("pageid":"1","revisionid":""})",
       R"({"docId":"d","pageId":"1","data":[
           {"format":"svg","image":"i","bounds":[[1,2],[3,4]],"originalBounds":[[1,2],["x",4]]},
           {"bounds":[[1,2],[3,4],[5,6]]}]})",
       "OnRequestSSR(0, d, 1, svg i 1 2 3 4 1 2 0 0;png  0 0 0 0 0 0 0 0;)"},
      {[](Service& s, Text& id) { return s.GetDocumentShareInfo({.docId = "d"}, id); },
       "GET /api/v2/documents/d/shareinfo qmk=k%2F1 cv",
       R"({"owner":{"userName":"Ann"},"collaborators":[{},{}],"shareLink":"l",
           "shareLinkSetting":{"shareRole":3}})",
       "OnGetDocumentShareInfo(0, Ann, 2, l, 0, 3)"},
      {[&](Service& s, Text& id) { return s.AddCollaborator(people, id); },
       R"(POST /api/v4/documents/d/collaborators qmk=k%2F1 cv{"contacts":[)"
       R"({"id":"p","role":2,"type":3}]})",
       kNoReply, "OnAddCollaborator(0)"},
      {[&](Service& s, Text& id) { return s.UpdateCollaborator(people, id); },
       R"(PATCH /api/v3/documents/d/collaborators qmk=k%2F1 cv{"collaborators":[)"
       R"({"collaboratorType":3,"id":"p","role":2}]})",
       kNoReply, "OnUpdateCollaborator(0)"},
      {[&](Service& s, Text& id) { return s.DeleteCollaborator({.docId = "d"}, id); },
       R"(DELETE /api/v3/documents/d/collaborators qmk=k%2F1 cv{"collaborators":[]})", kNoReply,
       "OnDeleteCollaborator(0)"},
      {[](Service& s, Text& id) {
         return s.UpdateDocumentShareLink({.docId = "d", .shareScope = 1, .shareRole = 2}, id);
       },
       R"(POST /api/v1/documents/d/link qmk=k%2F1 cv{"shareRole":2,"shareScope":1})",
       R"({"docId":"d","shareLink":"l","shareLinkSetting":{"shareRole":2}})",
       "OnUpdateDocumentShareLink(0, d, l, 0, 2)"},
      {[](Service& s, Text& id) {
         return s.DownloadImageData({.docId = "d", .cgk = "c", .fileId = "f"}, id);
       },
       "GET /api/v1/documents/d/download <Quro-File-ID: f> cgk=c qmk=k%2F1 cv", "",
       "OnDownloadImageData(0, )"},
      {[&](Service& s, Text& id) { return s.ShareExistedWhiteboard(existed, id); },
       R"(POST /api/v2/documents/d/conference qmk=k%2F1 cv{"bo_tk":"","confId":"c",)"
       R"("conftoken":"t","dn":"QW5uIEzDqWU_Pg","email":"","is100Bo":false,"isbo":true,)"
       R"("meetingNum":"1","sharingrole":0,"topmmr":"","topzone":"","user":7})",
       kNoReply, "OnShareExistedWhiteboard(0)"},
      {[&](Service& s, Text& id) { return s.ShareNewWhiteboard(blank, id); },
       R"(POST /api/v1/license/documents/conference qmk=k%2F1 cv{"bo_tk":"","confId":"c",)"
       R"("conftoken":"","dn":"","docName":"n","email":"","is100Bo":false,"isbo":false,)"
       R"("meetingNum":"","sharingrole":0,"topmmr":"","topzone":"","user":0})",
       R"({"result":{"docId":"new"}})", "OnShareNewWhiteboard(0, new)"},
      {[&](Service& s, Text& id) { return s.ShareNewWhiteboardV2(copy, id); },
       R"(POST /api/v2/license/templates/t%2F1/conference/copy <x_qm_aid: abc> <x-qm-haid: 354>)"
       R"( qmk=k%2F1 cv{"accountId":"","bo_tk":"","confId":"c","conftoken":"","dn":"",)"
       R"("email":"","is100Bo":false,"isbo":false,"meetingNum":"","sharingrole":0,)"
       R"("templateId":"t/1","templateType":0,"topmmr":"","topzone":"","user":0,)"
       R"("wbConfToken":"w"})",
       "{}", "OnShareNewWhiteboard(0, )"},
      {[](Service& s, Text& id) { return s.GetContacts("a+b", "x", id); },
       "GET /api/v3/contacts?key=a%2Bb qmk=k%2F1 cv", R"({"result":[{"displayName":"Bob"}]})",
       "OnGetContacts(0, 1, Bob)"},
      {[](Service& s, Text& id) { return s.RevokeClientQHPair("", "d", "ac", id); },
       "GET /api/v1/documents/d/revoke/qh/authcode <auth-code: ac> qmk=k%2F1 cv",
       R"({"status":true})", "OnRevokeClientQHPair(0, true)"},
      {[](Service& s, Text& id) { return s.DeleteWhiteboards({.docIds = {"d"}}, id); },
       R"(DELETE /api/v1/documents qmk=k%2F1 cv{"docIdList":["d"]})", kNoReply,
       "OnDeleteWhiteboards(0)"},
      {[&](Service& s, Text& id) {
         return s.GetDocumentDcsUserRostersData({.host = agent, .docId = "d"}, id);
       },
       "GET /dcs/api/v1/documents/roasters/d qmk=k%2F1", "people",
       "OnGetDocumentDcsUserRostersData(0, people)"},
      {[](Service& s, Text& id) {
         return s.ChangeOwner({.authCode = "ac", .docId = "d", .code = "o", .jmak = "j"}, id);
       },
       R"(PATCH /api/v2/qh/documents/d/owner <auth-code: ac> <jmak: j> qmk=k%2F1 cv{"code":"o"})",
       R"({"status":false,"errorCode":1,"message":"x","createTime":12,"updateTime":"13",
           "result":{"docId":"d","owner":{"id":"u"}}})",
       "OnChangeOwner(0, false, 1, x, d, 12, 13, u)"},
      {[](Service& s, Text& id) {
         return s.ChangeOwner({.docId = "d", .qhUserId = "q", .qmcUserId = "m", .premeeting = true},
                              id);
       },
       "PATCH /api/v1/qh/documents/d/owner/premeeting qmk=k%2F1 "
       R"(cv{"qhUserId":"q","qmcUserId":"m"})",
       "{}", "OnChangeOwner(0, false, 0, , , , , )"},
      {[](Service& s, Text& id) { return s.GetOwnerCode({.docId = "d"}, id); },
       "GET /api/v1/qh/documents/d/owner/code qmk=k%2F1 cv", R"({"result":{"code":"oc"}})",
       "OnGetOwnerCode(0, oc)"},
      {[](Service& s, Text& id) {
         return s.ShareWBInChat({.type = 1, .id = "i", .shareInfos = {{.role = 2, .docId = "d"}}},
                                id);
       },
       R"(POST /api/v1/documents/chat/collaborators cv{"id":"i",)"
       R"("shareInfos":[{"docId":"d","previewFileId":"","role":2}],"type":1})",
       R"({"status":true})", "OnShareWBInChat(0)"},
  };

  for (const Call& call : kCalls) {
    SCOPED_TRACE(call.sent);
    web.On("", {.body = call.reply});
    Text id;
    ASSERT_EQ(call.send(service, id), 1);
    EXPECT_EQ(Hear(), call.heard);
    EXPECT_EQ(host.lastId, id);
    EXPECT_EQ(Shown(web.Requests().back()), call.sent);
  }

  // A refusal, and no reply at all.
  for (const Call& call : kCalls) {
    SCOPED_TRACE(call.sent);
    const std::string name = std::string(call.heard).substr(0, std::string(call.heard).find('('));
    const bool isPing = name == "OnPingDCS", isInChat = name == "OnShareWBInChat";
    const bool hasPage =
        name == "OnDownloadDocumentPackageData" || name == "OnGetDocumentDcsUserRostersData";
    Text id;
    web.On("", {.status = 500, .body = R"({"result":{"code":"no"}})"});
    ASSERT_EQ(call.send(service, id), 1);
    const std::string refused = Hear();
    EXPECT_THAT(refused, testing::StartsWith(name + (isPing ? "(5004" : "(5000")));
    EXPECT_EQ(refused.find("no") != refused.npos, hasPage);

    web.On("", {.body = "0123456789", .break_after = 3});
    ASSERT_EQ(call.send(service, id), 1);
    EXPECT_THAT(Hear(), testing::StartsWith(name + (isInChat ? "(5000" : "(5003")));
  }

  uint32_t status = 0;
  Text trackingId, id;
  web.On("", {.status = 404, .headers = {"x-qm-trackingid: x"}});
  ASSERT_TRUE(service.PingDCS(agent, "a/b%2B", id));
  EXPECT_EQ(Hear(), "OnPingDCS(5004)");
  EXPECT_EQ(web.Requests().back().target, "/dcs/ping/a/b%2B");
  EXPECT_EQ(service.GetLastReplyInfo(trackingId, status), 404);
  EXPECT_EQ(trackingId + std::to_string(status), "x404");
}

TEST_F(CloudTest, ToldWhoAsksAreOnlyServersOfTheProductAndTheirAgents) {
  service.SetQmkCookie("k");
  const Text foreign = "https://localhost:" + std::to_string(web.Port());
  const Text foreignAgent = foreign.substr(8);
  const auto ask = [&](const Text& server, const Text& agent) {
    Text id;
    web.On("", {.body = R"({"agent_endpoints":[")" + agent + R"("]})"});
    EXPECT_TRUE(service.GetDCSZList(server, "d", "given", id));
    Hear();
    return web.Requests().back();
  };
  const auto draw = [&] {
    Text id;
    EXPECT_TRUE(service.RequestSSR({.docId = "d", .pageId = "1", .host = foreignAgent}, id));
    Hear();
    return web.Requests().back();
  };
  const auto isAnonymous = [](const ReceivedRequest& request) {
    return CookieOf(request, "qmk").empty() && CookieOf(request, "qak").empty() &&
           request.Header("QM-CID").empty();
  };

  // Somebody's link names a server, which names itself.
  const ReceivedRequest toForeign = ask(foreign, foreignAgent);
  EXPECT_TRUE(isAnonymous(toForeign));
  EXPECT_EQ(CookieOf(toForeign, "cgk"), "given");
  EXPECT_TRUE(isAnonymous(draw()));

  EXPECT_EQ(CookieOf(ask("", foreignAgent), "qak"), "session1");
  EXPECT_EQ(CookieOf(draw(), "qmk"), "k");

  core.user = {};
  service.SignedOut();
  EXPECT_TRUE(isAnonymous(draw()));
}

TEST_F(CloudTest, RefusesWhatLeadsNowhere) {
  Text id = "old";
  EXPECT_FALSE(service.GetDocumentShareInfo({}, id));
  EXPECT_FALSE(service.GetDocumentShareInfo({.docId = ".."}, id));
  EXPECT_FALSE(service.GetDocumentShareInfo({.cgk = "a; qak=b", .docId = "d"}, id));
  EXPECT_FALSE(service.PingDCS("", "", id));
  EXPECT_FALSE(service.PingDCS("agent.test/other", "", id));
  EXPECT_FALSE(service.GetContacts("a", "", id));
  EXPECT_FALSE(service.DeleteWhiteboards({}, id));
  SetDocumentServer("");
  EXPECT_FALSE(service.ShareWBInChat({}, id));
  SetDocumentServer(web.Url());
  service.Terminate();
  EXPECT_FALSE(service.GetDocumentShareInfo({.docId = "d"}, id));
  EXPECT_EQ(id, "old");
}

TEST_F(CloudTest, SecretsStayAtHomeWhenTheLinkNamesAServerInTheClear) {
  const Text server = "http://127.0.0.1:" + std::to_string(web.Port());
  Text id;
  const Secret secret = "secret";
  EXPECT_TRUE(service.GetDocumentShareInfo({.cgk = secret, .docId = "d", .serverUrl = server}, id));
  EXPECT_TRUE(service.ShareExistedWhiteboard(
      {.docId = "d", .confId = "c", .conftoken = secret, .boToken = secret, .serverUrl = server},
      id));
  OwnerChangeParams_s change{.serverUrl = server, .docId = "d", .code = secret};
  EXPECT_FALSE(service.ChangeOwner(change, id)) << "it is all about the code";
  change.premeeting = 1;
  EXPECT_TRUE(service.ChangeOwner(change, id)) << "this one needs no code";
  service.SetDocServerURL(server);
  NewWhiteboardParamsV2_s blank;
  blank.confId = "c", blank.wbConfToken = secret;
  EXPECT_TRUE(service.ShareNewWhiteboardV2(blank, id));
  core.client->VisitRunningRequests([&](const auto& request) {
    EXPECT_TRUE(request.GetRequestInfo().cookies.empty());
    EXPECT_THAT(Written(core.context, request), testing::Not(testing::HasSubstr("secret")));
    return false;
  });
}
