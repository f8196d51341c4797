#include "platform/stores.h"

#include <fcntl.h>
#include <json/value.h>
#include <sys/stat.h>

#include <cerrno>
#include <memory>

#include "platform/files.h"
#include "platform/json.h"
#include "platform/log.h"
#include "platform/worker.h"

namespace Welm {
namespace {

struct Stores {
  std::mutex mutex;
  std::map<int, void*> byKind;
  std::unique_ptr<PropertyStore> properties;
};

Stores& All() {
  static Stores stores;
  return stores;
}

}  // namespace

PropertyStore::PropertyStore(std::string path)
    : m_path(std::move(path)), m_writer(std::make_unique<Worker>()) {}

PropertyStore::~PropertyStore() = default;

const CStringT* PropertyStore::Find(const Values& values, const char* section,
                                    const char* key) const {
  const auto pairs = values.find(section);
  if (pairs == values.end()) return nullptr;
  const auto found = pairs->second.find(key);
  return found == pairs->second.end() ? nullptr : &found->second;
}

bool PropertyStore::Read(const char* key, CStringT& value, const char* section) {
  std::lock_guard lock(m_mutex);
  Refresh();
  const CStringT* found = Find(m_waiting, section, key);
  if (!found) found = Find(m_values, section, key);
  if (found) value = *found;
  return found;
}

CStringT PropertyStore::Read(const char* key, const char* section) {
  CStringT value;
  Read(key, value, section);
  return value;
}

bool PropertyStore::Write(const char* key, const CStringT& value, const char* section) {
  return Update(
      key, [&](const CStringT&) { return value; }, section);
}

bool PropertyStore::Write(const char* key, int32_t value, const char* section) {
  return Write(key, CStringT(std::to_string(value)), section);
}

void PropertyStore::WriteSoon(const char* key, const CStringT& value, const char* section) {
  CStringT known;
  if (Read(key, known, section) && known == value) return;
  {
    std::lock_guard lock(m_mutex);
    m_waiting[section][key] = value;
  }
  const auto store = [this] { Change([](Values&) { return false; }); };
  if (!m_writer->Start() || !m_writer->Post(store)) store();
}

bool PropertyStore::Remove(const char* key, const char* section) {
  return Change([&](Values& values) { return values[section].erase(key) > 0; });
}

bool PropertyStore::Update(const char* key,
                           const std::function<CStringT(const CStringT& stored)>& change,
                           const char* section) {
  return Change([&](Values& values) {
    const auto [at, added] = values[section].try_emplace(key);
    CStringT value = change(at->second);
    if (!added && at->second == value) return false;
    at->second = std::move(value);
    return true;
  });
}

CStringT PropertyStore::ReadOrMake(const char* key, const char* section,
                                   const std::function<CStringT()>& make) {
  CStringT value = Read(key, section);
  if (!value.empty()) return value;
  const bool stored = Change([&](Values& values) {
    CStringT& kept = values[section][key];
    const bool missing = kept.empty();
    if (missing) kept = make();
    value = kept;
    return missing;
  });
  return stored ? value : CStringT();
}

bool PropertyStore::Refresh() {
  struct stat status;
  Version version;
  if (stat(m_path.c_str(), &status) == 0) {
    const int64_t modified = status.st_mtim.tv_sec * 1000000000 + status.st_mtim.tv_nsec;
    version = {status.st_ino, modified, status.st_size};
  } else if (errno != ENOENT) {
    Log(LogLevel::Error, "[PropertyStore::Refresh] the file can't be found, OS errno: ", errno);
    return false;
  }
  if (version == m_version) return true;

  std::string text;
  Json::Value json;
  const bool exists = version != Version();
  if (exists && !ReadFile(m_path, text, kLargestSettings)) {
    Log(LogLevel::Error, "[PropertyStore::Refresh] the file can't be read");
    return false;
  }
  const bool isBroken = exists && (!ParseJson(text, json) || !json.isObject());
  if (isBroken) Log(LogLevel::Error, "[PropertyStore::Refresh] the file holds no JSON object");
  m_broken = isBroken ? text : "";
  m_version = version;
  m_values.clear();
  if (!json.isObject()) return true;
  for (const std::string& section : json.getMemberNames()) {
    const Json::Value& values = json[section];
    if (!values.isObject()) continue;
    for (const std::string& key : values.getMemberNames()) {
      if (values[key].isString()) m_values[section][key] = values[key].asString();
    }
  }
  return true;
}

bool PropertyStore::Change(const std::function<bool(Values&)>& change) {
  std::lock_guard changing(m_changing);
  // The file itself is replaced, so the lock stands beside it.
  File lockFile(m_path + ".lock", O_RDWR | O_CREAT);
  if (!lockFile || !lockFile.Lock()) return false;

  Values values, waiting;
  std::string broken;
  {
    std::lock_guard lock(m_mutex);
    if (!Refresh()) return false;  // or all other values would be lost
    values = m_values;
    waiting = m_waiting;
    broken = m_broken;
  }
  for (const auto& [section, pairs] : waiting) {
    for (const auto& [key, value] : pairs) values[section][key] = value;
  }
  if (!change(values) && waiting.empty()) return true;
  if (!Store(values, broken)) return false;

  std::lock_guard lock(m_mutex);
  for (const auto& [section, pairs] : waiting) {
    std::erase_if(m_waiting[section], [&](const auto& pair) {
      const auto stored = pairs.find(pair.first);
      return stored != pairs.end() && stored->second == pair.second;
    });
    if (m_waiting[section].empty()) m_waiting.erase(section);
  }
  return true;
}

bool PropertyStore::Store(const Values& values, const std::string& broken) {
  // Somebody may still mend it.
  if (!broken.empty() && !ReplaceFile(m_path + ".broken", broken)) return false;
  Json::Value json(Json::objectValue);
  for (const auto& [section, pairs] : values) {
    for (const auto& [key, value] : pairs) json[section][key] = std::string(value);
  }
  if (ReplaceFile(m_path, WriteJson(json))) return true;
  Log(LogLevel::Error, "[PropertyStore::Change] the values could not be stored");
  return false;
}

void SetQuroAppPropData(int kind, void* store) {
  std::lock_guard lock(All().mutex);
  All().byKind[kind] = store;
}

void* FindQuroAppPropData(int kind) {
  std::lock_guard lock(All().mutex);
  const auto found = All().byKind.find(kind);
  return found == All().byKind.end() ? nullptr : found->second;
}

void OpenPropertyStore(const std::string& path) {
  auto store = path.empty() ? nullptr : std::make_unique<PropertyStore>(path);
  SetQuroAppPropData(PropertyStore::kClientDataKind, store.get());
  std::lock_guard lock(All().mutex);
  All().properties.swap(store);
}

}  // namespace Welm
