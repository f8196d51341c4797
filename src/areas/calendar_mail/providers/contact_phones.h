// How providers name the kinds of phone numbers.
#pragma once

#include "calendar_mail/providers/contacts.h"

/// By the name that a provider gives to a number, such as "BusinessPhone2".
int32_t GetPhoneTypeOfName(std::string_view name);
/// Empty for a kind that nobody can choose for a new number.
Welm::CStringT GetPhoneNameOfType(int32_t type);
