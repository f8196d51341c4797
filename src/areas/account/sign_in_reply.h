#pragma once

#include "areas/account/account.h"

/// The request has signed somebody in, if the reply says so. Other sign-ins end, and nothing stays
/// of a user whose place he takes.
void BeginStay(Account& account, Account::CHttpRequest& request,
               const com::norvane::webapp::proto::Response& reply);

/// Who he is, if the reply says so.
void RememberUser(User& user, const com::norvane::webapp::proto::Response& reply);

/// Reads what a sign-in has brought, whatever way it took, and tells the sinks. True: it is on its
/// way again, with what the server has asked for.
bool ReadSignIn(Account& account, Account::CHttpRequest& request, bool failed);
