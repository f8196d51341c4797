#include "areas/catalogue/catalogue.h"

void AddCatalogue(TypedRequests& requests) {
  for (const auto rows : {
           g_accountRequests,
           g_brandingRequests,
           g_chatRequests,
           g_contactRequests,
           g_deviceRequests,
           g_eventRequests,
           g_fileRequests,
           g_joinRequests,
           g_logRequests,
           g_meetingRequests,
           g_roomRequests,
           g_settingRequests,
           g_tokenRequests,
       }) {
    requests.Add(rows);
  }
}
