// What the module may know about the machine and the client that runs on it.
#pragma once

#include "platform/text.h"

namespace Welm {

/// A text that stays the same on this machine and says nothing about it: the machine id itself
/// never leaves the machine. False when there is no machine id.
bool GetHardwareFingerprint(CStringT& fingerprint);

/// The system's version, such as "12.4", and whether it is a 64-bit system.
bool GetOSVersion(CStringT& version, bool& is64Bit);

/// The machine's model. False when it tells none.
bool GetDeviceHardware(CStringT& model);

/// For which processor this client was built.
CStringT GetPackageArchitecture();

CStringT GetCurrentVersion();
CStringT GetDisplayVersion();
CStringT GetWebViewVersion();

}  // namespace Welm
