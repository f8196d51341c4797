#include "telemetry/objects/constraints.h"

#include <gmock/gmock.h>

#include <cmath>
#include <limits>

namespace QuroSnowplow {
namespace {

struct Outcome {
  int result;
  std::string message;
  bool operator==(const Outcome&) const = default;
};

void PrintTo(const Outcome& outcome, std::ostream* out) {
  *out << outcome.result << " \"" << outcome.message << "\"";
}

const Outcome kPassed = {0, "before"};  // a success leaves the message alone

template <class Constraint, class Value>
Outcome Validate(const Constraint& constraint, const Value& value) {
  std::string message = "before";
  const int result = constraint.validate(&value, message);
  return {result, message};
}

TEST(PropertyNumTest, ChecksBoundsBeforeMultiplesBeforeTheEnumeration) {
  PropertyNum atMost4, atLeast6, even, anyMultiple, below4, above4, oneOrTwo;
  atMost4.set_maximum(4);
  atMost4.add_enum(1);
  atLeast6.set_minimum(6);
  even.set_multipleOf(2);
  anyMultiple.set_multipleOf(0);
  below4.set_exclusiveMaximum(4);
  above4.set_exclusiveMinimum(4);
  oneOrTwo.add_enum(2);
  oneOrTwo.add_enum(1);

  const struct {
    const PropertyNum& constraint;
    NumValue value;
    Outcome expected;
  } cases[] = {
      {atMost4, NumValue(5), {3, "should not greater than 4.00"}},
      {atMost4, NumValue(4), {1, "should be one of 1.00"}},
      {atLeast6, NumValue(5), {4, "should not litter than 6.00"}},
      {atLeast6, NumValue(6), kPassed},
      {even, NumValue(7), {2, "should be multipled of 2"}},
      {even, NumValue(-4), kPassed},
      {even, NumValue(4294967296LL), {2, "should be multipled of 2"}},
      {even, NumValue(4.0), kPassed},
      {even, NumValue(4.5), {2, "should be multipled of 2"}},
      {even, NumValue(1e300), {2, "should be multipled of 2"}},
      {even, NumValue(std::nan("")), {2, "should be multipled of 2"}},
      {anyMultiple, NumValue(7), kPassed},
      {below4, NumValue(4LL), {5, "should not greater than or equal 4.00"}},
      {above4, NumValue(4.0), {6, "should not litter than or equal 4.00"}},
      {oneOrTwo, NumValue(2.0), kPassed},
      {oneOrTwo, NumValue(3), {1, "should be one of 1.00 2.00"}},
      {oneOrTwo, NumValue(std::nan("")), {1, "should be one of 1.00 2.00"}},
      {oneOrTwo, NumValue(), {18, "before"}},
  };
  for (const auto& c : cases) EXPECT_EQ(Validate(c.constraint, c.value), c.expected);
}

TEST(PropertyNumTest, CutsALongMessage) {
  PropertyNum constraint;
  constraint.set_maximum(std::numeric_limits<double>::lowest());

  EXPECT_EQ(Validate(constraint, NumValue(0)).message.size(), 254u);
}

TEST(PropertyStringTest, ChecksLengthsAndValues) {
  PropertyString upTo10, from2, toggle;
  upTo10.set_maxLength(10);
  from2.set_minLength(2);
  from2.set_pattern("[0-9]+");  // kept, never checked
  for (const char* value : {"masked", "unmasked", "disabled", "na"}) toggle.add_enum(value);

  const struct {
    const PropertyString& constraint;
    std::string value;
    Outcome expected;
  } cases[] = {
      {upTo10, "12345678901", {7, "length should not greater than 10"}},
      {upTo10, "1234567890", kPassed},
      {from2, "a", {8, "length should not litter than 2"}},
      {from2, "ab", kPassed},
      {toggle, "na", kPassed},
      {toggle, "Na", {1, "should be one of disabled masked na unmasked"}},
      {toggle, std::string("na\0", 3), {1, "should be one of disabled masked na unmasked"}},
      {toggle, "", {1, "should be one of disabled masked na unmasked"}},
  };
  for (const auto& c : cases) EXPECT_EQ(Validate(c.constraint, c.value), c.expected);
}

TEST(PropertyArrayTest, CountsElementsAndFindsRepeats) {
  PropertyArray<QLogValue> upTo1, from1, unique, free;
  upTo1.set_maxItems(1);
  from1.set_minItems(1);
  unique.set_uniqueItems(true);

  const QLogValue a(std::string("a")), b(std::string("b")), one(1), oneMore(1LL);
  const QLogValue list(QLogValue::Elements{a, b}), other(QLogValue::Elements{a, a});
  const QLogValue notANumber(std::nan(""));

  const struct {
    const PropertyArray<QLogValue>& constraint;
    QLogValue::Elements elements;
    Outcome expected;
  } cases[] = {
      {upTo1, {a, b}, {12, "count should not greater than 1"}},
      {from1, {}, {13, "count should not little than 1"}},
      {unique, {a, b, a}, {14, "should not repeated"}},
      {unique, {list, list}, {14, "should not repeated"}},
      {unique, {notANumber, notANumber}, {14, "should not repeated"}},
      {unique, {a, b, one, oneMore, list, other, QLogValue(true), QLogValue(1.0)}, kPassed},
      {free, {a, a}, kPassed},
  };
  for (const auto& c : cases) EXPECT_EQ(Validate(c.constraint, c.elements), c.expected);
}

TEST(PropertyTypeTest, SharesInstancesThatAcceptEverything) {
  EXPECT_EQ(PropertyType::defaultPropertyNumber(), PropertyType::defaultPropertyNumber());

  std::string message;
  for (const auto& type : {PropertyType::defaultPropertyType(), PropertyType::defaultPropertyBool(),
                           PropertyType::defaultPropertyNull()})
    EXPECT_EQ(type->validate(nullptr, message), 0);

  EXPECT_EQ(PropertyType::defaultPropertyString()->typeCode, 2);
  EXPECT_EQ(PropertyType::defaultPropertyArray()->typeCode, 3);
  EXPECT_EQ(PropertyType::defaultPropertyNull()->typeCode, 6);
}

TEST(QLogValueTest, EqualsOnlyWithinOneKind) {
  const auto text = [](const char* t) { return QLogValue(std::string(t)); };

  EXPECT_TRUE(QLogValue::Equals(QLogValue(0.0), QLogValue(-0.0)));
  EXPECT_TRUE(QLogValue::Equals(text("a"), text("a")));
  EXPECT_FALSE(QLogValue::Equals(text("a"), text("ab")));
  EXPECT_FALSE(QLogValue::Equals(QLogValue(1), QLogValue(1LL)));
  EXPECT_FALSE(QLogValue::Equals(QLogValue(), QLogValue()));

  const QLogValue list(QLogValue::Elements{text("a")});
  EXPECT_FALSE(QLogValue::Equals(list, list));
}

}  // namespace
}  // namespace QuroSnowplow
