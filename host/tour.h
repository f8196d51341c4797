// What the example host shows: one section for each area of the module, in `tour_AREA.cpp`.
#pragma once

#include <stdexcept>
#include <string>

#include "host/module_host.h"
#include "web_service_api.h"

struct Tour {
  ModuleHost& module;
  INVWebServiceAPI& api;
  /// Where the scripted service answers, such as "https://127.0.0.1:8443"; it is also the web
  /// server of all areas. Empty: there is none, and sections show what goes without it.
  std::string service;
};

/// Sections end with it when something fails. The program tells `what`, goes on with the next one,
/// and exits with 1.
inline void Require(bool holds, const std::string& what) {
  if (!holds) throw std::runtime_error(what);
}

/// Does the last thing of a section, also when that has failed: nobody may call a sink that is
/// gone.
template <class Last>
struct AtEnd {
  ~AtEnd() { last(); }
  Last last;
};

void ShowAccount(Tour& tour);
void ShowCalendar(Tour& tour);
void ShowCalls(Tour& tour);
void ShowChat(Tour& tour);
void ShowChatFiles(Tour& tour);
void ShowDocuments(Tour& tour);
void ShowMail(Tour& tour);
void ShowMarketplace(Tour& tour);
void ShowMeetings(Tour& tour);
void ShowModel(Tour& tour);
void ShowPhone(Tour& tour);
void ShowProviders(Tour& tour);
void ShowRequests(Tour& tour);
void ShowTelemetry(Tour& tour);
void ShowTransfers(Tour& tour);
