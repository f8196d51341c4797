// The business calls of the client itself.
#pragma once

struct HubCore;

/// From then on, the hub's request client serves their records.
void ServeCalls(HubCore& core);

// Each adds the calls of one topic.
void ServeMeetingStarts(HubCore& core);
void ServeMeetingJoins(HubCore& core);
void ServeRouteCluster(HubCore& core);
void ServeClips(HubCore& core);
void ServePollAnswers(HubCore& core);
void ServeSmsInvitation(HubCore& core);
void ServePersonalContact(HubCore& core);
void ServeReleaseNotes(HubCore& core);
void ServeClientLogs(HubCore& core);
void ServeAssistantSettings(HubCore& core);
