#include "tests/support/field_trip.h"

#include <cstdint>

namespace {

uint64_t TakeNumber(std::string_view& bytes) {
  uint64_t number = 0;
  for (int shift = 0; !bytes.empty(); shift += 7) {
    const auto byte = static_cast<unsigned char>(bytes.front());
    bytes.remove_prefix(1);
    number |= uint64_t{byte & 127u} << shift;
    if (byte < 128) break;
  }
  return number;
}

std::string Tag(int number, int wireType) {
  std::string bytes;
  for (int rest = number << 3 | wireType; rest; rest >>= 7) {
    bytes += static_cast<char>(rest > 127 ? (rest & 127) | 128 : rest);
  }
  return bytes;
}

}  // namespace

std::map<int, std::string> SplitFields(std::string_view encoded) {
  std::map<int, std::string> fields;
  while (!encoded.empty()) {
    const uint64_t tag = TakeNumber(encoded);
    const std::string_view rest = encoded;
    switch (tag & 7) {
      case 0:
        TakeNumber(encoded);
        break;
      case 1:
        encoded.remove_prefix(8);
        break;
      case 2:
        encoded.remove_prefix(TakeNumber(encoded));
        break;
      default:
        encoded.remove_prefix(4);
    }
    fields[int(tag >> 3)] = rest.substr(0, rest.size() - encoded.size());
  }
  return fields;
}

std::vector<std::string> SampleFields(int number) {
  // The second is a text, a list of numbers and a message, whichever the field is.
  return {Tag(number, 0) + "\x01", Tag(number, 2) + "\x02\x08\x01",
          Tag(number, 5) + "\x01\x01\x01\x01", Tag(number, 1) + "\x01\x01\x01\x01\x01\x01\x01\x01"};
}

std::string Runs(const std::vector<int>& numbers) {
  std::string text;
  for (size_t i = 0; i < numbers.size();) {
    size_t last = i;
    while (last + 1 < numbers.size() && numbers[last + 1] == numbers[last] + 1) ++last;
    if (!text.empty()) text += ' ';
    text += std::to_string(numbers[i]);
    if (last > i) text += '-' + std::to_string(numbers[last]);
    i = last + 1;
  }
  return text;
}
