// What concerns the user who is signed in.
#pragma once

#include <cstdint>
#include <vector>

#include "account/abuse_report.h"
#include "account/account_info.h"
#include "account/buddy_invitation.h"
#include "account/captcha.h"
#include "account/certificate_request.h"
#include "account/chat_tokens.h"
#include "account/contact_search.h"
#include "account/country_codes.h"
#include "account/location_and_storage.h"
#include "account/lookup.h"
#include "account/navigation.h"
#include "account/oauth.h"
#include "account/passwords.h"
#include "account/phone_binding.h"
#include "account/picture.h"
#include "account/presence.h"
#include "account/profile.h"
#include "account/profile_edits.h"
#include "account/qr_codes.h"
#include "account/second_factor.h"
#include "account/session_keys.h"
#include "account/sign_in.h"
#include "account/sign_out.h"
#include "account/user_api.h"
#include "account/web_launch.h"
#include "meeting/meetings.h"
#include "meeting/notices.h"
#include "platform/text.h"

class INVWebServiceUserAPI : public virtual IAbuseReport,
                             public virtual IAccountInfo,
                             public virtual IAccountLookup,
                             public virtual IBuddyInvitation,
                             public virtual ICaptcha,
                             public virtual ICertificateRequest,
                             public virtual IChatTokens,
                             public virtual IContactSearch,
                             public virtual ICountryCodes,
                             public virtual ILocationAndStorage,
                             public virtual INavigation,
                             public virtual IMeetingNotices,
                             public virtual IMeetingUsers,
                             public virtual IOAuth,
                             public virtual IPasswords,
                             public virtual IPhoneBinding,
                             public virtual IPicture,
                             public virtual IPresence,
                             public virtual IProfile,
                             public virtual IProfileEdits,
                             public virtual IQrCodes,
                             public virtual IQuroActionLaunchWebAPI,
                             public virtual ISecondFactor,
                             public virtual ISessionKeys,
                             public virtual ISignIn,
                             public virtual ISignOut,
                             public virtual IUserApi {
 public:
  virtual ~INVWebServiceUserAPI() = default;

  IQuroActionLaunchWebAPI* GetActionLaunchWebAPI() { return this; }

  /// Nothing comes of it.
  virtual void SetExtraWebURLs(const std::vector<Welm::CStringT>& urls) = 0;

  /// Not 0: requests go to the account's own fixed web server.
  virtual void SetUseStoredServerURL(int32_t flag) = 0;
  virtual int32_t GetNetworkFlag() = 0;  // the same flag
};
