// Addresses, paths and names that several areas share.
#pragma once

#include "platform/text.h"

/// An address of a host that the deployment file names, and a path there. The file is read on use.
struct ServiceAddress {
  const char* host;
  const char* path = "";

  /// Empty when the deployment has no such host.
  Welm::CStringT Url() const;
  operator Welm::CStringT() const { return Url(); }
};

// The product's servers.
constexpr ServiceAddress g_CommercialWebHost{"web"};
constexpr ServiceAddress g_GovernmentWebHost{"government_web"};
constexpr ServiceAddress g_GovernmentDevWebHost{"government_development_web"};
constexpr ServiceAddress g_SecondaryWebHost{"secondary_web"};
constexpr ServiceAddress g_RegionalWebHost{"regional_web"};
constexpr ServiceAddress g_ProfileCardHost{"profile_card"};
constexpr ServiceAddress g_DirectoryHost{"directory"};
constexpr ServiceAddress g_LogServiceHost{"log_service"};
constexpr ServiceAddress g_LogFilesHost{"log_files"};
constexpr ServiceAddress g_DevelopmentLogFilesHost{"development_log_files"};
constexpr ServiceAddress g_GovernmentLogFilesHost{"government_log_files"};
constexpr ServiceAddress g_PollingHost{"polling"};
constexpr ServiceAddress g_ApiServiceHost{"api"};

// Google's calendar service.
constexpr ServiceAddress g_GoogleCalendarApiUrl{"google_apis", "/calendar/v3/"};
constexpr ServiceAddress g_GoogleCalendarsUrl{"google_apis", "/calendar/v3/calendars/"};
constexpr ServiceAddress g_GoogleCalendarListUrl{"google_apis",
                                                 "/calendar/v3/users/me/calendarList"};
constexpr ServiceAddress g_GoogleCalendarSettingsUrl{"google_apis",
                                                     "/calendar/v3/users/me/settings"};
constexpr ServiceAddress g_GoogleCalendarBatchUrl{"google_apis", "/batch/calendar/v3"};
constexpr ServiceAddress g_GoogleUserInfoUrl{"google_apis", "/oauth2/v1/userinfo"};
constexpr ServiceAddress g_GoogleDriveFilesUrl{"google_apis", "/drive/v3/files"};
constexpr ServiceAddress g_GoogleDriveUploadUrl{"google_apis", "/upload/drive/v3/files"};

// The product's calendar, groups, workspaces and mail.
constexpr char g_QCalendarApiPath[] = "/qcalendar/v1/";
constexpr char g_QCalendarCalendarsPath[] = "/qcalendar/v1/calendars/";
constexpr char g_QCalendarListPath[] = "/qcalendar/v1/users/me/calendarList";
constexpr char g_QCalendarSettingsPath[] = "/qcalendar/v1/users/me/settings";
constexpr char g_QCalendarBatchPath[] = "/batch/qcalendar/v1";
constexpr char g_QCalendarWatchPath[] = "/qcalendar/v1/users/me/watch";
constexpr char g_QGroupMyGroupsPath[] = "/qgroup/v1/users/me/groups";
constexpr char g_QGroupGroupsPath[] = "/qgroup/v1/groups/";
constexpr char g_QWorkspaceResourcesPath[] = "/qworkspace/admin/v1/resources";
constexpr char g_QuromailApiPath[] = "/quromail/v1";
constexpr char g_UsersMeProfilePath[] = "/users/me/profile";
constexpr char g_UploadPathPrefix[] = "/upload";

// Pieces behind these paths.
constexpr char g_EventsPathPart[] = "/events";
constexpr char g_AttachmentsPathPart[] = "/attachments";
constexpr char g_GroupPathPart[] = "/group";
constexpr char g_AclPathPart[] = "/acl";
constexpr char g_InstancesPathPart[] = "/instances";
constexpr char g_RestoreLocalPathPart[] = "/restoreLocal";
constexpr char g_MembersPathPart[] = "/members";
constexpr char g_ImportPathPart[] = "/import";
constexpr char g_ExportPathPart[] = "/export";
constexpr char g_AppointmentsPathPart[] = "/appointments";
constexpr char g_WorkflowsPathPart[] = "/workflows";
constexpr char g_WorkflowPathPart[] = "/workflow";
constexpr char g_TemplatesPathPart[] = "templates";  // without "/", unlike its neighbours
constexpr char g_MessagePathPart[] = "/message";
constexpr char g_ConnectionsPathPart[] = "/connections";
constexpr char g_UploadTypeParam[] = "uploadType=";
constexpr char g_UploadTypeSimple[] = "simple";

// The notification web service: watching calendars, and acting for somebody else.
constexpr char g_NwsCalendarPath[] = "/nws/calendar/1.0/";
constexpr char g_WatchStartPath[] = "watch/start";
constexpr char g_WatchStopPath[] = "watch/stop";
constexpr char g_NwsEventsImpersonationPath[] = "/nws/calendar/1.0/events/impersonation";
constexpr char g_NwsFoldersImpersonatedPath[] = "/nws/calendar/1.0/folders/impersonated";
constexpr char g_NwsContactsImpersonatedPath[] = "/nws/calendar/1.0/contacts/impersonated";
constexpr char g_NwsContactImpersonatedPath[] = "/nws/calendar/1.0/contact/impersonated";

// Personal contacts, and those of other providers.
constexpr char g_PersonalContactAddPath[] = "api/imcommon/client/1.0/user/personalContact/add";
constexpr char g_PersonalContactUpdatePath[] =
    "api/imcommon/client/1.0/user/personalContact/update";
constexpr char g_PersonalContactDeletePath[] =
    "api/imcommon/client/1.0/user/personalContact/delete";
constexpr char g_GoogleMyContactsGroup[] = "contactGroups/myContacts";
constexpr char g_GraphContactsSelect[] =
    "$select=givenName,surname,emailAddresses,parentFolderId,homePhones,businessPhones,mobilePhone,"
    "companyName";
constexpr char g_GraphMaxPageSizePreference[] = "odata.maxpagesize=200";

/// What several services are told in place of the client's own version.
constexpr char kServiceVersion[] = "6.0.2.33403";

// Headers.
constexpr char g_QakHeaderName[] = "qak";
constexpr char g_AuthorizationHeaderPrefix[] = "Authorization: ";
constexpr char g_MqttWebSocketProtocolHeader[] = "Sec-Websocket-Protocol: mqtt";

// Keys of the fields of a received MQTT message.
constexpr char g_MqttResultKeySrcId[] = "mqtt_result_key_src_id";
constexpr char g_MqttResultKeyData[] = "mqtt_result_key_data";
constexpr char g_MqttResultKeyTopic[] = "mqtt_result_key_topic";

/// The tabs of the client that a web link can open.
constexpr const char* g_AppTabNames[] = {
    "home",     "meetings", "clips", "phone",      "mail",    "calendar",
    "teamchat", "contacts", "apps",  "whiteboard", "huddles",
};
