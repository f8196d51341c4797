#include "areas/catalogue/catalogue.h"

void AddCatalogue(TypedRequests& requests) {
  for (const auto rows : {g_joinRequests, g_meetingRequests}) requests.Add(rows);
}
