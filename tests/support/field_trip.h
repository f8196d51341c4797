// Sends every field of a message on its own through its record and back, and tells which arrive.
#pragma once

#include <map>
#include <string>
#include <vector>

#include "serialize/how.h"

/// Field numbers of an encoded message with what each holds; of several, the last.
std::map<int, std::string> SplitFields(std::string_view encoded);

/// One encoded field for each wire type, none of them holding 0 or an empty text.
std::vector<std::string> SampleFields(int number);

/// "1-5 7": runs of numbers, for short expectations.
std::string Runs(const std::vector<int>& numbers);

/// The fields that a record carries from one message to the next.
template <class Message, class Record>
std::string FieldsThatArrive(int highest = 300) {
  const auto send = [](const std::string& encoded) {
    Message from, to;
    if (!from.ParseFromString(encoded)) return std::map<int, std::string>();
    Record record;
    FromProtoToData(from, record);
    FromDataToProto(record, to);
    return SplitFields(to.SerializeAsString());
  };

  const auto always = send("");
  std::vector<int> arrived;
  for (int number = 1; number <= highest; ++number) {
    for (const std::string& sample : SampleFields(number)) {
      const auto back = send(sample);
      const auto usual = always.find(number);
      if (!back.count(number)) continue;
      if (usual != always.end() && usual->second == back.at(number)) continue;
      arrived.push_back(number);
      break;
    }
  }
  return Runs(arrived);
}
