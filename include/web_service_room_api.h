// What concerns rooms and their devices.
#pragma once

#include <cstdint>

#include "meeting/rooms.h"
#include "platform/text.h"

class INVWebServiceRoomAPI : public virtual IRoomSharing {
 public:
  virtual ~INVWebServiceRoomAPI() = default;

  // The client's capabilities, by the servers' own numbers. Every request tells them.
  virtual void AddClientCap(uint32_t capability) = 0;
  virtual void RemoveClientCap(uint32_t capability) = 0;
  virtual Welm::CStringT GetDefaultClientCap() = 0;
};
