// The checks of property values. The English of their messages is known to those who read the
// collected logs and stays as it is.
#pragma once

#include <memory>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "telemetry/log_value.h"

namespace QuroSnowplow {

/// A number in the form in which it was given.
struct NumValue {
  enum Kind : int { None, Int, Int64, Double };

  NumValue() : asInt64(0), kind(None) {}
  explicit NumValue(int value) : asInt(value), kind(Int) {}
  explicit NumValue(long long value) : asInt64(value), kind(Int64) {}
  explicit NumValue(double value) : asDouble(value), kind(Double) {}

  union {
    int asInt;
    long long asInt64;
    double asDouble;
  };
  Kind kind;
};

/// What the schema calls a property that is carried as text. Kept, never checked.
enum PropertyXOriginType : int { kPlainText, kTimestamp, kDate, kIdentifier };

/// Accepts every value. Configured once, then shared by threads without a lock.
class PropertyType {
 public:
  enum TypeCode : int { Any, Num, String, Array, Boolean = 4, Null = 6 };

  enum Result : int {
    Passed = 0,
    NotInEnum = 1,
    NotMultiple = 2,
    AboveMaximum = 3,
    BelowMinimum = 4,
    NotBelowMaximum = 5,
    NotAboveMinimum = 6,
    TooLong = 7,
    TooShort = 8,
    TooManyItems = 12,
    TooFewItems = 13,
    RepeatedItems = 14,
    UnknownNumber = 18,
  };

  explicit PropertyType(TypeCode code = Any) : typeCode(code) {}
  virtual ~PropertyType() = default;

  /// A `Result`. `value` points to what the subclass checks; `message` is replaced when there is
  /// something to say about a failure.
  virtual int validate(const void* value, std::string& message) const;

  /// Shared instances without any constraint.
  static std::shared_ptr<const PropertyType> defaultPropertyType();
  static std::shared_ptr<const PropertyType> defaultPropertyString();
  static std::shared_ptr<const PropertyType> defaultPropertyArray();
  static std::shared_ptr<const PropertyType> defaultPropertyNumber();
  static std::shared_ptr<const PropertyType> defaultPropertyNull();
  static std::shared_ptr<const PropertyType> defaultPropertyBool();

  const TypeCode typeCode;
};

/// Checks a `NumValue`, as a double.
class PropertyNum : public PropertyType {
 public:
  PropertyNum() : PropertyType(Num) {}

  void set_multipleOf(int value) { m_multipleOf = value; }
  void set_maximum(double value) { m_maximum = value; }
  void set_minimum(double value) { m_minimum = value; }
  void set_exclusiveMaximum(double value) { m_exclusiveMaximum = value; }
  void set_exclusiveMinimum(double value) { m_exclusiveMinimum = value; }
  void add_enum(double value) { m_enum.insert(value); }

  int validate(const void* value, std::string& message) const override;

 private:
  std::set<double> m_enum;
  std::optional<int> m_multipleOf;
  std::optional<double> m_maximum;
  std::optional<double> m_minimum;
  std::optional<double> m_exclusiveMaximum;
  std::optional<double> m_exclusiveMinimum;
};

/// Checks a `std::string`; lengths are in bytes.
class PropertyString : public PropertyType {
 public:
  PropertyString() : PropertyType(String) {}

  void set_maxLength(int value) { m_maxLength = value; }
  void set_minLength(int value) { m_minLength = value; }
  void set_pattern(const char* value) { m_pattern = value; }
  void set_x_original_type(PropertyXOriginType value) { m_originalType = value; }
  void add_enum(const char* value) { m_enum.insert(value); }

  int validate(const void* value, std::string& message) const override;

 private:
  std::optional<int> m_maxLength;
  std::optional<int> m_minLength;
  std::set<std::string, std::less<>> m_enum;
  std::string m_pattern;  // kept, never checked
  PropertyXOriginType m_originalType = kPlainText;
};

/// Checks a `std::vector<Element>`.
template <class Element>
class PropertyArray : public PropertyType {
 public:
  PropertyArray() : PropertyType(Array) {}

  void set_maxItems(int value) { m_maxItems = value; }
  void set_minItems(int value) { m_minItems = value; }
  void set_uniqueItems(bool value) { m_uniqueItems = value; }

  int validate(const void* value, std::string& message) const override;

 private:
  std::optional<int> m_maxItems;
  std::optional<int> m_minItems;
  bool m_uniqueItems = false;
};

extern template class PropertyArray<QLogValue>;

}  // namespace QuroSnowplow
