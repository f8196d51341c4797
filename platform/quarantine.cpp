#include "platform/quarantine.h"

#include <sys/stat.h>
#include <sys/xattr.h>

#include "platform/time.h"

namespace Welm {

QuarantineResult SetQuarantineAttribute(const CStringT& path) {
  constexpr char kName[] = "user.com.apple.quarantine";  // only such names are free to use here
  struct stat file {};
  if (stat(path.c_str(), &file) != 0 || file.st_size == 0) return kNoFile;
  CStringT mark;
  mark.Format("0083;%llx;com.Quro.app;", static_cast<unsigned long long>(Time::MM_Now().ToTimeT()));
  return setxattr(path.c_str(), kName, mark.data(), mark.size(), 0) == 0 ? kMarked : kNotMarked;
}

}  // namespace Welm
