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
constexpr ServiceAddress g_RegionalLogFilesHost{"regional_log_files"};
constexpr ServiceAddress g_PartnerWebHost{"partner_web"};
constexpr ServiceAddress g_PollingHost{"polling"};
constexpr ServiceAddress g_ApiServiceHost{"api"};

// Those of others.
constexpr ServiceAddress g_GoogleApisHost{"google_apis"};
constexpr ServiceAddress g_GooglePeopleHost{"google_people"};
constexpr ServiceAddress g_GraphBatchHost{"graph_batch"};

// The notification web service: acting for somebody else.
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
    "givenName,surname,emailAddresses,parentFolderId,homePhones,businessPhones,mobilePhone,"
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
