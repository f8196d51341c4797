#include "core/constants.h"

#include "platform/deployment.h"

Welm::CStringT ServiceAddress::Url() const {
  const Welm::CStringT name = Welm::DeploymentText("hosts", host);
  return name.empty() ? name : "https://" + name + path;
}
