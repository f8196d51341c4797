#pragma once

#include "areas/account/account.h"

/// Reads what a sign-in has brought, whatever way it took, and tells the sinks. True: it is on its
/// way again, with what the server has asked for.
bool ReadSignIn(Account& account, Account::CHttpRequest& request, bool failed);
