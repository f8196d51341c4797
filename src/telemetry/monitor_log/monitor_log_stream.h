// How kept texts leave the memory of a channel: as one upload, or as lines of its file.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "data_protector.h"

namespace NV_webservice {

/// What fits into one upload, and into one line of a file.
constexpr size_t kLongestBatch = 1'000'000;
/// What a batch needs for a text of that length.
constexpr size_t SizeInBatch(std::string_view text) {
  return text.size() + 2;
}

/// Log lines one after the other; telemetry becomes the one payload that its collector takes.
std::string WriteUpload(const std::vector<std::string_view>& texts, bool isTelemetry);

/// Texts, each with its line feed, as lines of the file, each of them an encrypted batch. False
/// when they can't be encrypted.
bool WriteFileLines(std::string_view texts, quro_data::IDataProtector& protector,
                    std::string& lines);
/// The texts that went into a file. Lines that were written under another key are left out.
std::vector<std::string> ReadFileLines(std::string_view lines,
                                       quro_data::IDataProtector& protector);

}  // namespace NV_webservice
