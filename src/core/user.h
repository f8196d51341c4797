// All that belongs to the user who is signed in, or about to be. When he leaves, an empty record
// takes the place of this one, so nothing that stands here can reach the next one.
#pragma once

#include <map>
#include <memory>
#include <set>

#include "core/passphrases.h"
#include "core/session_memo.h"
#include "httprequest/http_request.h"
#include "records/server_domains.h"

class CNVUserProfile;

struct User {
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using Text = Welm::CStringT;
  using Secret = Welm::CSensitiveStringT;

  /// Whether the request was written in his time. Else it is not sent again, and its reply changes
  /// nothing in the hub: somebody else may be signed in by now.
  bool Owns(const CHttpRequest& request) const { return request.m_number >= firstRequest; }
  /// What looked for a way in before he found his comes too late.
  bool HasSignedInSince(const CHttpRequest& request) const { return request.m_number < signIn; }

  int64_t firstRequest = CHttpRequest::NextNumber();
  int64_t signIn = firstRequest;  // the request that has signed him in

  Text id, accountId;  // empty without one
  Secret webToken;     // with which he gets new keys
  SessionMemos keys;   // of his web session
  Secret phoneKey;
  struct {
    Text url;
    Secret token, refreshToken;
  } keyService;  // of end-to-end encryption

  Secret meetingKey;  // with which he has joined his last meeting

  // What servers have announced.
  ServerDomainInfo domains[2];  // for him, and for his meetings
  Text pollingServer, logFilesServer;
  Text microServiceEndpoint;  // of his chat
  ProxyDomainInfo_s urls;     // of servers that stand in for the usual ones
  std::set<Text> announced;   // beside these

  Text linkPattern;            // links that open in the client; empty: none
  int32_t shortestSearch = 0;  // for contacts, in characters; 0: as usual
  int32_t longestSearch = 0;
  Text quromailSetupPath;
  /// Of those in whose name he schedules, by their ids. Each reply adds to them.
  std::map<Text, std::shared_ptr<CNVUserProfile>> bossProfiles;
  CLocaldbPassphraseMgr passphrases;

  struct StoredCookie {
    NV_webservice::httprequest::HttpCookieItem cookie;
    int64_t number;  // the higher, the newer
  };
  std::map<Text, StoredCookie> cookies;  // that servers have set
  int64_t lastCookie = 0;
  Text featureInfo;  // a text that servers want to see
  int64_t featureInfoExpiry = -1;
};
