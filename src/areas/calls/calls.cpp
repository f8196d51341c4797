#include "areas/calls/calls.h"

#include <initializer_list>

void ServeCalls(HubCore& core) {
  for (const auto serve : {ServeMeetingStarts, ServeMeetingJoins, ServeRouteCluster, ServeClips,
                           ServePollAnswers, ServeSmsInvitation, ServePersonalContact,
                           ServeReleaseNotes, ServeClientLogs, ServeAssistantSettings}) {
    serve(core);
  }
}
