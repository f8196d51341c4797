// Hosts, domain lists, public keys and whatever else differs between two deployments of the
// product. They stand in one JSON file of sections, never in code:
//   {"hosts": {"web": "w.example", "web_names": ["w.example"]}}
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "platform/text.h"

namespace Welm {

/// Empty when the file has no such value.
CStringT DeploymentText(std::string_view section, std::string_view name);
std::vector<CStringT> DeploymentList(std::string_view section, std::string_view name);

/// Called by StartHost. False, and no values at all, when the file can't be read.
bool LoadDeployment(const std::string& path);

/// Tests set single values.
void SetDeploymentForTesting(std::string_view json);

}  // namespace Welm
