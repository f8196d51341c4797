#include "requests/flat_json.h"

#include <gtest/gtest.h>

namespace {

TEST(FlatJson, IsAnObjectOfSimpleValues) {
  const struct {
    const char* text;
    bool isObject;
    FlatJson values;
  } kCases[] = {
      {R"({"a":"1", "b" : 2 ,"c":"x:y"})", true, {{"a", "1"}, {"b", "2"}, {"c", "x:y"}}},
      {"{}", true, {}},
      {"", false, {}},
      {"[1]", false, {}},
      {R"({"a":1)", false, {}},
      {R"({a:1,"b":,"c":true})", true, {{"c", "true"}}},
      {R"({"a":"one, two","b":"say \", then"})",
       true,
       {{"a", "one, two"}, {"b", R"(say \", then)"}}},
      {R"({"a":" ","b":"","":1,"a":"2"})", true, {{"a", "2"}, {"b", "\"\""}, {"\"\"", "1"}}},
  };
  for (const auto& c : kCases) {
    FlatJson values{{"old", "value"}};
    EXPECT_EQ(ParseFlatJsonObject(values, c.text), c.isObject) << c.text;
    EXPECT_EQ(values, c.values) << c.text;
  }
  Welm::CStringT value = "as it was";
  GetFlatJsonValue({{"a", "1"}}, "b", value);
  EXPECT_EQ(value, "as it was");
  GetFlatJsonValue({{"a", "1"}}, "a", value);
  EXPECT_EQ(value, "1");
}

}  // namespace
