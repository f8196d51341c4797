#include "tests/support/temp_folder.h"

#include <cstdlib>
#include <stdexcept>

TempFolder::TempFolder() {
  std::string name = std::filesystem::temp_directory_path() / "webservice-test-XXXXXX";
  if (!mkdtemp(name.data())) throw std::runtime_error("no temporary folder: " + name);
  m_path = std::filesystem::canonical(name);
}

TempFolder::~TempFolder() {
  std::error_code ignored;
  std::filesystem::remove_all(m_path, ignored);
}
