// The machine's ways to others, kept up to date with what the kernel tells.
#pragma once

#include <map>
#include <set>
#include <string>
#include <vector>

#include "platform/text.h"

struct nlmsghdr;

class NetworkInterfaces {
 public:
  NetworkInterfaces() = default;
  ~NetworkInterfaces() { Close(); }
  NetworkInterfaces(const NetworkInterfaces&) = delete;

  /// False when this machine lets nobody watch.
  bool Open();
  void Close();

  struct Change {
    Welm::CStringT name;  // of an interface that came, went or has other addresses now
    bool isUp;            // whether others can be reached over any interface
  };
  /// What has happened since the last call, in its order. Returns at once.
  std::vector<Change> TakeChanges();

 private:
  struct Interface {
    std::string name;
    bool isRunning = false;
    std::set<std::string> addresses;  // raw bytes
  };
  using Usable = std::map<std::string, std::set<std::string>>;  // addresses by name

  void ReadAll();
  void Apply(const nlmsghdr& message);
  void FindChanges(std::vector<Change>& changes);

  int m_socket = -1;
  std::map<int, Interface> m_interfaces;  // by the kernel's number
  Usable m_usable;                        // of these, those that lead out of the machine
};
