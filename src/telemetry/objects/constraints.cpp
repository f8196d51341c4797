#include "telemetry/objects/constraints.h"

#include <charconv>
#include <cmath>
#include <iterator>
#include <limits>

namespace QuroSnowplow {
namespace {

constexpr size_t kLongestMessage = 254;

/// With two places behind the point, whatever the locale of the host says.
std::string Shown(double value) {
  char digits[320];
  return {digits, std::to_chars(digits, std::end(digits), value, std::chars_format::fixed, 2).ptr};
}
std::string Shown(int value) {
  return std::to_string(value);
}

template <class Value>
int Fail(int result, std::string& message, const char* rule, Value limit) {
  message = (rule + Shown(limit)).substr(0, kLongestMessage);
  return result;
}

bool IsMultiple(const NumValue& number, int factor) {
  constexpr int kMin = std::numeric_limits<int>::min();
  constexpr int kMax = std::numeric_limits<int>::max();

  if (number.kind == NumValue::Double) {
    const double value = number.asDouble;
    return value >= kMin && value <= kMax && std::trunc(value) == value && int(value) % factor == 0;
  }
  const long long value = number.kind == NumValue::Int ? number.asInt : number.asInt64;
  return value >= kMin && value <= kMax && value % factor == 0;
}

template <class Type, PropertyType::TypeCode... code>
std::shared_ptr<const PropertyType> Shared() {
  static const std::shared_ptr<const PropertyType> instance = std::make_shared<const Type>(code...);
  return instance;
}

}  // namespace

int PropertyType::validate(const void*, std::string&) const {
  return Passed;
}

std::shared_ptr<const PropertyType> PropertyType::defaultPropertyType() {
  return Shared<PropertyType>();
}
std::shared_ptr<const PropertyType> PropertyType::defaultPropertyString() {
  return Shared<PropertyString>();
}
std::shared_ptr<const PropertyType> PropertyType::defaultPropertyArray() {
  return Shared<PropertyArray<QLogValue>>();
}
std::shared_ptr<const PropertyType> PropertyType::defaultPropertyNumber() {
  return Shared<PropertyNum>();
}
std::shared_ptr<const PropertyType> PropertyType::defaultPropertyNull() {
  return Shared<PropertyType, PropertyType::Null>();
}
std::shared_ptr<const PropertyType> PropertyType::defaultPropertyBool() {
  return Shared<PropertyType, PropertyType::Boolean>();
}

int PropertyNum::validate(const void* value, std::string& message) const {
  const NumValue& given = *static_cast<const NumValue*>(value);

  double number = 0;
  switch (given.kind) {
    case NumValue::Int:
      number = given.asInt;
      break;
    case NumValue::Int64:
      number = double(given.asInt64);
      break;
    case NumValue::Double:
      number = given.asDouble;
      break;
    default:
      return UnknownNumber;
  }

  if (m_maximum && number > *m_maximum)
    return Fail(AboveMaximum, message, "should not greater than ", *m_maximum);
  if (m_minimum && number < *m_minimum)
    return Fail(BelowMinimum, message, "should not litter than ", *m_minimum);
  if (m_multipleOf && *m_multipleOf > 0 && !IsMultiple(given, *m_multipleOf))
    return Fail(NotMultiple, message, "should be multipled of ", *m_multipleOf);
  if (m_exclusiveMaximum && number >= *m_exclusiveMaximum)
    return Fail(NotBelowMaximum, message, "should not greater than or equal ", *m_exclusiveMaximum);
  if (m_exclusiveMinimum && number <= *m_exclusiveMinimum)
    return Fail(NotAboveMinimum, message, "should not litter than or equal ", *m_exclusiveMinimum);
  // The set would find NaN, which it can't order, beside any other number.
  if (m_enum.empty() || (!std::isnan(number) && m_enum.contains(number))) return Passed;

  message = "should be one of";
  for (double allowed : m_enum) message += " " + Shown(allowed);
  return NotInEnum;
}

int PropertyString::validate(const void* value, std::string& message) const {
  const auto& text = *static_cast<const std::string*>(value);
  const auto length = static_cast<long long>(text.size());

  if (m_maxLength && length > *m_maxLength)
    return Fail(TooLong, message, "length should not greater than ", *m_maxLength);
  if (m_minLength && length < *m_minLength)
    return Fail(TooShort, message, "length should not litter than ", *m_minLength);
  if (m_enum.empty() || m_enum.contains(text)) return Passed;

  message = "should be one of";
  for (const std::string& allowed : m_enum) message.append(" ").append(allowed);
  return NotInEnum;
}

template <class Element>
int PropertyArray<Element>::validate(const void* value, std::string& message) const {
  const auto& elements = *static_cast<const std::vector<Element>*>(value);
  const auto count = static_cast<long long>(elements.size());

  if (m_maxItems && count > *m_maxItems)
    return Fail(TooManyItems, message, "count should not greater than ", *m_maxItems);
  if (m_minItems && count < *m_minItems)
    return Fail(TooFewItems, message, "count should not little than ", *m_minItems);
  if (!m_uniqueItems) return Passed;

  const std::set<Element> distinct(elements.begin(), elements.end());
  if (distinct.size() == elements.size()) return Passed;

  message = "should not repeated";
  return RepeatedItems;
}

template class PropertyArray<QLogValue>;

}  // namespace QuroSnowplow
