#include "catalogue/contacts.h"

#include <response.pb.h>

#include "areas/catalogue/catalogue.h"
#include "areas/catalogue/kept_body.h"
#include "platform/json.h"
#include "records/catalogue_proto.h"
#include "records/contacts_proto.h"
#include "requests/contact_search.h"
#include "requests/draft.h"
#include "requests/typed_row.h"
#include "serialize/record.h"
#include "web_service_host_app.h"

namespace {

using com::norvane::webapp::proto::Response;

// What the user has agreed to.

const Welm::CStringT& UserName(CNVWebServiceContext& context, Welm::CStringT& name) {
  if (name.empty() && context.m_pAppInstance) name = context.m_pAppInstance->GetUserText();
  return name;
}

Welm::CStringT HashedAddress(CNVWebServiceContext& context) {
  return context.m_pAppInstance ? context.m_pAppInstance->GetMacAddressHash() : Welm::CStringT();
}

Draft ToPrivacyService(CNVWebServiceContext& context, const BaseRequest& r, std::string_view path) {
  Draft draft = Post(context, context.GetNWSWebServerURL(r.m_typedRequestId), path);
  draft.Version();
  return draft;
}

RequestPtr CreateSetPrivacyStatusRequest(CNVWebServiceContext& context,
                                         SetPrivacyStatusRequest& r) {
  return ToPrivacyService(context, r, "setprivacystatus")
      .Needs(r.m_deviceId)
      .Param("deviceId", r.m_deviceId)
      .Param("userName", UserName(context, r.m_userName))
      .Param("hash_macaddress", HashedAddress(context))
      .Finish();
}

RequestPtr CreateJoinCnMeetingPrivacyRequest(CNVWebServiceContext& context,
                                             JoinCnMeetingPrivacyRequest& r) {
  return ToPrivacyService(context, r, "setjoincnmeetingprivacy")
      .Param("meetingNumber", r.m_meetingNumber)
      .Param("deviceId", r.m_deviceId)
      .Param("userName", UserName(context, r.m_userName))
      .Param("hash_macaddress", HashedAddress(context))
      .Finish();
}

RequestPtr CreateSaveUserDisclaimerRequest(CNVWebServiceContext& context,
                                           SaveUserDisclaimerRequest& r) {
  struct Feature {
    const char *name, *recordType;
  };
  constexpr Feature kFeatures[] = {{"login", ""},
                                   {"joinMeeting", ""},
                                   {"remoteControl", ""},
                                   {"recording", "host"},
                                   {"recording", "attendee"}};
  const bool isKnown = r.m_feature >= 0 && r.m_feature < std::ssize(kFeatures);
  const Feature feature = isKnown ? kFeatures[r.m_feature] : Feature{"", ""};
  return ToPrivacyService(context, r, "saveUserDisclaimer")
      .Param("meetingNumber", r.m_meetingNumber)
      .Param("meetingId", r.m_meetingId)
      .Param("deviceId", r.m_deviceId)
      .Param("userName", UserName(context, r.m_userName))
      .Param("feature", feature.name)
      .Param("acceptRecordType", feature.recordType)
      .Param("status", r.m_status)
      .Finish();
}

// Contacts.

RequestPtr CreatePersonalContactRequest(CNVWebServiceContext& context, PersonalContactRequest& r) {
  const bool isChange = !r.m_contactId.empty();
  Draft draft =
      Post(context, context.GetWebServerURL(),
           isChange ? "client/user/personalContact/update" : "client/user/personalContact/add");
  draft.Param("phoneNumber", r.m_phoneNumber).Param("phoneType", r.m_phoneType);
  if (isChange) return draft.Param("id", r.m_contactId).Finish();
  return draft.Param("name", r.m_name)
      .Param("email", r.m_email)
      .Param("company", r.m_company)
      .Finish();
}

int32_t ReadPersonalContact(PersonalContactRequest& r, const Json::Value& reply) {
  Json::Value result;
  Welm::Take(reply, {{"status", r.m_status},
                     {"errorCode", r.m_errorCode},
                     {"errorMessage", r.m_errorMessage},
                     {"result", result}});
  if (result.isBool()) r.m_hasSucceeded = result.asBool();
  if (!result.isObject()) return 0;
  for (const char* name : {"groupName", "jid", "groupId"}) {
    if (result[name].isString()) r.m_contact[name] = result[name].asString();
  }
  return 0;
}

/// Searches for people and rooms tell the server who searches.
Draft ToContactSearch(HubCore& core, std::string_view path, const Welm::CStringT& productName) {
  Json::Value origin;
  if (!productName.empty()) origin["clientProductName"] = productName;
  origin["clientOsName"] = "mac";
  Draft draft = Post(core.context, core.GetAccountServerURL(), path);
  draft.Param("clientTrackingParams", Welm::CStringT(Welm::WriteJson(origin)));
  return draft;
}

/// The service wants two slashes.
RequestPtr CreateBatchContactQueryRequest(HubCore& core, BatchSearchContactsRequest& r) {
  return ToContactSearch(core, "//im/batch/contact/exact_query", r.m_productName)
      .Needs(r.m_conditions)
      .Needs(r.m_productName)
      .Param("conditions", r.m_conditions)
      .Param("conditionType", r.m_conditionType)
      .Param("contactTypes", r.m_contactTypes)
      .Param("options", r.m_options)
      .Finish();
}

RequestPtr CreateContactQueryRequest(HubCore& core, WebContactSearchRequest& r) {
  return ToContactSearch(core, "im/contact/query", r.m_productName)
      .Needs(r.m_key)
      .RefuseIf(IsTooShortOrLong(core.context, r.m_key))
      .Version()
      .Param("key", r.m_key)
      .Param("phoneNumber", r.m_key)
      .Param("contactType", r.m_contactType)
      .Param("jmt", r.m_jmt ? "true" : "")
      .Param("externalFlag", r.m_isExternal ? "true" : "")
      .Finish();
}

template <class Request>
void ReadContacts(Request& r, const Response& reply) {
  Append(reply.contacts().contacts(), r.m_contacts);
}

RequestPtr CreateRoomContactQueryRequest(HubCore& core, QHContactSearchRequest& r) {
  return ToContactSearch(core, "im/qh/query", r.m_productName)
      .Needs(r.m_searchKey)
      .Needs(r.m_productName)
      .Param("searchKey", r.m_searchKey)
      .Finish();
}

void ReadRoomContacts(QHContactSearchRequest& r, const Response& reply) {
  Append(reply.qhcontactlist().qhcontacts(), r.m_contacts);
}

RequestPtr CreateSpotsUserInfoRequest(CNVWebServiceContext& context, SpotsUserInfoRequest& r) {
  return Get(context, r.m_serverUrl, "getuserinfo")
      .Query("property", "spots")
      .TrackingHeader()
      .HeaderLine("Content-Type: application/json")
      .Header("user", r.m_user)
      .Header("level", r.m_level)
      .Finish();
}

// Notices of the product to its users.

RequestPtr CreateMarketNoticeBannerRequest(CNVWebServiceContext& context,
                                           MarketNoticeBannerRequest& r) {
  return Post(context, "marketnotice/client/banner")
      .Version()
      .HeaderIfSet("countryCode", r.m_countryCode)
      .Finish();
}

void ReadBanner(MarketNoticeBannerRequest& r, const Response& reply) {
  FromProtoToData(reply.clientmarketingbanner(), r.m_banner);
}

RequestPtr CreateMarketNoticeBannerCloseRequest(CNVWebServiceContext& context,
                                                MarketNoticeBannerCloseRequest& r) {
  Draft draft = Post(context, "marketnotice/client/banner/close");
  draft.Query("id", AsGiven(r.m_noticeId));
  if (!r.m_noticeType.empty()) draft.Query("type", r.m_noticeType);
  return draft.Version().Finish();
}

RequestPtr CreateMarketNoticeDialogRequest(CNVWebServiceContext& context,
                                           MarketNoticeDialogRequest& r) {
  return Post(context, "marketnotice/client/dialog")
      .Version()
      .HeaderIfSet("countryCode", r.m_countryCode)
      .HeaderIfSet("dialogType", r.m_dialogType)
      .Finish();
}

void ReadDialog(MarketNoticeDialogRequest& r, const Response& reply) {
  if (reply.has_clientmarketingdialog()) {
    FromProtoToData(reply.clientmarketingdialog(), r.m_dialog);
  }
}

constexpr TypedRow kRows[] = {
    Row<CreateSetPrivacyStatusRequest>(50),
    Row<CreateJoinCnMeetingPrivacyRequest>(54),
    Row<CreateSaveUserDisclaimerRequest>(55),
    Row<CreatePersonalContactRequest>(77, FromJson<ReadPersonalContact, kOnlyAfterSuccess>),
    Row<CreateBatchContactQueryRequest>(80, FromMessage<ReadContacts<BatchSearchContactsRequest>>),
    Row<CreateRoomContactQueryRequest>(81, FromMessage<ReadRoomContacts>),
    Row<CreateSpotsUserInfoRequest>(
        82, FromReply<KeepBody<&SpotsUserInfoRequest::m_reply, EmptyBody::IsUnusable>>),
    Row<CreateContactQueryRequest>(84, FromMessage<ReadContacts<WebContactSearchRequest>>),
    Row<CreateMarketNoticeBannerRequest>(222, FromMessage<ReadBanner>),
    Row<CreateMarketNoticeBannerCloseRequest>(223),
    Row<CreateMarketNoticeDialogRequest>(225, FromMessage<ReadDialog>),
};

}  // namespace

const std::span<const TypedRow> g_contactRequests = kRows;
