// Makes the module's data objects for the host. What it makes belongs to the host, which gives it
// back before it ends the module.
#pragma once

#include <memory>

#include "url_command.h"

class INVWebServiceFactory {
 public:
  virtual ~INVWebServiceFactory() = default;

  virtual std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> CreateUrlCmdToolkit() = 0;
  virtual void ReleaseUrlCmdToolkit(std::unique_ptr<NV_webservice::ITLBUrlCmdTookit> toolkit) = 0;
};
