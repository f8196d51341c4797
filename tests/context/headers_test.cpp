// What reaches a server of the headers and cookies that the context adds.
#include <gmock/gmock.h>
#include <openssl/obj_mac.h>

#include "core/context.h"
#include "crypto/core/key_forms.h"
#include "crypto/core/rsa.h"
#include "crypto/encodings.h"
#include "crypto/qm_noti_ecies/qm_noti_ecies.h"
#include "platform/stores.h"
#include "tests/support/started_host.h"
#include "tests/support/web_service.h"
#include "web_service_host_app.h"

namespace {

using NV_webservice::httprequest::CHttpRequest;
using NV_webservice::httprequest::HttpCookieItem;
using NV_webservice::httprequest::kPost;
using testing::ElementsAre;
using testing::Pair;

constexpr int kTyped = 888;

struct HostApp : INVWebServiceHostApp {
  Welm::CStringT GetClientGUID() override { return guid; }
  int32_t IsForceUpgradeExempt() override { return isExempt; }
  int32_t GetLocaleRegion() override { return region; }
  int32_t GetOriginRegion() override { return region; }
  int32_t IsFreeUserStorageOn() override { return isExempt; }

  Welm::CStringT guid = "{A-1}";
  int isExempt = 0;
  int region = 0;
};

/// A server's key pair, and its public half as the deployment has it.
struct ServerKey {
  ServerKey() {
    crypto::MakeRsaKeys(2048, publicKey, privateKey);
    const std::string text = crypto::ToBase64(publicKey);
    pem = "-----BEGIN PUBLIC KEY-----\\n";
    for (size_t i = 0; i < text.size(); i += 64) pem += text.substr(i, 64) + "\\n";
    pem += "-----END PUBLIC KEY-----\\n";
  }
  std::string publicKey, privateKey, pem;
};

class Headers : public StartedHost {
 protected:
  Headers() {
    SetMachineId("m1");
    Welm::SetDeploymentForTesting(R"({"domains": {"development": ["127.0.0.1"]},
        "session_keys": {"development": ")" +
                                  m_key.pem + "\"}}");
    m_web.On("", ScriptedReply{});
    m_context.m_memos = &m_memos;
    m_context.m_pAppInstance = &m_host;
    m_memos[kWebSessionMemo].Set("first", {});
    m_memos[kNwsMemo].Set("second", {});
  }
  ~Headers() override { Welm::Time::SetClockForTesting({}); }

  /// The last request's lines about languages and identity, with the session key as "KEY".
  std::vector<std::string> SendAndList(CHttpRequest& request) {
    EXPECT_TRUE(request.PerformSync());
    std::vector<std::string> lines;
    const ReceivedRequest received = m_web.Requests().back();
    for (std::string line : received.headers) {
      const bool isOurs = line.starts_with("QM-") || line.starts_with("Accept-Language") ||
                          line.starts_with("Cookie");
      if (!isOurs || line.starts_with("QM-CAP") || line.starts_with("QM-PROP")) continue;
      if (line.starts_with("QM-DID: ")) line = "QM-DID: …";
      if (const size_t key = line.find("QM-SESS-KEY="); key != line.npos) {
        const size_t end = line.find(';', key);
        m_lastKey = line.substr(key + 12, end - key - 12);
        line.replace(key, end - key, "KEY");
      }
      lines.push_back(line);
    }
    return lines;
  }

  static inline const ServerKey m_key;
  WebService m_web;
  HostApp m_host;
  SessionMemos m_memos;
  CNVWebServiceContext m_context;
  std::string m_lastKey;
};

}  // namespace

TEST_F(Headers, DependOnTypeTokenKindAndFlags) {
  UserRecord_s user;
  user.accessToken = "meeting";
  m_context.SetUserRecord(user);
  const struct {
    int32_t type, typedId;
    HeaderChoice choice;
    const char* cookies;  // null: no identity at all
  } kCases[] = {
      {7, 0, {}, "KEY;qak=first;"},
      {7, 0, {.identity = false}, nullptr},
      {7, 0, {.tokenKind = 2}, "KEY;qak=second;"},
      {7, 0, {.tokenKind = 4}, "KEY;qak=first;"},
      {7, 0, {.tokenKind = 6}, "KEY;"},
      {7, 0, {.meetingToken = true}, "KEY;qak=first;"},
      {1, 0, {}, "KEY;"},
      {16, 0, {}, "KEY;"},
      {5, 0, {}, "KEY;qak=meeting;"},
      {5, 0, {.tokenKind = 2}, "KEY;qak=second;"},
      {31, 0, {}, "KEY;qak=status;"},
      {158, 0, {}, "KEY;qak=first;"},
      {159, 0, {}, "KEY;qak=meeting;"},
      {514, 0, {}, "KEY;qak=meeting;"},
      {890, 50017, {}, "KEY;qak=meeting;"},
      {kTyped, 172, {}, "KEY;qak=meeting;"},
      {kTyped, 235, {}, "KEY;qak=meeting;"},
      {kTyped, 236, {}, "KEY;qak=first;"},
      {kTyped, 236, {.meetingToken = true}, "KEY;qak=meeting;"},
      {7, 235, {}, "KEY;qak=first;"},
  };
  m_context.user.meetingKey = "status";
  for (const auto& c : kCases) {
    CHttpRequest request(c.type, m_web.Url("/a"), kPost);
    request.SetTypedRequestId(c.typedId);
    ASSERT_TRUE(m_context.AddCommonHeaders(request, c.choice));
    std::vector<std::string> expected = {"Accept-Language: en-US", "QM-LOCALE: Def"};
    if (c.cookies) {
      expected.insert(expected.end(), {"QM-CID: %7BA-1%7D", "QM-DID: …"});
      // libcurl writes cookies before all lines that it is given.
      expected.insert(expected.begin(), std::string("Cookie: ") + c.cookies);
    }
    EXPECT_EQ(SendAndList(request), expected)
        << "type " << c.type << ", typed " << c.typedId << ", token " << c.choice.tokenKind;
  }
}

TEST_F(Headers, TellAboutHostAndPolicies) {
  m_host.isExempt = m_host.region = 1;
  m_context.SetFeatureInfo("f=1", Welm::Time::Now().ToTimeTInMS() + 60'000);
  SetPolicy(46, "tag 1");
  SetPolicy(6, "acc,2");
  CHttpRequest request(7, m_web.Url("/a"), kPost);
  ASSERT_TRUE(m_context.AddCommonHeaders(request));
  m_context.AddOriginHeader(request);
  m_context.AddFreeUserStorageParam(request);
  EXPECT_THAT(request.GetRequestInfo().params, ElementsAre(Pair("enableFreeUserStorage", "1")));
  EXPECT_THAT(
      SendAndList(request),
      ElementsAre("Cookie: KEY;feature-info=f=1;qak=first;", "Accept-Language: en-US",
                  "QM-LOCALE: CN", "QM-EMBED-DEVICE-TAG: tag%201", "QM-CID: %7BA-1%7D", "QM-DID: …",
                  "QM-DINFO: forceUpgrade=0", "QM-JACID: acc,2", "QM-ORIGIN: CN"));

  m_context.SetFeatureInfo("f=1", Welm::Time::Now().ToTimeTInMS());
  SetPolicy(6, "");
  CHttpRequest later(7, m_web.Url("/a"), kPost);
  ASSERT_TRUE(m_context.AddCommonHeaders(later));
  const auto lines = SendAndList(later);
  EXPECT_EQ(lines.front(), "Cookie: KEY;qak=first;");
  EXPECT_EQ(lines.back(), "QM-DINFO: forceUpgrade=0");
}

TEST_F(Headers, NameTheAccountThatTheClientWasBuiltFor) {
  const auto account = [&] {
    CNVWebServiceContext context;
    context.m_memos = &m_memos;
    CHttpRequest request(7, m_web.Url("/a"), kPost);
    context.AddCommonHeaders(request);
    SendAndList(request);
    return m_web.Requests().back().Header("QM-JACID");
  };
  Start({{{"QuroChat", "QuroRestrictedAccountID"}, "acc"}});
  EXPECT_EQ(account(), "acc");
  SetPolicy(6, "");
  EXPECT_EQ(account(), "") << "the policy decides";
}

TEST_F(Headers, HoldTheClientsIdForTheNotificationService) {
  char privateKey[512], publicKey[512];
  size_t privateLength = sizeof privateKey, publicLength = sizeof publicKey;
  ecies_gen_ec_key_str(NID_X9_62_prime256v1, privateKey, &privateLength, publicKey, &publicLength);
  const std::string key(publicKey, publicLength);
  for (const std::string& stored : {std::string("no key"), key}) {
    Welm::GetQuroAppPropDataApi()->Write("com.quro.client.tns.pubkey", stored);
    CNVWebServiceContext context;
    CHttpRequest request(7, m_web.Url("/a"), kPost);
    context.AddClientID2Header(request);
    ASSERT_TRUE(request.PerformSync());
    const ReceivedRequest received = m_web.Requests().back();
    const std::string id = received.Header("QM-CID2");
    EXPECT_TRUE(stored == key ? id.starts_with("1%3B" + crypto::UrlEscape(key)) : id.empty()) << id;
  }
}

TEST_F(Headers, StandOnceWhenARequestIsSentAgain) {
  CHttpRequest request(7, m_web.Url("/a"), kPost);
  ASSERT_TRUE(m_context.AddCommonHeaders(request, {.tokenKind = 2, .language = "fr"}));
  const auto first = SendAndList(request);
  const Welm::CSensitiveStringT key = request.GetSessionKey();
  const std::string wrapped = m_lastKey;

  m_memos[kNwsMemo].Set("newer", {});
  Welm::Time::SetClockForTesting(
      [now = Welm::Time::Now()] { return now + Welm::TimeDelta::FromSeconds(4000); });
  const auto again = request.Clone();
  ASSERT_TRUE(m_context.RenewCommonHeaders(*again));
  auto expected = first;
  expected.front() = "Cookie: KEY;qak=newer;";
  EXPECT_EQ(SendAndList(*again), expected);
  EXPECT_EQ(m_lastKey, wrapped) << "the body may be sealed with the key behind it";
  EXPECT_EQ(again->GetSessionKey(), key);
  EXPECT_EQ(again->GetSessionValue(), Welm::CSensitiveStringT("newer"));
}

TEST_F(Headers, NeedSomebodyToAnswerForTheRequest) {
  m_context.m_memos = nullptr;
  CHttpRequest request(7, m_web.Url("/a"), kPost);
  EXPECT_TRUE(m_context.AddCommonHeaders(request, {.identity = false}));
  EXPECT_FALSE(m_context.AddCommonHeaders(request));
}

TEST_F(Headers, AskForAnyLanguageWhenTheHostNamesNone) {
  Welm::StartHost({});
  CHttpRequest request(7, m_web.Url("/a"), kPost);
  ASSERT_TRUE(m_context.AddCommonHeaders(request, {.identity = false}));
  EXPECT_EQ(SendAndList(request).front(), "Accept-Language: *");
}

TEST_F(Headers, CarryAKeyThatOnlyTheServerCanOpen) {
  Welm::Time now = Welm::Time::Now();
  Welm::Time::SetClockForTesting([&] { return now; });
  const auto send = [&] {
    CHttpRequest request(7, m_web.Url("/a"), kPost);
    m_context.AddCommonHeaders(request);
    SendAndList(request);
    std::string wrapped, encrypted, key;
    EXPECT_TRUE(crypto::UrlUnescape(m_lastKey, wrapped));
    EXPECT_TRUE(wrapped.ends_with(",v2"));
    EXPECT_TRUE(crypto::FromBase64(wrapped.substr(0, wrapped.size() - 3), encrypted));
    EXPECT_EQ(m_lastKey.find_first_of("+/=,"), std::string::npos);
    const auto privateKey = crypto::ReadRsaKey(m_key.privateKey);
    EXPECT_TRUE(crypto::RsaDecrypt(privateKey.get(), encrypted, key));
    EXPECT_EQ(key.size(), 32u);
    EXPECT_EQ(key, request.GetSessionKey().View());
    return std::pair(key, encrypted);
  };
  const auto first = send();
  now = now + Welm::TimeDelta::FromSeconds(3599);
  EXPECT_EQ(send(), first);
  now = now + Welm::TimeDelta::FromSeconds(1);
  EXPECT_NE(send().first, first.first);
}

TEST_F(Headers, TakeCookiesOnlyFromServersThatMayKnowTheUser) {
  ServerDomainInfo domains;
  domains.fileImage = "files.customer.example";
  m_context.SetWebServer("https://web.customer.example");
  m_context.SetDomainRecord(1, domains);
  m_context.user.urls.dasDomain = "docs.customer.example";
  const std::pair<const char*, bool> kServers[] = {
      {"https://127.0.0.1/", true},
      {"http://127.0.0.1/", false},
      {"https://web.customer.example/", true},
      {"https://files.customer.example/", true},
      {"https://docs.customer.example/", true},
      {"https://other.customer.example/", false},
  };
  for (const auto& [url, isKnown] : kServers) {
    EXPECT_EQ(m_context.MayKnowUser(url), isKnown) << url;
    CHttpRequest request(7, "https://127.0.0.1/", kPost);
    request.EnableResponseHeaders();
    NV_webservice::httprequest::HttpReply reply;
    reply.redirectedTo = url;
    reply.headerLines = {"Set-Cookie: qm_a=" + Welm::CStringT(url)};
    request.SetReply(std::move(reply));
    m_context.TakeOverReplyCookies(request);
    const bool isTaken = m_context.GetCookieString() == "qm_a=" + Welm::CStringT(url) + ";";
    EXPECT_EQ(isTaken, isKnown) << url;
  }
}

TEST_F(Headers, KeepOnlySoManyCookiesThatServersAcceptThem) {
  for (int i = 0; i < 300; ++i) {
    HttpCookieItem cookie;
    cookie.name = "qm_" + std::to_string(i % 290);
    cookie.value = Welm::CStringT(1000, 'x');
    m_context.MergeCookies({{cookie.name, cookie}});
  }
  const Welm::CStringT kept = m_context.GetCookieString();
  EXPECT_LE(kept.size(), 16'384u);
  for (const char* newest : {"qm_0=", "qm_9=", "qm_289="}) EXPECT_GE(kept.Find(newest), 0);
  EXPECT_LT(kept.Find("qm_10="), 0) << "the oldest went first";
}

TEST_F(Headers, KeepCookiesWithTheirServer) {
  const auto cookie = [](const char* name, const char* value, const char* domain, time_t expiry) {
    HttpCookieItem item;
    item.name = name;
    item.value = value;
    item.domain = domain;
    item.expiry = Welm::Time::FromTimeT(expiry);
    return std::pair<const Welm::CStringT, HttpCookieItem>(name, item);
  };
  m_context.MergeCookies({cookie("b", "1", "", 0), cookie("a", "old", ".h.example", 0),
                          cookie("B", "3", "other.example", 0), cookie("c", "4", "", 1000)});
  m_context.MergeCookies({cookie("a", "2", ".h.example", 0)});
  EXPECT_EQ(m_context.GetCookieString(), "B=3;a=2;b=1;c=4;");

  const std::pair<const char*, const char*> kCases[] = {
      {"https://h.example/", "ab"},       {"https://x.h.example/", "ab"},
      {"https://xh.example/", "b"},       {"https://h.example.test/", "b"},
      {"https://x.other.example/", "Bb"},
  };
  for (const auto& [url, expected] : kCases) {
    CHttpRequest request(7, url, kPost);
    m_context.AddStoredCookies(request);
    std::string names;
    for (const auto& [name, value] : request.GetRequestInfo().cookies) names += name;
    EXPECT_EQ(names, expected) << url;
  }
}
