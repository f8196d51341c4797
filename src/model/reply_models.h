// Meetings and profiles as replies bring them.
#pragma once

#include "httprequest/web_addresses.h"
#include "shared_models.h"

namespace com::norvane::webapp::proto {
class MeetingProto;
class Response;
}  // namespace com::norvane::webapp::proto
class CNVUserProfile;

/// `hub` must outlive it.
MeetingItemPtr ReadItem(NV_webservice::httprequest::IWebAddresses& hub,
                        const com::norvane::webapp::proto::MeetingProto& meeting);

/// That of the reply. Null without one.
MeetingItemPtr MakeItem(NV_webservice::httprequest::IWebAddresses& hub,
                        const com::norvane::webapp::proto::Response& reply);
std::shared_ptr<CNVUserProfile> MakeProfile(const com::norvane::webapp::proto::Response& reply);
