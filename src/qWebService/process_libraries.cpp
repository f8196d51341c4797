#include "qWebService/process_libraries.h"

#include <curl/curl.h>

ProcessLibraries::ProcessLibraries() {
  curl_global_init(CURL_GLOBAL_ALL);
}

ProcessLibraries::~ProcessLibraries() {
  curl_global_cleanup();
}
