// The openssl command: the peer that shares no code with this module's own use of the library.
#pragma once

#include <string>
#include <string_view>

#include "tests/support/temp_folder.h"

/// A folder in which the command works, with files to hand things over.
class OpensslCommand {
 public:
  /// Runs "openssl <arguments>" in the folder; true when the command was content. What it printed
  /// stands in `output`.
  bool Run(const std::string& arguments);

  void Put(const std::string& name, std::string_view bytes) const;
  /// Fails the test when the file isn't there.
  std::string Get(const std::string& name) const;
  std::string Path(const std::string& name) const { return m_folder / name; }

  std::string output;

 private:
  TempFolder m_folder;
};

/// Raw bytes from hexadecimal digits, and the bytes first, first + 1, …
std::string Hex(std::string_view digits);
std::string Counting(size_t count, unsigned char first = 0);
