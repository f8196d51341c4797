// What every request needs to know: where it goes, who asks, and in whose name.
//
//   const auto url = context.GetWebServerURL(6);
//   context.AddCommonHeaders(*request, {.tokenKind = 2});
//
// Used on the host thread only. Addresses are completed with "https://", and empty when there is
// none.
#pragma once

#include <map>
#include <memory>

#include "core/identity.h"
#include "core/kept_header.h"
#include "core/session_memo.h"
#include "core/user.h"
#include "httprequest/http_request.h"
#include "qNet/session_key_cookie.h"
#include "records/server_domains.h"
#include "user_record.h"

/// How a request is decorated. The choice stays with the request, for when it is sent again.
struct HeaderChoice {
  bool identity = true;       // false: languages only
  int32_t tokenKind = 0;      // 2: the second access key; 6: none; any other: the first
  bool meetingToken = false;  // a typed request that prefers the meeting's access token
  Welm::CStringT language{};  // empty: the client's
};

/// "cv", the version of the client, as a header or as a parameter.
void AddClientVersionHeader(NV_webservice::httprequest::CHttpRequest& request);
void AddClientVersionParam(NV_webservice::httprequest::CHttpRequest& request);

/// The address with "https://" in front of it, unless it begins with that or is empty.
Welm::CStringT WithHttps(Welm::CStringT address);

class CNVWebServiceContext {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  using HttpCookieItem = NV_webservice::httprequest::HttpCookieItem;
  using Cookies = std::map<Welm::CStringT, HttpCookieItem>;
  using HostSet = NV_webservice::httprequest::HostSet;

  // Addresses.

  /// `serviceKind` is the type of the request that will go there, or 0.
  Welm::CStringT GetWebServerURL(int32_t serviceKind = 0);
  /// What servers have announced for that kind.
  Welm::CStringT GetServerDomain(int32_t serviceKind);
  Welm::CStringT GetNWSWebServerURL(int32_t typedRequestId);
  Welm::CStringT GetPollingServerURL();
  Welm::CStringT GetPBXWebServerURL();
  Welm::CStringT GetUserAPIServerURL(int32_t alternate);
  Welm::CStringT GetUserAPIServerURL2();
  Welm::CStringT GetMailServerURL();
  Welm::CStringT GetDocsServerURL();
  /// Takes log files and statistics: the one that servers have named, else that of the web server.
  Welm::CStringT GetLogFilesUrl();
  /// Scheme and host of the URL, or the address for the typed request when there is no URL.
  bool GetBaseURLFromURL(const Welm::CStringT& url, int32_t typedRequestId, Welm::CStringT& base);

  void SetWebServer(const Welm::CStringT& url) { m_webServer = url; }

  // Which server may learn what. Its address decides: the product's own servers, those that they or
  // the host have announced, and whoever is asked to sign the user in may know him, over https. Any
  // other address may come from anybody, so its server learns only what the caller gives it.

  bool MayKnowUser(const Welm::CStringT& url);
  /// Something that tells who asks, for that server; empty when it may not know.
  Welm::CStringT ForServer(const Welm::CStringT& address, const Welm::CSensitiveStringT& text);
  /// For an address that one of these servers, or the host in its settings, has named: until he
  /// leaves, that server may know the user, too.
  const Welm::CStringT& Announce(const Welm::CStringT& address);
  /// Whether the reply comes from such a server, and to the user who has asked. No other reply may
  /// change what the module knows of him and his servers.
  bool Trusts(const CHttpRequest& request);
  /// Clears the domains of all others.
  void KeepTrusted(ServerDomainInfo& info);
  /// The web server, and what servers have announced: hosts that may know the user, too.
  std::shared_ptr<const HostSet> GetAnnouncedHosts();

  // What servers have announced: the primary record (0) and the one of meetings (1).

  void SetDomainRecord(int32_t kind, const ServerDomainInfo& info);
  const ServerDomainInfo& GetDomainRecord(int32_t kind) const { return user.domains[kind != 0]; }
  void SetNWSDomain(const Welm::CStringT& domain) { user.domains[0].nwsDomain = domain; }
  void SetPBXDomain(const Welm::CStringT& domain) { user.domains[0].pbxWebDomain = domain; }

  /// Where telemetry of that channel (3 or 4) is collected.
  MonitorLogCollectorConfig GetCollectionOption(int32_t channel) const;
  void SetCollectionOption(int32_t channel, const MonitorLogCollectorConfig& option);
  void SetStandaloneCollectionOption(const MonitorLogCollectorConfig& option) {
    m_lastMeetingOption = option;
  }

  // Headers, cookies and parameters. A header stands once, however often it is added. Those that
  // tell who asks are only added for servers that may know him.

  /// False when nobody is there to answer for the request: it must not be sent.
  bool AddCommonHeaders(CHttpRequest& request, const HeaderChoice& choice = {});
  /// Once more before the request is sent again, with what is valid now. False also for a request
  /// of somebody who has left.
  bool RenewCommonHeaders(CHttpRequest& request);
  void AddAcceptLanguageHeader(CHttpRequest& request, const Welm::CStringT& language = {});
  void AddLocaleHeader(CHttpRequest& request);
  void AddOriginHeader(CHttpRequest& request);
  bool AddClientIdentityHeaders(CHttpRequest& request, const HeaderChoice& choice = {});
  /// For servers that need to know nobody, and yet protect their reply.
  void AddSessionKeyCookie(CHttpRequest& request);
  void AddServerKeyVersionParams(CHttpRequest& request);
  void AddFreeUserStorageParam(CHttpRequest& request);
  /// False without a key to encrypt for.
  bool AddClientID2HeaderWithKey(CHttpRequest& request, const Welm::CStringT& publicKey);
  void AddClientID2Header(CHttpRequest& request);
  /// By this, servers that know nobody recognise a client. It stays until it is renewed.
  const Welm::CStringT& GetPreSigValue(bool renew = false);
  void AddPreSigHeader(CHttpRequest& request, bool renew = false);

  /// A new key for replies, and its wrapped form for the web server.
  bool GenerateSessionKey(Welm::CSensitiveStringT& key, Welm::CStringT& wrapped);

  /// All that the phone's servers want to see, with the phone key in that header: "Authorization"
  /// or "pak".
  void AddPBXToken(CHttpRequest& request, const Welm::CStringT& headerName);
  /// Gives a request that carries a phone key the present one.
  void RefreshAccessKeyHeaders(CHttpRequest& request);

  // Who asks.

  Welm::CStringT GetClientGUID() { return m_identity.GetClientGUID(m_pAppInstance); }
  const Welm::CStringT& GetDeviceID() { return m_identity.GetDeviceID(); }
  void UpdateServerKeyInfo() { m_identity.UpdateServerKeyInfo(); }

  // Cookies that servers have set.

  void MergeCookies(const Cookies& cookies);
  /// The product's own ones, if the reply comes from one of its servers and belongs to the user.
  /// Those of a stranger are returned, and only kept while nobody is signed in.
  Cookies TakeOverReplyCookies(const CHttpRequest& request);
  Welm::CStringT GetCookieString() const;
  /// Those that belong to the request's host and haven't expired.
  void AddStoredCookies(CHttpRequest& request);

  void SetUserRecord(const UserRecord_s& record) { m_userRecord = record; }
  const UserRecord_s& GetUserRecord() const { return m_userRecord; }
  /// A text that servers want to see until that moment, in milliseconds since 1970.
  void SetFeatureInfo(const Welm::CStringT& info, int64_t expiry) {
    user.featureInfo = info;
    user.featureInfoExpiry = expiry;
  }

  // What others keep here.

  INVWebServiceHostApp* m_pAppInstance = nullptr;  // may be null
  const SessionMemos* m_memos = nullptr;           // of the hub's session manager

  User user;
  Welm::CStringT m_fallbackDomain;  // for joining a meeting when the usual server can't
  Welm::CStringT m_lpV, m_opV;    // "lp_v" and "op_v", by which servers judge the client's policies
  Welm::CStringT m_bookmarkHash;  // of the bookmarks that the host has
  Welm::CStringT m_previewServerURL;  // the first choice for a preview of a meeting
  Welm::CStringT m_tnsPublicKey;      // of the notification service; empty until it is needed
  uint64_t m_phoneCapabilities = 0;   // beside those that every client has

 private:
  void ResolveWebServer();
  void RememberMeetingOption();
  void AddAccessKey(CHttpRequest& request, const HeaderChoice& choice);
  const Welm::CStringT& GetRestrictedAccountId();

  Welm::CStringT m_webServer;  // empty until somebody asks
  Welm::CStringT m_announced;  // the addresses of these hosts, one after the other
  std::shared_ptr<const HostSet> m_announcedHosts;
  MonitorLogCollectorConfig m_lastMeetingOption;  // the last one that had an address

  ClientIdentity m_identity;
  KeptHeader m_deviceTagHeader{"QM-EMBED-DEVICE-TAG"};
  KeptHeader m_clientGuidHeader{"QM-CID"};
  KeptHeader m_deviceIdHeader{"QM-DID"};
  SessionKeyCookie m_sessionKey;
  Welm::CStringT m_preSignature;  // empty until somebody asks
  UserRecord_s m_userRecord;
  Welm::CStringT m_restrictedAccountId;
  bool m_wasRestrictionAsked = false;
};
