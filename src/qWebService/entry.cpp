// The two functions that the host looks up by name.
#include "qWebService/module_client.h"

#define EXPORTED extern "C" __attribute__((visibility("default")))

EXPORTED Welm::IWelmMessageQueueClient* InitModule() {
  return new CNVWebServiceModuleClient;
}

EXPORTED int TermModule(Welm::IWelmMessageQueueClient* module) {
  if (!module) return -1;
  delete module;
  return 0;
}
