#include "qWebService/request_client_side.h"

#include "web_service_host_app.h"

bool RequestClientSide::ConfirmCertItem(const CertQuestion& question) {
  INVWebServiceHostApp* const app = m_core.context.m_pAppInstance;
  if (app) app->ConfirmCertItem(question);
  return app != nullptr;
}
