// Every code that hosts know becomes a request for something that a server has, when its record
// holds all that there is to fill in.
#include <fstream>
#include <regex>

#include "calendar_mail/contact_centre_requests.h"
#include "tests/calendar_mail/written_requests.h"

namespace {

using NV_webservice::httprequest::CHttpRequest;
using Text = Welm::CStringT;

/// Gives the member a value where the record has one of that name.
#define FILL(member, ...) \
  if constexpr (requires { r.member; }) r.member = __VA_ARGS__

template <class Record>
void FillTexts(Record& r) {
  FILL(m_calendarId, "c");
  FILL(m_eventId, "e");
  FILL(m_itemId, "i");
  FILL(m_attachmentId, "a");
  FILL(m_appointmentId, "a");
  FILL(m_templateId, "t");
  FILL(m_ruleId, "r");
  FILL(m_resourceKey, "k");
  FILL(m_fileId, "f");
  FILL(m_groupId, "g");
  FILL(m_channelId, "c");
  FILL(m_resourceId, "r");
  FILL(m_address, "https://x.example");
  FILL(m_downloadPath, "file");
  FILL(m_content, "bytes");
  FILL(m_contentBytes, "Ynl0ZXM=");
  FILL(m_attachmentName, "n");
  FILL(m_icsData, "BEGIN:VCALENDAR");
  FILL(m_guardText, "g");
  FILL(m_startDateTime, "2024-05-01T10:00:00Z");
  FILL(m_endDateTime, "2024-05-01T11:00:00Z");
  FILL(m_startDate, "2024-05-01T10:00:00Z");
  FILL(m_endDate, "2024-05-01T11:00:00Z");
  FILL(m_start, "s");
  FILL(m_end, "e");
  FILL(m_timeZone, "UTC");
  FILL(m_summary, "s");
  FILL(m_name, "n");
  FILL(m_trigger, "t");
  FILL(m_email, "a@x");
  FILL(m_responseStatus, "accepted");
}

template <class Record>
void FillMail(Record& r) {
  FILL(m_body, "{}");
  FILL(m_messageId, "m");
  FILL(m_threadId, "t");
  FILL(m_labelId, "l");
  FILL(m_stickerId, "s");
  FILL(m_draftId, "d");
  FILL(m_filterId, "f");
  FILL(m_folderId, "f");
  FILL(m_sendAsEmail, "a@x");
  FILL(m_settingName, "s");
  FILL(m_settingPath, "/settings/s");
  FILL(m_signatureId, "s");
  FILL(m_subscriptionId, "s");
  FILL(m_memberId, "m");
  FILL(m_contactId, "c");
  FILL(m_targetUserId, "u");
  FILL(m_responseAction, "accept");
  FILL(m_domainId, "d");
  FILL(m_eDiscoveryId, "e");
  FILL(m_methodText, "GET");
  FILL(m_requestPath, "/x");
  FILL(m_uploadPath, "drafts");
  FILL(m_uploadUrl, "https://google.example/upload");
  FILL(m_url, "https://quro.example/x");
  FILL(m_attachmentSavePath, "file");
  FILL(m_spamTarget, "x.example");
  FILL(m_timeMin, "a");
  FILL(m_timeMax, "b");
  FILL(m_destinationId, "d");
  FILL(m_internetMessageId, "<m@x>");
  FILL(m_conversationId, "c");
  FILL(m_providerToken, "t");
  FILL(m_accountId, "a");
  FILL(m_requesterId, "r");
  FILL(m_requesterName, "n");
  FILL(m_serviceUrl, "https://service.example");
  FILL(m_accessToken, "t");
  if constexpr (requires { std::abs(r.m_maxResults); }) r.m_maxResults = 1;
}

template <class Record>
void FillLists(Record& r) {
  FILL(m_calendarIds, {"c"});
  FILL(m_watchCalendarIds, {"c"});
  FILL(m_schedules, {"a@x"});
  FILL(m_messageIds, {"m"});
  FILL(m_threadIds, {"t"});
  FILL(m_rfc822MessageIds, {"m"});
  FILL(m_folderIds, {"f"});
  FILL(m_settings, {{"s", "v"}});
  FILL(m_params, {{"calendarId", "c"}, {"appointmentId", "a"}, {"id", "w"}});
  FILL(m_changes, {{"calendarId", "c"}, {"calendarID", "c"}, {"eventId", "e"}});
  FILL(m_watchKind, 1);
  if constexpr (requires { r.m_connections; }) r.m_connections.resize(1);
  if constexpr (requires { r.m_items; }) r.m_items.resize(1);
  if constexpr (requires { r.m_segments; }) r.m_segments.resize(1);
}

#undef FILL

/// Not just the address of a service or of a whole mailbox, where nothing would be asked for.
bool NamesSomething(const CHttpRequest& request) {
  static const std::regex service(
      "https://[^/?]+/*(v1.0|(calendar/v3|qcalendar/v1)|(upload/)?(gmail|quromail)/v1/users/\\w+)?"
      "/*(\\?.*)?");
  return !std::regex_match(request.GetURL(), service);
}

class Codes : public WrittenRequests {
 protected:
  Codes() {
    core.session.SetMemo(kWebSessionMemo, "session");
    const auto accept = [](MailGenericParams& params) {
      params.url = "https://x.example/x";
      return true;
    };
    generic.m_params = &params;
    generic.customRequestFunc = accept;
    generic.responseFunc = [](MailGenericRequest&) {};
  }

  template <class Record>
  bool Builds(int32_t code) {
    Record record(code);
    Prepare(record);
    FillTexts(record);
    FillMail(record);
    FillLists(record);
    if (IsBuilt(record)) return true;
    if constexpr (std::derived_from<Record, MailAPIBaseRequest>) {
      AtOwnService(record);
      return IsBuilt(record);
    }
    return false;
  }
  bool IsBuilt(BaseRequest& record) {
    const RequestPtr built = core.typedRequests.Build(record);
    return built && NamesSomething(*built);
  }
  template <class... Records>
  bool AnyBuilds(int32_t code) {
    return (Builds<Records>(code) || ...);
  }

  MailGenericParams params;
  MailGenericRequest generic;
};

std::map<int32_t, std::string> CodesIn(const char* header) {
  std::ifstream file(std::string(RECORDS_FOLDER) + header);
  const std::regex enumerator(R"(^  ((?:Calendar|Mail|CCI)Worker_\w+) = (\d+),)");
  std::map<int32_t, std::string> codes;
  std::smatch found;
  for (std::string line; std::getline(file, line);) {
    if (std::regex_search(line, found, enumerator)) codes[std::stoi(found[2])] = found[1];
  }
  return codes;
}

TEST_F(Codes, OfCalendarsAllBecomeRequests) {
  const auto codes = CodesIn("calendar_requests.h");
  EXPECT_EQ(codes.size(), 113u);
  for (const auto& [code, name] : codes) {
    const bool isBuilt = AnyBuilds<
        CalendarRequest, CalendarIdRequest, CalendarEventRequest, CalendarGraphEventRequest,
        CalendarWatchRequest, CalendarConnectionsRequest, CalendarTemplateRequest,
        CalendarParamMapRequest, CalendarItemRequest, CalendarAppointmentListRequest,
        CalendarAppointmentInstancesRequest, CalendarIcsImportRequest,
        CalendarAttachmentDeleteRequest, CalendarAttachmentDownloadRequest,
        CalendarAttachmentUploadRequest, CalendarRoomRequest, CalendarSettingsUpdateRequest,
        CalendarGroupMembersRequest, CalendarEventGroupMembersRequest, CalendarStopWatchRequest,
        CalendarListEventsRequest, CalendarGetEventRequest, CalendarEventInstancesRequest,
        CalendarDeleteEventRequest, CalendarMoveEventRequest, CalendarEventResponseRequest,
        CalendarDriveFileRequest, CalendarDriveUploadRequest, CalendarDriveDownloadRequest,
        CalendarAclRuleRequest, CalendarInsertAclRequest, CalendarPatchAclRequest,
        CalendarInsertCalendarRequest, CalendarPatchCalendarRequest,
        CalendarInsertCalendarListRequest, CalendarPatchCalendarListRequest,
        CalendarListCalendarListRequest, CalendarFreeBusyRequest, CalendarInsertEventRequest,
        CalendarWorkflowRequest, CalendarAppointment, CalendarStartStopWatchRequest,
        CalendarUpdateEventRequest, CalendarPatchEventRequest, CalendarBatchPatchRequest,
        CalendarGraphListEventsRequest, CalendarGraphListCalendarsRequest,
        CalendarGraphFreeBusyRequest, CalendarGraphUploadAttachmentRequest,
        CalendarGraphDownloadAttachmentRequest, CalendarGraphDeleteAttachmentRequest,
        CalendarGraphEventInstancesRequest, CalendarGraphEventResponseRequest,
        CalendarGraphInsertEventRequest, CalendarExchangeFindRequest, CalendarExchangeItemsRequest,
        CalendarExchangeItemRequest>(code);
    EXPECT_TRUE(isBuilt) << name;
  }
}

TEST_F(Codes, OfMailAllBecomeRequests) {
  const auto codes = CodesIn("mail_requests.h");
  EXPECT_EQ(codes.size(), 177u);
  for (const auto& [code, name] : codes) {
    const bool isBuilt =
        code == MailWorker_Generic
            ? IsBuilt(generic)
            : AnyBuilds<
                  MailAttachmentRequest, MailGetMessageRequest, MailGetThreadRequest,
                  MailLabelRequest, MailStickerRequest, MailSendRequest, MailFilterRequest,
                  MailSendAsRequest, MailSettingRequest, MailSignatureRequest, MailTemplateRequest,
                  MailSubscriptionRequest, MailMemberRequest, MailContactRequest, MailUserRequest,
                  MailEventAnswerRequest, MailEventQueryRequest, MailEDiscoveryRequest,
                  MailThreadListRequest, MailHistoryRequest, MailLabelListRequest,
                  MailStickerListRequest, MailTemplateListRequest, MailSendersRequest,
                  MailMessagesRequest, MailThreadsRequest, MailThreadQueryRequest,
                  MailLabelsRequest, MailLabelUpdatesRequest, MailSettingsRequest,
                  MailDirectRequest, MailUploadUrlRequest, MailUploadRequest, MailDraftListRequest,
                  MailDraftIdsRequest, MailMemberListRequest, MailGroupListRequest,
                  MailDomainUsersRequest, MailContactListRequest, MailLinkRequest,
                  MailSpamReportRequest, MailSpamListRequest, MailPushRequest,
                  MailEDiscoverySearchRequest, MailGraphFolderListRequest,
                  MailGraphMessageListRequest, MailGraphConversationRequest,
                  MailGraphMessageRequest, MailGraphMoveRequest, MailGraphMessageIdRequest,
                  MailGraphNewFolderRequest, MailGraphFoldersRequest, MailGraphEventSearchRequest,
                  MailGraphUploadRequest, MailGraphDownloadRequest, MailSmartComposeRequest,
                  MailProviderRequest, MailTranslationRequest>(code);
    EXPECT_TRUE(isBuilt) << name;
  }
}

TEST_F(Codes, OfTheContactCentreAllBecomeRequests) {
  for (const auto& [code, name] : CodesIn("contact_centre_requests.h")) {
    EXPECT_TRUE(Builds<CCIRequest>(code)) << name;
  }
}

}  // namespace
