#include "areas/account/account_calls.h"

AccountCalls::AccountCalls(HubCore& hub) : m_hub(hub) {
  ServeAccountInfo();
  ServeProfileEdits();
  ServePicture();
  ServeContactSearch();
  ServeBuddyInvitation();
  ServeChatTokens();
  ServePresence();
  ServePhoneBinding();
  ServeCertificateRequest();
  ServeQrCodes();
  ServeNavigation();
  ServeWebLaunch();
  ServeAbuseReport();
}
