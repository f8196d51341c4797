// The module's public interface. Each area has a face of its own, which this one joins.
#pragma once

#include "platform/text.h"

class INVWebServiceSink;

class INVWebServiceAPI {
 public:
  virtual ~INVWebServiceAPI() = default;

  /// A sink is listed once. Both return 1, whatever they find.
  virtual int AddSink(INVWebServiceSink* sink) = 0;
  virtual int RemoveSink(INVWebServiceSink* sink) = 0;

  virtual Welm::CStringT GetPlatformName() = 0;
  virtual Welm::CStringT GetPlatformProductName() = 0;
};
