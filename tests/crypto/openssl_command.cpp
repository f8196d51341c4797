#include "tests/crypto/openssl_command.h"

#include <gtest/gtest.h>

#include <cstdio>
#include <fstream>
#include <numeric>
#include <sstream>

bool OpensslCommand::Run(const std::string& arguments) {
  const std::string command =
      "cd '" + m_folder.Path().string() + "' && openssl " + arguments + " 2>&1 </dev/null";
  FILE* const pipe = popen(command.c_str(), "r");
  output.clear();
  char piece[4096];
  while (const size_t length = fread(piece, 1, sizeof piece, pipe)) output.append(piece, length);
  return pclose(pipe) == 0;
}

void OpensslCommand::Put(const std::string& name, std::string_view bytes) const {
  std::ofstream(Path(name), std::ios::binary) << bytes;
}

std::string OpensslCommand::Get(const std::string& name) const {
  const std::ifstream file(Path(name), std::ios::binary);
  EXPECT_TRUE(file) << name;
  std::ostringstream bytes;
  bytes << file.rdbuf();
  return bytes.str();
}

std::string Hex(std::string_view digits) {
  std::string bytes;
  for (size_t i = 0; i + 1 < digits.size(); i += 2) {
    bytes += char(std::stoi(std::string(digits.substr(i, 2)), nullptr, 16));
  }
  return bytes;
}

std::string Counting(size_t count, unsigned char first) {
  std::string bytes(count, 0);
  std::iota(bytes.begin(), bytes.end(), char(first));
  return bytes;
}
