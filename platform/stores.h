// The host's stores of client data, each of one kind. Kind 0 holds texts by key and section and is
// built here; other kinds are interfaces that an area declares and the host fills in:
//
//   struct IAccountStore { static constexpr int kClientDataKind = 1; … };
//   if (auto* account = Welm::GetQuroAppPropDataApi<IAccountStore>()) …
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>

#include "platform/settings.h"
#include "platform/text.h"

namespace Welm {

class Worker;

/// Texts in a JSON file that several processes share.
class PropertyStore {
 public:
  static constexpr int kClientDataKind = 0;

  explicit PropertyStore(std::string path);
  ~PropertyStore();

  /// False, and `value` unchanged, when there is none.
  bool Read(const char* key, CStringT& value, const char* section = kQuroChatSection);
  /// An empty text when there is none.
  CStringT Read(const char* key, const char* section = kQuroChatSection);

  /// True when the value is on disk.
  bool Write(const char* key, const CStringT& value, const char* section = kQuroChatSection);
  bool Write(const char* key, int32_t value, const char* section = kQuroChatSection);
  /// The value counts at once, and is on disk soon. Nobody waits for a disk.
  void WriteSoon(const char* key, const CStringT& value, const char* section = kQuroChatSection);
  bool Remove(const char* key, const char* section = kQuroChatSection);
  /// Stores what `change` makes of the value, which no other process can write meanwhile.
  bool Update(const char* key, const std::function<CStringT(const CStringT& stored)>& change,
              const char* section = kQuroChatSection);

  /// The stored value; without one (or with an empty one) what `make` gives, stored first. Of two
  /// processes that ask at once, only one makes it. Empty when it could not be stored.
  CStringT ReadOrMake(const char* key, const char* section, const std::function<CStringT()>& make);

 private:
  using Values = std::map<std::string, std::map<std::string, CStringT>>;  // by section and key
  struct Version {                                                        // of the file last read
    uint64_t inode = 0;
    int64_t modified = 0, size = -1;
    bool operator==(const Version&) const = default;
  };

  /// Reads the file when it has changed. False when it is there, but can't be read now.
  bool Refresh();
  /// Null when there is none.
  const CStringT* Find(const Values& values, const char* section, const char* key) const;
  /// Changes the values under the lock that all processes respect, and stores those that wait.
  /// `change` says whether it did.
  bool Change(const std::function<bool(Values&)>& change);
  bool Store(const Values& values, const std::string& broken);

  const std::string m_path;
  std::mutex m_changing;  // held while the disk is waited for, and taken before the other one
  std::mutex m_mutex;     // guards all below
  Values m_values;
  Values m_waiting;      // to be stored
  std::string m_broken;  // what the file holds when that is no JSON object
  Version m_version;
  std::unique_ptr<Worker> m_writer;  // started when it is needed
};

/// The host puts its stores in; null takes one away.
void SetQuroAppPropData(int kind, void* store);
void* FindQuroAppPropData(int kind);

/// Null when the host has no store of that kind.
template <class Store = PropertyStore>
Store* GetQuroAppPropDataApi() {
  return static_cast<Store*>(FindQuroAppPropData(Store::kClientDataKind));
}

/// Called by StartHost; an empty path closes the store of kind 0.
void OpenPropertyStore(const std::string& path);

}  // namespace Welm
