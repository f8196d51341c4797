// All that the host can ask about accounts.
#pragma once

#include "areas/account/abuse_report.h"
#include "areas/account/account_info.h"
#include "areas/account/buddy_invitation.h"
#include "areas/account/captcha.h"
#include "areas/account/certificate_request.h"
#include "areas/account/chat_tokens.h"
#include "areas/account/contact_search.h"
#include "areas/account/country_codes.h"
#include "areas/account/location_and_storage.h"
#include "areas/account/lookup.h"
#include "areas/account/navigation.h"
#include "areas/account/oauth.h"
#include "areas/account/passwords.h"
#include "areas/account/phone_binding.h"
#include "areas/account/picture.h"
#include "areas/account/presence.h"
#include "areas/account/profile.h"
#include "areas/account/profile_edits.h"
#include "areas/account/qr_codes.h"
#include "areas/account/second_factor.h"
#include "areas/account/session_keys.h"
#include "areas/account/sign_in.h"
#include "areas/account/sign_out.h"
#include "areas/account/user_api.h"
#include "areas/account/web_launch.h"

/// What needs only the hub.
struct AccountCalls : AbuseReport,
                      AccountInfo,
                      BuddyInvitation,
                      CertificateRequest,
                      ChatTokens,
                      ContactSearch,
                      CountryCodes,
                      LocationAndStorage,
                      Navigation,
                      PhoneBinding,
                      Picture,
                      Presence,
                      ProfileEdits,
                      QrCodes,
                      UserApi,
                      WebLaunch {
  explicit AccountCalls(HubCore& hub)
      : AbuseReport(hub),
        AccountInfo(hub),
        BuddyInvitation(hub),
        CertificateRequest(hub),
        ChatTokens(hub),
        ContactSearch(hub),
        CountryCodes(hub),
        LocationAndStorage(hub),
        Navigation(hub),
        PhoneBinding(hub),
        Picture(hub),
        Presence(hub),
        ProfileEdits(hub),
        QrCodes(hub),
        UserApi(hub),
        WebLaunch(hub) {}
};

class AccountApi : protected Account,
                   public AccountCalls,
                   public AccountLookup,
                   public Captcha,
                   public OAuth,
                   public Passwords,
                   public Profile,
                   public SecondFactor,
                   public SessionKeys,
                   public SignIn,
                   public SignOut {
 public:
  explicit AccountApi(HubCore& hub)
      : Account(hub),
        AccountCalls(hub),
        AccountLookup(static_cast<Account&>(*this)),
        Captcha(static_cast<Account&>(*this)),
        OAuth(static_cast<Account&>(*this)),
        Passwords(static_cast<Account&>(*this)),
        Profile(static_cast<Account&>(*this)),
        SecondFactor(static_cast<Account&>(*this)),
        SessionKeys(static_cast<Account&>(*this)),
        SignIn(static_cast<Account&>(*this)),
        SignOut(static_cast<Account&>(*this)) {}
};
