// Objects that several callers share and the last of them frees.
#pragma once

#include <cstdint>

namespace tlb {

class ref_count_it {
 public:
  /// Null for an id that the object doesn't know.
  virtual void* query_interface(uint64_t id) = 0;
  /// Both give the new count. The last `release` frees the object.
  virtual int32_t add_ref() = 0;
  virtual int32_t release() = 0;
  virtual int32_t get_ref() = 0;
  virtual void delete_this() = 0;

 protected:
  virtual ~ref_count_it() = default;
};

}  // namespace tlb
