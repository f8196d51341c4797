#include "httprequest/url_command.h"

#include <gtest/gtest.h>

#include "httprequest/capabilities.h"
#include "httprequest/mime_types.h"
#include "httprequest/url_parser.h"
#include "platform/deployment.h"

using namespace NV_webservice;
using Welm::CStringT;

namespace {

struct Hub : httprequest::IWebAddresses {
  CStringT GetWebAddress() override { return web; }
  const std::vector<CStringT>& GetOwnOrigins() override { return origins; }
  CStringT web = "https://w.example";
  std::vector<CStringT> origins = {"https://other.test/", "third.test"};
};

struct UrlCommand : testing::Test {
  UrlCommand() {
    Welm::SetDeploymentForTesting(
        R"({"domains": {"twin_endings": [".us", ".de"], "chat": "chat.example"}})");
  }
  ~UrlCommand() override { Welm::SetDeploymentForTesting("{}"); }

  Hub hub;
  CTLBUrlCmdTookit toolkit{&hub};
};

TEST_F(UrlCommand, ReadsJoinLinks) {
  const struct {
    const char* text;
    int found;
    int64_t number;
    const char* password;
    int64_t option;
    const char* t;
  } kCases[] = {
      {"see HTTPS://w.example/j/123?pwd=a%20b now", 1, 123, "a b", 6, ""},
      {"https://a.w.example/j/123?pwd=x&o=3", 1, 123, "", 3, ""},
      {"https://w.example/j/123?o=3&pwd=a+b", 1, 123, "a+b", 6, ""},
      {"https://w.example/j/123?a=1&t=T1&pwd=x", 1, 123, "", 6, "T1"},
      {"https://w.example/j/123\nnext", 1, 123, "", 6, ""},
      {"https://w.example/j/123/?pwd=x", 1, 0, "", 6, ""},
      {"https://w.example/j/abc", 1, 0, "", 6, ""},
      {"Come to https://w.example/j/123.", 1, 123, "", 6, ""},
      {"<a href=\"https://w.example/j/123\">", 1, 123, "", 6, ""},
      {"https://w.example/j/123#success", 1, 123, "", 6, ""},
      {"https://w.example/j/123?pwd=x#success", 1, 123, "x", 6, ""},
      {"<a href=\"https://w.example/j/123?pwd=x\">Join</a>", 1, 123, "x", 6, ""},
      {"(https://w.example/j/123?pwd=x), at nine", 1, 123, "x", 6, ""},
      {"https://w.example/j/123?uname=Lee,Ann&pwd=x", 1, 123, "x", 6, ""},
      {"https://w.example/j/123?pwd=a)b,c", 1, 123, "a)b,c", 6, ""},
      {"https://w.example/j/123?pwd=a)%40b", 1, 123, "a)@b", 6, ""},
      {"[https://w.example/j/123?pwd=x](https://w.example/j/123?pwd=x)", 1, 123, "x", 6, ""},
      {"Monday\thttps://w.example/j/123?pwd=x\tRoom 5", 1, 123, "x", 6, ""},
      {"https://w.example/pac/room/456", 1, 456, "", 6, ""},
      {"https://w.example/x/789", 1, 0, "", 6, ""},
      {"http://other.test/j/5", 1, 5, "", 6, ""},
      {"http://a.third.test/j/6", 1, 6, "", 6, ""},
      {"https://evilw.example/j/123?pwd=x", 0, 0, "", 6, "old"},
      {"https://w.example@evil.test/j/123", 0, 0, "", 6, "old"},
      {"https://w.example/j/1 http://evil.test/j/2", 0, 0, "", 6, "old"},
  };
  for (const auto& c : kCases) {
    CStringT t = "old";
    toolkit.SetMeetingNumber(99);
    EXPECT_EQ(toolkit.ParseJoinURL(c.text, t), c.found) << c.text;
    EXPECT_EQ(toolkit.GetMeetingNumber(), c.number) << c.text;
    EXPECT_EQ(toolkit.GetPassword(), c.password) << c.text;
    EXPECT_EQ(toolkit.GetOption(), c.option) << c.text;
    EXPECT_EQ(t, c.t) << c.text;
  }

  CStringT t;
  toolkit.SetMeetingNumber(99);
  EXPECT_EQ(toolkit.ParseJoinURL("no link, w.example/j/1", t), 0);
  EXPECT_EQ(toolkit.GetMeetingNumber(), 99) << "without a link nothing changes";
}

TEST_F(UrlCommand, UnpacksACommandAndBuildsItsLink) {
  int32_t accepted = 5;
  EXPECT_EQ(toolkit.ParseURLCommand("", accepted), 0);
  EXPECT_EQ(accepted, 0);
  EXPECT_EQ(toolkit.GetCommandFlag(), 1);

  EXPECT_EQ(toolkit.ParseURLCommand("MCZhbGljZSZib2ImeCY2JjEmcCB3JjcmOCYxMjM0NTY3ODk=", accepted),
            1);
  EXPECT_EQ(accepted, 1);
  EXPECT_EQ(toolkit.GetChatAddress1(), "-alice@chat.example");
  EXPECT_EQ(toolkit.GetText4(), "x");
  CStringT url;
  EXPECT_EQ(toolkit.BuildJoinURL(url), 1);
  EXPECT_EQ(url, "https://w.example/j/123456789?pwd=p%20w");

  toolkit.SetCommandFlag(0);
  EXPECT_EQ(toolkit.BuildJoinURL(url), 0);
  EXPECT_EQ(toolkit.ParseURLCommand("no Base64", accepted), 1);
  EXPECT_EQ(accepted, 0);
  EXPECT_EQ(toolkit.BuildJoinURLForNumber(0, 0, url, 1), 0);
  EXPECT_EQ(toolkit.BuildJoinURLForNumber(5, 0, url, 1), 1);
  EXPECT_EQ(url, "https://w.example/wc/join/5");
  EXPECT_EQ(toolkit.GetMeetingNumber(), 5);
}

TEST_F(UrlCommand, MakesChatAddresses) {
  toolkit.SetText1("a@b");
  toolkit.SetText3("12345");
  EXPECT_EQ(toolkit.GetChatAddress1(), "a@b");
  EXPECT_EQ(toolkit.GetChatAddress3(), "-12345@chat.example");
  toolkit.SetRawChatIDs(1);
  EXPECT_EQ(toolkit.GetChatAddress3(), "12345");
}

TEST_F(UrlCommand, KnowsHostsOfADomain) {
  EXPECT_TRUE(IsHostInDomain("a.name.de", "https://name.us/x"));
  EXPECT_TRUE(IsHostInDomain("name.us", "name.us"));
  EXPECT_FALSE(IsHostInDomain("aname.de", "name.us"));
  EXPECT_FALSE(IsHostInDomain("name.us", "name.de"));
  EXPECT_FALSE(IsHostInDomain("name.us", ""));
}

TEST(Tokenize, CutsAtEveryDelimiter) {
  const auto cut = [](const CStringT& text) {
    CStringT joined, piece;
    for (size_t next = 0; (next = httprequest::Tokenize(text, next, "&&", piece));) {
      joined += "[" + piece + "]";
    }
    return joined;
  };
  EXPECT_EQ(cut("a&&&&b&c&&"), "[a][][b&c]");
  EXPECT_EQ(cut("&&a"), "[][a]");
  EXPECT_EQ(cut(""), "");
}

TEST(MimeTypes, AreFoundByExtension) {
  const char* kCases[][2] = {{".png", "image/png"},
                             {".mp3", "audio/mp3"},
                             {".midi", "audio/midi audio/x-midi"},
                             {".7z", "application/x-7z-compressed"},
                             {".PNG", ""},
                             {"png", ""},
                             {"", ""}};
  for (const auto& [extension, type] : kCases) {
    EXPECT_EQ(httprequest::MimeTypeForExtension(extension), type) << extension;
  }
}

TEST(Capabilities, AreAllThere) {
  const std::vector<uint32_t>& all = DefaultClientCapabilities();
  EXPECT_EQ(all.size(), 200u);
  EXPECT_EQ(std::set<uint32_t>(all.begin(), all.end()).size(), 200u);
  EXPECT_EQ(all.front(), 65u);
  EXPECT_EQ(all.back(), 336u);
}

}  // namespace
