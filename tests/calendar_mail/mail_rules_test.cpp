// Requests to mailboxes that have rules of their own.
#include "tests/calendar_mail/written_requests.h"

namespace {

/// What leaves for a mailbox, without what all of these requests have.
class Mailbox : public WrittenRequests {
 protected:
  template <class Record>
  std::string Google(
      int32_t code, void (*fill)(Record&) = [](Record&) {}) {
    return Without("https://google.example/", "prettyPrint=false", Sent<Record>(code, fill));
  }
  template <class Record>
  std::string Own(
      int32_t code, void (*fill)(Record&) = [](Record&) {}) {
    static void (*more)(Record&);
    more = fill;
    const std::string written = Sent<Record>(code, [](Record& r) {
      AtOwnService(r);
      more(r);
    });
    const std::string plain = Without("https://mail.example/", "reqId=t1", written);
    return plain.substr(0, plain.find(" <x-qm-trackingid: t1>"));
  }
  template <class Record>
  std::string Graph(
      int32_t code, void (*fill)(Record&) = [](Record&) {}) {
    const std::string plain = Without("https://graph.example/", "", Sent<Record>(code, fill));
    return plain.substr(0, plain.find(" <Prefer: IdType=\"ImmutableId\">"));
  }

 private:
  /// The last parameter of the query goes, too.
  static std::string Without(std::string_view server, std::string_view last, std::string written) {
    if (const size_t at = written.find(server); at != written.npos)
      written.erase(at, server.size());
    const size_t at = last.empty() ? written.npos : written.find(last);
    if (at != written.npos) written.erase(at - 1, last.size() + 1);
    return written;
  }
};

constexpr char kJson[] = " <Content-Type: application/json; charset=UTF-8>";

TEST_F(Mailbox, ListsAskForWhatIsWanted) {
  EXPECT_EQ(Google<MailMessageListRequest>(12001), "GET gmail/v1/users/me/messages");
  EXPECT_EQ(Google<MailMessageListRequest>(12001,
                                           [](auto& r) {
                                             r.m_labelIds = {"INBOX", "UNREAD"};
                                             r.m_maxResults = 20;
                                             r.m_query = "from:a b";
                                           }),
            "GET gmail/v1/users/me/messages?labelIds=INBOX&labelIds=UNREAD&maxResults=20&"
            "q=from%3Aa%20b");
  EXPECT_EQ(Google<MailThreadListRequest>(12017), "");
  EXPECT_EQ(Own<MailThreadListRequest>(12017, [](auto& r) { r.m_maxResults = 1; }),
            "GET quromail/v1/users/u1/threads?maxResults=1&includeSpamTrash=false&"
            "fields=threads.id%2Cthreads.historyId%2CnextPageToken");
  EXPECT_EQ(Google<MailHistoryRequest>(12020,
                                       [](auto& r) {
                                         r.m_pageToken = "p";
                                         r.m_historyTypes = {"", "a"};
                                       }),
            "GET gmail/v1/users/me/history?pageToken=p&startHistoryId=&historyTypes=a&maxResults=");
  EXPECT_EQ(Google<MailLabelListRequest>(12005, [](auto& r) { r.m_labelFormat = "F"; }),
            "GET gmail/v1/users/me/labels");
  EXPECT_TRUE(request->GetConnectionPolicy().holdSend);
  EXPECT_EQ(Own<MailLabelListRequest>(12005, [](auto& r) { r.m_labelFormat = "F"; }),
            "GET quromail/v1/users/u1/labels?format=F");
  EXPECT_EQ(Own<MailStickerListRequest>(12110, [](auto& r) { r.m_messageId = "M"; }),
            "GET quromail/v1/users/u1/messages/M/stickers?maxResults=0" + std::string(kJson));
  EXPECT_EQ(Google<MailDraftListRequest>(12030, [](auto& r) { r.m_maxResults = r.m_after = "0"; }),
            "GET gmail/v1/users/me/drafts?q=");
  EXPECT_EQ(Google<MailDraftListRequest>(12030,
                                         [](auto& r) {
                                           r.m_maxResults = "10";
                                           r.m_after = "T";
                                         }),
            "GET gmail/v1/users/me/drafts?maxResults=10&q=%28after%3AT%29");
  EXPECT_EQ(Google<MailDraftIdsRequest>(12034,
                                        [](auto& r) {
                                          r.m_rfc822MessageIds = {"a", "b"};
                                        }),
            "GET gmail/v1/users/me/drafts?includeSpamTrash=true&"
            "q=rfc822msgid%3Aa%20OR%20rfc822msgid%3Ab");
}

TEST_F(Mailbox, MessagesLeaveWholeOrInPieces) {
  const auto message = [](MailSendRequest& r) {
    r.m_metadata = "{}";
    r.m_rawMessage = "M";
  };
  Google(12002, +message);
  const std::string body = *request->GetRequestInfo().postData;
  const std::string boundary = body.substr(2, 36);
  EXPECT_EQ(request->GetURL(),
            "https://google.example/upload/gmail/v1/users/me/messages/send?uploadType=multipart&"
            "prettyPrint=false");
  EXPECT_EQ(body.size(), 104 + 3 * boundary.size());
  EXPECT_EQ(body, "--" + boundary +
                      "\r\nContent-Type: application/json; charset=UTF-8\r\n\r\n{}\r\n\r\n--" +
                      boundary + "\r\nContent-Type: message/rfc822\r\n\r\nM\r\n--" + boundary +
                      "--\r\n");
  Google(12002, +message);
  EXPECT_NE(request->GetRequestInfo().postData->substr(2, 36), boundary);

  EXPECT_EQ(Google<MailUploadUrlRequest>(12032,
                                         [](auto& r) {
                                           r.m_uploadPath = "messages/send";
                                           r.m_metadata = "{}";
                                           r.m_totalSize = 12;
                                           r.m_isUpdate = true;
                                         }),
            "PUT upload/gmail/v1/users/me/messages/send?uploadType=resumable {} "
            "<X-Upload-Content-Type: message/rfc822> <X-Upload-Content-Length: 12>" +
                std::string(kJson));
  EXPECT_EQ(Google<MailUploadRequest>(12031,
                                      [](auto& r) {
                                        r.m_uploadUrl = "https://google.example/up?id=1";
                                        r.m_rangeStart = 5;
                                        r.m_totalSize = 12;
                                        r.m_chunk = "1234567";
                                      }),
            "PUT up?id=1 1234567 <Content-Type: message/rfc822> <Content-Range: bytes 5-11/12>");
  EXPECT_EQ(Google<MailUploadRequest>(12033,
                                      [](auto& r) {
                                        r.m_uploadUrl = "https://google.example/up?id=1";
                                        r.m_totalSize = 12;
                                      }),
            "PUT up?id=1 <Content-Range: bytes */12>");
}

TEST_F(Mailbox, BatchesKeepEachIdInItsPlace) {
  Google<MailLabelsRequest>(12007, [](auto& r) { r.m_labelIds = {"L1", "a\nb"}; });
  std::string body = *request->GetRequestInfo().postData;
  std::string boundary = body.substr(0, 38);
  EXPECT_EQ(request->GetURL(), "https://google.example/batch/gmail/v1?prettyPrint=false");
  EXPECT_EQ(body, boundary +
                      "\nContent-Type: application/http\nContent-ID: L1\n\n"
                      "DELETE /gmail/v1/users/u1/labels/L1\n\n" +
                      boundary +
                      "\nContent-Type: application/http\nContent-ID: a%0Ab\n\n"
                      "DELETE /gmail/v1/users/u1/labels/a%0Ab\n\n" +
                      boundary + "--\n");
  Google<MailLabelsRequest>(12006, [](auto& r) {
    r.m_labelIds = {"L1"};
    r.m_userId.clear();
  });
  ASSERT_TRUE(request) << "Google knows the user from the token";
  EXPECT_THAT(*request->GetRequestInfo().postData,
              testing::HasSubstr("\nGET /gmail/v1/users/me/labels/L1\n"));
  Own<MailLabelUpdatesRequest>(12004, [](auto& r) { r.m_labelUpdates = {{"L1", "J"}}; });
  body = *request->GetRequestInfo().postData;
  boundary = body.substr(0, 38);
  EXPECT_EQ(body, boundary +
                      "\nContent-Type: application/http\nContent-ID: L1\n\n"
                      "PUT /quromail/v1/users/u1/labels/L1\nContent-Type: application/http\n\nJ\n" +
                      boundary + "--\n");
  Own<MailSettingsRequest>(12056, [](auto& r) { r.m_settingNames = {"a"}; });
  body = *request->GetRequestInfo().postData;
  EXPECT_NE(
      body.find("\nContent-Type: application/http\n\nGET /quromail/v1/users/u1/settings/a\n\n"),
      body.npos);

  const std::string part = "--quro_batch_boundary\r\nContent-Type: application/http\r\n\r\nGET ";
  const std::string end =
      "\r\n--quro_batch_boundary-- <Content-Type: multipart/mixed; boundary=quro_batch_boundary>";
  EXPECT_EQ(Google<MailThreadsRequest>(12128,
                                       [](auto& r) {
                                         r.m_threadIds = {"t1", "t2"};
                                       }),
            "POST batch/gmail/v1 " + part + "/gmail/v1/users/me/threads/t1\r\n" + part +
                "/gmail/v1/users/me/threads/t2" + end);
  EXPECT_EQ(Google<MailMessagesRequest>(12134, [](auto& r) { r.m_messageIds = {"a"}; }),
            "POST batch/gmail/v1 " + part + "/quromail/v1/users/u1/messages/a" + end);
  EXPECT_EQ(Google<MailThreadsRequest>(12128), "");
  EXPECT_EQ(Google<MailThreadsRequest>(12128, [](auto& r) { r.m_threadIds = {"..", "t"}; }), "");
}

TEST_F(Mailbox, SettingsAndDirectRequestsAreTheHostsOwn) {
  EXPECT_EQ(Own<MailSettingRequest>(12057,
                                    [](auto& r) {
                                      r.m_settingPath = "/settings/a/b";
                                      r.m_body = "{}";
                                    }),
            "PUT quromail/v1/users/u1/settings/a/b {}" + std::string(kJson));
  EXPECT_EQ(Own<MailSettingRequest>(12059), "") << "it would delete something else";
  EXPECT_EQ(Google<MailSettingRequest>(12060, [](auto& r) { r.m_settingName = "n"; }),
            "GET gmail/v1/users/me/settings/n/");
  const auto direct = [](MailDirectRequest& r) {
    r.m_methodText = "PATCH";
    r.m_requestPath = ".evil.example/x?a=b";
    r.m_body = "{}";
  };
  EXPECT_EQ(Own(12135, +direct), "PATCH .evil.example/x?a=b {}");
  EXPECT_EQ(Own<MailMessagesRequest>(12142, [](auto& r) { r.m_messageIds = {"M"}; }),
            "POST quromail/v1/users/u1/messages/screening/M");
  EXPECT_EQ(Own<MailMessagesRequest>(12142), "POST quromail/v1/users/u1/messages/batchscreening/");
  EXPECT_EQ(Own<MailLabelRequest>(12160, [](auto& r) { r.m_labelId = "INBOX"; }),
            "POST quromail/v1/users/u1/messages/empty?action=start {\"labelId\":\"INBOX\"}" +
                std::string(kJson));
}

TEST_F(Mailbox, PeopleGroupsAndSpam) {
  EXPECT_EQ(Own<MailMemberListRequest>(12063,
                                       [](auto& r) {
                                         r.m_groupId = "g";
                                         r.m_maxResults = "50";
                                         r.m_emailPrefix = "a b";
                                       }),
            "GET qgroup/v1/groups/g/members?maxResults=50&emailPrefix=a%20b");
  EXPECT_EQ(Own<MailDomainUsersRequest>(12127),
            "GET quromail/v1/users/u1/domain_users?maxResults=10&emailPrefix=");
  EXPECT_EQ(Own<MailContactListRequest>(12149,
                                        [](auto& r) {
                                          r.m_usePrefix = true;
                                          r.m_namePrefix = "Jo";
                                          r.m_emails = {"a+b@x", "", "c@x"};
                                        }),
            "GET qpeople/v1/contact?maxResults=20&name=Jo&usePrefix=true&emails=a%2Bb%40x,c%40x");
  EXPECT_EQ(Google<MailContactListRequest>(12149), "");

  const auto report = [](MailSpamReportRequest& r) {
    r.m_spamTarget = "a@x";
    r.m_spamAction = "NOT_BLOCK";
    r.m_body = "{}";
  };
  const std::string path = " qspam/v1/users/u1/spam/report/a@x";
  EXPECT_EQ(Own(12078, +report), "DELETE" + path + kJson);
  EXPECT_EQ(Own<MailSpamReportRequest>(12078,
                                       [](auto& r) {
                                         r.m_spamTarget = "a@x";
                                         r.m_spamAction = "not_block";
                                         r.m_body = "{}";
                                       }),
            "PATCH" + path + " {}" + kJson);
  EXPECT_EQ(Own<MailSpamListRequest>(12085, [](auto& r) { r.m_spamTypes = "phishing"; }),
            "GET qspam/v1/users/u1/spamRecords?spamTypes=phishing");
}

TEST_F(Mailbox, LawyersSearchTheMailOfOthers) {
  const std::string path = "GET qworkspace/admin/v1/users/u/listgetmessages?includeSpamTrash=true&";
  EXPECT_EQ(Own<MailEDiscoverySearchRequest>(12140,
                                             [](auto& r) {
                                               r.m_targetUserId = "u";
                                               r.m_maxResults = 50;
                                               r.m_categories = {"legalhold"};
                                               r.m_startTime = 1;
                                               r.m_labelIds = {"L"};
                                             }),
            path + "maxResults=50&category=legalhold&q=after:1970-01-01T00:00:01Z%20AND%20label:L");
  EXPECT_EQ(Own<MailEDiscoverySearchRequest>(12140,
                                             [](auto& r) {
                                               r.m_targetUserId = "u";
                                               r.m_maxResults = 1;
                                               r.m_categories = {"inbox", "legalhold"};
                                               r.m_startTime = 1;
                                               r.m_endTime = 0;
                                               r.m_fromAddresses = {"a+c", "b"};
                                             }),
            path +
                "maxResults=1&category=inbox&category=legalhold&startTime=1000000000&"
                "endTime=0000000000&q=after:1970-01-01T00:00:01Z%20AND%20from:{a%2Bc,b}");
  EXPECT_EQ(Own<MailEDiscoverySearchRequest>(12140, [](auto& r) { r.m_targetUserId = "u"; }), "");
  EXPECT_EQ(Own<MailEDiscoverySearchRequest>(12140,
                                             [](auto& r) {
                                               r.m_targetUserId = "u";
                                               r.m_maxResults = 1;
                                               r.m_startTime = INT64_MAX;
                                             }),
            "");
}

TEST_F(Mailbox, EventsAreFoundByTimeOrId) {
  struct Case {
    int32_t mode;
    const char *timeMin, *uid, *query;
  };
  const Case cases[] = {
      {0, "a:", "", "singleEvents=true&orderBy=startTime&timeMax=b&timeMin=a%3A"},
      {1, "", "u@x", "iCalUID=u@x"},
      {2, "", "u", nullptr},
      {2, "a", "u", "iCalUID=u&maxResults=1&singleEvents=true&orderBy=startTime&timeMin=a"},
      {3, "", "u", "iCalUID=u"},
      {3, "a", "u",
       "iCalUID=u&timeMin=a&maxResults=1&singleEvents=true&orderBy=startTime&showDeleted=true&"
       "showHiddenInvitations=true"},
      {4, "a", "u", nullptr},
  };
  for (const Case& c : cases) {
    MailEventQueryRequest record(12081);
    record.m_calendarId = "primary";
    record.m_listMode = c.mode;
    record.m_timeMin = c.timeMin;
    record.m_timeMax = "b";
    record.m_iCalUID = c.uid;
    const RequestPtr sent = core.typedRequests.Build(record);
    EXPECT_EQ(sent ? sent->GetURL() : "",
              c.query ? "https://google.example/calendar/v3/calendars/primary/events?" +
                            std::string(c.query) + "&prettyPrint=false"
                      : "");
  }
  const auto patch = [](MailEventQueryRequest& r) {
    r.m_calendarId = "c";
    r.m_eventId = "e";
    r.m_sendUpdates = true;
  };
  EXPECT_EQ(Google(12082, +patch),
            "PATCH calendar/v3/calendars/c/events/e?sendUpdates=all" + std::string(kJson));
  EXPECT_EQ(Own(12082, +patch), "");
}

TEST_F(Mailbox, LinksFromMessagesGetNoTokenElsewhere) {
  struct Case {
    const char* url;
    const char* token;
  };
  for (const Case& c : {Case{"https://mail.example/x", "token"}, Case{"http://mail.example/x", ""},
                        Case{"https://evil.example/x", ""}}) {
    MailLinkRequest record(12077);
    Prepare(record);
    AtOwnService(record);
    record.m_cidCookie = "cid";
    record.m_url = c.url;
    const RequestPtr sent = core.typedRequests.Build(record);
    ASSERT_TRUE(sent);
    EXPECT_EQ(sent->GetRequestInfo().bearer, c.token) << c.url;
    EXPECT_EQ(sent->GetRequestInfo().cookies.size(), *c.token ? 1u : 0u) << c.url;
  }
  EXPECT_EQ(Own<MailLinkRequest>(12097, [](auto& r) { r.m_url = "https://mail.example/x"; }), "");

  core.session.SetMemo(kWebSessionMemo, "session");
  EXPECT_EQ(Sent<MailRequest>(12093),
            "POST https://nws.example/nws/calendar/1.0/user/token?prettyPrint=false "
            "<Content-Type: application/json>");
  EXPECT_EQ(request->GetRequestInfo().bearer, "session");
}

TEST_F(Mailbox, GraphFiltersHoldWhatTheyAreGiven) {
  EXPECT_EQ(
      Graph<MailGraphMessageIdRequest>(12335, [](auto& r) { r.m_internetMessageId = "<o'x@y>"; }),
      "GET v1.0/me/messages?$filter=internetMessageId%20eq%20%27%3Co%27%27x%40y%3E%27&"
      "$select=conversationId");
  EXPECT_EQ(Graph<MailGraphEventSearchRequest>(12317,
                                               [](auto& r) {
                                                 r.m_timeMin = "A";
                                                 r.m_timeMax = "B";
                                               }),
            "GET v1.0/me/events?$filter=start%2Fdatetime%20gt%20%27A%27%20and%20end%2Fdatetime%20"
            "le%20%27B%27&$select=id,subject,iCalUId,start,end,isAllDay");
  EXPECT_EQ(Graph<MailGraphMessageListRequest>(12303,
                                               [](auto& r) {
                                                 r.m_pageSize = 25;
                                                 r.m_query = "a \"b\"";
                                               }),
            "GET v1.0/me/messages?$search=%22a%20%22b%22%22&$select=id,conversationId&$top=25");
  EXPECT_EQ(Graph<MailGraphMoveRequest>(12306,
                                        [](auto& r) {
                                          r.m_messageId = "m";
                                          r.m_destinationId = "X";
                                        }),
            "POST v1.0/me/messages/m/move {\"destinationId\":\"X\"}" + std::string(kJson));
  EXPECT_EQ(
      Graph<MailGraphMessageListRequest>(
          12311,
          [](auto& r) {
            r.m_folderId = "F";
            r.m_filter = "$filter=isRead eq false&$orderby=receivedDateTime+DESC";
          }),
      "GET v1.0/me/mailFolders/F/messages?$filter=isRead%20eq%20false&"
      "$orderby=receivedDateTime%20DESC&$top=0&$select=id,conversationId,receivedDateTime,isDraft,"
      "isRead,importance,changeKey,lastModifiedDateTime <Prefer: odata.maxpagesize=0>");
  EXPECT_THAT(Graph<MailGraphConversationRequest>(12313),
              testing::HasSubstr("&$orderby=receivedDateTime%20DESC&"));
  EXPECT_EQ(Graph<MailGraphFoldersRequest>(12339,
                                           [](auto& r) {
                                             r.m_folderIds = {"a", "b"};
                                           }),
            "DELETE v1.0/me/mailFolders/a");
}

TEST_F(Mailbox, GraphListsMessagesInPages) {
  struct Case {
    int32_t pageSize;
    const char* state;
    const char* top;
  };
  for (const Case& c : {Case{0, "", "&$top=0"}, Case{50, "UserFolderSyncedFromSrv", "&$top=49"},
                        Case{10, "UserFolderSyncedFromSrv", ""}, Case{50, "other", ""}}) {
    MailGraphMessageListRequest record(12342);
    Prepare(record);
    record.m_folderId = "F";
    record.m_pageSize = c.pageSize;
    record.m_syncState = c.state;
    const RequestPtr sent = core.typedRequests.Build(record);
    ASSERT_TRUE(sent);
    EXPECT_EQ(record.m_pageSize, std::max(c.pageSize, 1));
    EXPECT_EQ(Written(core.context, *sent),
              "GET https://graph.example/v1.0/me/mailFolders/F/messages/delta?"
              "$select=conversationId,receivedDateTime,isDraft,isRead,importance,changeKey,"
              "lastModifiedDateTime" +
                  std::string(c.top) + " <Prefer: odata.maxpagesize=" +
                  std::to_string(record.m_pageSize) + "> <Prefer: IdType=\"ImmutableId\">");
  }
}

TEST_F(Mailbox, GraphTakesPiecesWithoutAToken) {
  EXPECT_EQ(Graph<MailGraphUploadRequest>(12331,
                                          [](auto& r) {
                                            r.m_uploadUrl = "https://graph.example/up";
                                            r.m_graphBaseUrl.clear();
                                            r.m_chunk = "1234";
                                            r.m_uploadHeaders = {{"Content-Range", "bytes 0-3/10"}};
                                          }),
            "PUT up 1234 <Content-Range: bytes 0-3/10>");
  EXPECT_TRUE(request->GetRequestInfo().bearer.IsEmpty());
  EXPECT_EQ(Graph<MailGraphUploadRequest>(12331, [](auto& r) { r.m_accessToken.Clear(); }), "");
}

}  // namespace
