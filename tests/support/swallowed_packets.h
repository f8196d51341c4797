// A network that swallows packets: nobody refuses a connection or ends one, and no answer comes.
#pragma once

/// Nothing reaches the servers of this process on that port any more, until the object is gone.
class SwallowedPackets {
 public:
  enum Which {
    kAll,
    kOfOpenConnections
  };  // the second: new connections work, as after a change
      // of the network

  /// Newer kernels let only those have filters for TCP who administer the network: neither
  /// ordinary users nor root in most containers.
  static bool AreAllowed();

  explicit SwallowedPackets(int port, Which which = kAll);
  ~SwallowedPackets();
  SwallowedPackets(const SwallowedPackets&) = delete;
  SwallowedPackets& operator=(const SwallowedPackets&) = delete;

 private:
  const int m_port;
};
