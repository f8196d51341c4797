// Readers of what several replies around a sign-in carry.
#pragma once

#include "core/hub_core.h"
#include "records/sign_in.h"

namespace com::norvane::webapp::proto {
class HostMaximumDialinCountry;
}

/// By name, and by address where the names are the same.
void SortHosts(std::vector<AltHostInfo_s>& hosts);

void ApplyHostMaximumDialinCountry(
    const com::norvane::webapp::proto::HostMaximumDialinCountry& message,
    MaximumDialinCountryRecord& countries);

/// Brings the hosts into their order, and adds where their accounts may live.
void ReadHosts(const com::norvane::webapp::proto::Response& reply, LoginResultData& result);

/// Tells the sinks how the user reaches the platform for employees; also that he doesn't. Links to
/// it open in the client from now on.
void TellConnection(HubCore& hub, const Completions::CHttpRequest& request,
                    const com::norvane::webapp::proto::Response& reply);
