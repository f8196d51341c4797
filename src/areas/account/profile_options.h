// The reply to a question for options of the profile.
#pragma once

#include "areas/account/account.h"
#include "telemetry/quro_perfmetrics.h"

constexpr int32_t kProfileOptions = 68;
constexpr Welm::PerfEvent kProfileOptionsMeasure{
    .fetch = e_quro_perfmetrics_Perfmetrics_fetch_event_request_optionkeys};

void ReadProfileOptions(Account& account, Account::CHttpRequest& request, bool failed);
