#include "platform/json.h"

#include <gtest/gtest.h>

#include "platform/bus_message.h"

using Welm::CStringT;

TEST(Json, BadTextsChangeNothing) {
  Json::Value json = 7;
  const std::string deep(5000, '[');
  for (const std::string& text :
       {std::string(), std::string("{\"a\":"), std::string("x"), std::string("[1 2]"),
        std::string("{\"a\" 1}"), std::string("[1.2.3]"), std::string("[-inf]"), std::string("\"a"),
        std::string(R"("\)"), std::string(R"("\ud83d\u00")"), std::string("[1e999]"), deep}) {
    EXPECT_FALSE(Welm::ParseJson(text, json)) << text.substr(0, 10);
  }
  EXPECT_EQ(json, Json::Value(7));
}

/// What servers and people write, and how it is written again.
TEST(Json, ReadsAndWritesEachKindOfValue) {
  const std::pair<const char*, const char*> kTexts[] = {
      {R"( { "b" : [ 1 , -2.5e3 , true ] , "a" : null } )", R"({"a":null,"b":[1,-2500.0,true]})"},
      {"[0.75,52.5,1e-7]", "[0.75,52.5,9.9999999999999995e-08]"},
      {R"({"a":1,"a":null,"b":1e-400})", R"({"a":null,"b":0.0})"},
      {"[9223372036854775807,18446744073709551615]", "[9223372036854775807,18446744073709551615]"},
      {"[-9223372036854775808,18446744073709551616]",
       "[-9223372036854775808,1.8446744073709552e+19]"},
      {R"("\u00fc \u20ac \ud83d\ude00 \/ \" \\ \n\u0001")", R"("ü € 😀 / \" \\ \n\u0001")"},
      {R"(["cut \ud83d","\ud83d\u0041","\ude00"])", R"(["cut �","�A","�"])"},
      {"\uFEFF// by hand\n{\"a\": [1, 2,], /* more */}\n", R"({"a":[1,2]})"},
  };
  for (const auto& [text, again] : kTexts) {
    Json::Value json;
    EXPECT_TRUE(Welm::ParseJson(text, json)) << text;
    EXPECT_EQ(Welm::WriteJson(json), again);
  }
}

TEST(Json, TakeLeavesOthersAlone) {
  Json::Value json;
  ASSERT_TRUE(Welm::ParseJson(
      R"({"status":3,"message":{"a":1},"name":"n","list":["a",1,"b"],"big":5000000000})", json));
  int32_t status = 0, big = 1, absent = 2;
  CStringT message = "kept", name;
  std::vector<CStringT> list;
  Welm::Take(json, {{"status", status},
                    {"message", message},
                    {"name", name},
                    {"list", list},
                    {"big", big},
                    {"absent", absent}});
  EXPECT_EQ(status, 3);
  EXPECT_EQ(message, "kept") << "an object is no text";
  EXPECT_EQ(name, "n");
  EXPECT_EQ(list, (std::vector<CStringT>{"a", "b"}));
  EXPECT_EQ(big, 1) << "doesn't fit";
  EXPECT_EQ(absent, 2);

  Welm::Take(Json::Value("text"), {{"status", status}});
  EXPECT_EQ(status, 3);
}

TEST(BusMessage, CarriesItsFields) {
  struct Message : Welm::BusMessage {
    uint32_t state = 0;
    CStringT reason;
    Message() : BusMessage("example", 20009) {
      AddField("State", state);
      AddField("Reason", reason);
    }
  };
  Message sent, received;
  sent.state = 4000000000;
  sent.reason = "\"quoted\"";
  const std::string body = sent.MakeMessage();
  EXPECT_NE(body.find("20009"), body.npos);
  EXPECT_NE(sent.MakeMessage(7).find("\"id\":7"), body.npos);
  ASSERT_TRUE(received.ParseMessage(&body));
  EXPECT_EQ(received.state, sent.state);
  EXPECT_EQ(received.reason, sent.reason);

  for (const std::string& wrong :
       {body.substr(1), std::string(R"({"fields":{"State":1}})"),
        std::string(R"({"fields":{"State":"1","Reason":""}})"), std::string("{}")}) {
    EXPECT_FALSE(received.ParseMessage(&wrong)) << wrong;
  }
  EXPECT_FALSE(received.ParseMessage(nullptr));
}
