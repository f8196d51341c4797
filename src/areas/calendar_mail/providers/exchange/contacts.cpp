#include <algorithm>
#include <random>

#include "areas/calendar_mail/providers/contact_phones.h"
#include "areas/calendar_mail/providers/exchange/client.h"
#include "areas/calendar_mail/providers/exchange/soap_reply.h"
#include "platform/log.h"

using namespace NV_webservice::httprequest;
using Text = Welm::CStringT;
using Welm::Log;
using Welm::LogLevel;

namespace {

constexpr char kMessages[] = "http://schemas.microsoft.com/exchange/services/2006/messages";
constexpr int32_t kCreateContact = 194, kFindFolders = 197;  // types of requests
constexpr int32_t kServerError = 500, kServerBusy = 5036;

/// 0: there is a text to read.
int32_t CodeOfContacts(const Reply& reply) {
  if (reply.Status() == kServerError) return kServerError;
  if (reply.HasFailed()) return ResultCode::kNoReply;
  return reply.Status() == 200 && !reply.Body().empty() ? 0 : CodeOfTransfer(reply);
}

/// What the server lets nobody do too often at once.
bool IsBusy(const XmlElement* details, const char* reason) {
  const auto values = FindAll(details, "t:Value");
  return std::ranges::any_of(values, [reason](const XmlElement* v) { return TextOf(v) == reason; });
}

bool HasTooManyRequests(const SoapReply& soap) {
  return IsBusy(Find(soap.Fault(), "detail/t:MessageXml"), "MaxConcurrency");
}

int32_t Unreadable(const Reply& reply) {
  const int32_t code = CodeOfTransfer(reply);
  Log(LogLevel::Error, "[3REVA CQuroExchangeWebService] no contacts, result: ", code,
      ", reqid: ", reply.Id(), ", size: ", reply.Body().size());
  return code;
}

}  // namespace

Draft CQuroExchangeWebService::ContactMessage(int32_t type, const Markup& operation) {
  Draft draft = Post(m_core.context, m_account.ewsUrl, "", type);
  draft.RefuseIf(!m_contactsSink).Policy(ExchangePolicy()).Body(EwsMessage({}, operation), kXml);
  if (type == kFindFolders) draft.ReplyHeaders();
  return draft;
}

// Folders.

namespace {

std::vector<ThirdPartyContactFolder> ReadFolders(const XmlElement* list) {
  std::vector<ThirdPartyContactFolder> folders;
  Text parentId, parentKey;
  for (const XmlElement* element : FindAll(list, "t:ContactsFolder")) {
    const ThirdPartyContactFolder folder{.m_id = AttributeOf(Find(element, "t:FolderId"), "Id"),
                                         .m_displayName = TextOf(Find(element, "t:DisplayName")),
                                         .m_source = kExchangeContacts};
    const bool hasContacts = TextOf(Find(element, "t:FolderClass")) == "IPF.Contact";
    if (hasContacts && !folder.m_id.empty() && !folder.m_displayName.empty()) {
      folders.push_back(folder);
    }
    parentId = AttributeOf(Find(element, "t:ParentFolderId"), "Id");
    parentKey = AttributeOf(Find(element, "t:ParentFolderId"), "ChangeKey");
  }
  if (!parentId.empty() && !parentKey.empty()) {
    folders.insert(folders.begin(),
                   {.m_id = parentId, .m_displayName = "Contacts", .m_source = kExchangeContacts});
  }
  return folders;
}

}  // namespace

bool CQuroExchangeWebService::EWS_ListContactFolders(Text& id) {
  const Markup find = Xml(
      "<FindFolder xmlns='$' Traversal='Shallow'><FolderShape><t:BaseShape>Default</t:BaseShape>"
      "<t:AdditionalProperties><t:FieldURI FieldURI='folder:ParentFolderId'/>"
      "<t:FieldURI FieldURI='folder:FolderClass'/></t:AdditionalProperties></FolderShape>"
      "<ParentFolderIds><t:DistinguishedFolderId Id='contacts'/></ParentFolderIds></FindFolder>",
      kMessages);
  return Send(ContactMessage(kFindFolders, find), id, [this](Reply& reply) {
    std::vector<ThirdPartyContactFolder> folders;
    int32_t code = CodeOfContacts(reply);
    if (!code) {
      const SoapReply soap(TrimmedBody(reply));
      const XmlElement* const list = Find(soap.Answer("FindFolder"), "m:RootFolder/t:Folders");
      folders = ReadFolders(list);
      if (!list) code = Unreadable(reply);
    }
    if (m_contactsSink) m_contactsSink->OnListContactFolders(reply.Id(), code, folders);
  });
}

// The ids of a folder's contacts, page by page.

struct CQuroExchangeWebService::ContactPage {
  Text folderId;  // empty: the user's contacts themselves
  int32_t offset;
  bool isDelayed;
  int32_t account;
  Text id = {};  // of its first request, which the others keep
  int tries = 0;

  static constexpr int32_t kWholeFolder = -1;
  bool IsWhole() const { return offset == kWholeFolder; }
};

bool CQuroExchangeWebService::EWS_GetRequestForRetrieveContactsIds(Text& id, int32_t offset,
                                                                   const Text& folderId,
                                                                   bool delayed) {
  return AskForIds({folderId, offset, delayed, m_accountNumber}, id);
}

bool CQuroExchangeWebService::AskForIds(const ContactPage& page, Text& id) {
  constexpr int32_t kStep = 300, kSteps = 10;  // milliseconds; clients shall not come all at once
  const int32_t delay = page.isDelayed ? int32_t(std::random_device()() % kSteps) * kStep : 0;
  const Markup view = page.IsWhole()
                          ? Xml("<ContactsView MaxEntriesReturned='1000'/>")
                          : Xml("<IndexedPageItemView MaxEntriesReturned='1000' Offset='$' "
                                "BasePoint='Beginning'/>",
                                std::to_string(page.offset));
  const Markup folder = page.folderId.empty() ? Xml("<t:DistinguishedFolderId Id='contacts'/>")
                                              : Xml("<t:FolderId Id='$'/>", page.folderId);
  const Markup find =
      Xml("<FindItem xmlns='$' Traversal='Shallow'><ItemShape><t:BaseShape>IdOnly</t:BaseShape>"
          "</ItemShape>$<ParentFolderIds>$</ParentFolderIds></FindItem>",
          kMessages, view, folder);
  Draft draft = ContactMessage(192, find);
  draft.Id(page.id).After(delay);
  return Send(std::move(draft), id, [this, page](Reply& reply) { OnContactIds(page, reply); });
}

namespace {

/// Servers before 2010, and those that say so, know no pages.
bool KnowsNoPages(const SoapReply& soap) {
  const int32_t major = soap.ServerVersion().major;
  Text fault = TextOf(Find(soap.Fault(), "faultstring"));
  return (major > 0 && major < 14) ||
         (fault.Find("schema validation") >= 0 && fault.Find("invalid child element") >= 0);
}

bool HasTooManyConnections(const XmlElement* answer) {
  if (TextOf(Find(answer, "m:ResponseCode")) != "ErrorInternalServerError") return false;
  const Text message = TextOf(Find(answer, "m:MessageText"));
  return message.Find("Too many concurrent connections opened") >= 0 ||
         IsBusy(Find(answer, "m:MessageXml"), "ErrorTooManyObjectsOpened");
}

std::vector<ThirdPartyContactId> ReadIds(const XmlElement* folder) {
  std::vector<ThirdPartyContactId> ids;
  for (const XmlElement* contact : FindAll(folder, "t:Items/t:Contact")) {
    const XmlElement* const id = Find(contact, "t:ItemId");
    if (id) ids.push_back({AttributeOf(id, "Id"), AttributeOf(id, "ChangeKey"), kExchangeContacts});
  }
  return ids;
}

}  // namespace

void CQuroExchangeWebService::OnContactIds(const ContactPage& page, const Reply& reply) {
  constexpr size_t kAlmostFull = 999;
  constexpr int kMostTries = 5;
  const SoapReply soap(TrimmedBody(reply));
  const XmlElement* const answer = soap.Answer("FindItem");
  const XmlElement* const folder = Find(answer, "m:RootFolder");
  const bool isOfAnother = page.account != m_accountNumber;
  int32_t code = isOfAnother ? ResultCode::kNoReply : CodeOfContacts(reply);
  Log(LogLevel::Info, "[qp_common] ",
      "[3REVA CQuroExchangeWebService::RequestDoneFor_EWS_RetrieveContactsIds] result: ", code,
      ", reqid : ", reply.Id(), ", folderid : ", page.folderId, ", offset: ", page.offset);
  ContactPage again = page;
  again.id = reply.Id();
  Text id;

  if (code == kServerError && !page.IsWhole() && KnowsNoPages(soap)) {
    again.offset = ContactPage::kWholeFolder;
    if (AskForIds(again, id)) return;
  } else if ((code == kServerError && HasTooManyRequests(soap)) ||
             (!code && HasTooManyConnections(answer))) {
    again.isDelayed = true;
    if (++again.tries < kMostTries && AskForIds(again, id)) return;
    code = kServerBusy;
  }
  if (!code && !folder) code = Unreadable(reply);

  std::vector<ThirdPartyContactId> ids;
  bool isMoreComing = false;
  if (!code) {
    ids = ReadIds(folder);
    const Text isLast = AttributeOf(folder, "IncludesLastItemInRange");
    const bool hasMore = (!isLast.empty() && isLast != "true") || ids.size() >= kAlmostFull;
    if (hasMore && !ids.empty() && !page.IsWhole()) {
      const int32_t next = page.offset + int32_t(ids.size());
      isMoreComing = AskForIds({page.folderId, next, false, page.account}, id);
    }
  }
  if (m_contactsSink) {
    m_contactsSink->OnRetrieveContactsIds(
        reply.Id(), code, ids, page.folderId.empty() ? "Contacts" : page.folderId, isMoreComing);
  }
}

// The contacts themselves.

namespace {

ThirdPartyContact ReadContact(const XmlElement* element) {
  ThirdPartyContact contact;
  contact.m_id = AttributeOf(Find(element, "t:ItemId"), "Id");
  contact.m_changeKey = AttributeOf(Find(element, "t:ItemId"), "ChangeKey");
  contact.m_folderId = AttributeOf(Find(element, "t:ParentFolderId"), "Id");
  contact.m_firstName = TextOf(Find(element, "t:CompleteName/t:FirstName"));
  contact.m_lastName = TextOf(Find(element, "t:CompleteName/t:LastName"));
  contact.m_email = TextOf(Find(element, "t:EmailAddresses/t:Entry"));
  for (const XmlElement* entry : FindAll(element, "t:PhoneNumbers/t:Entry")) {
    Text number = TextOf(entry);
    std::erase_if(number, [](char c) { return strchr(" \t\r\n", c); });
    const int32_t type = GetPhoneTypeOfName(AttributeOf(entry, "Key"));
    if (type && !number.empty()) contact.m_phones.emplace(type, number);
  }
  return contact;
}

/// One contact that can't be had makes the whole list worthless.
int32_t ReadContacts(const SoapReply& soap, std::vector<ThirdPartyContact>& contacts) {
  for (const XmlElement* answer : FindAll(soap.Answers("GetItem"), "m:GetItemResponseMessage")) {
    if (AttributeOf(answer, "ResponseClass") == "Error") {
      Log(LogLevel::Error,
          "[3REVA - CQuroExchangeWebService::ParseEWSContactsData] ResponseClass is error, code: ",
          TextOf(Find(answer, "m:ResponseCode")));
      contacts.clear();
      return kServerBusy;
    }
    const XmlElement* const contact = Find(answer, "m:Items/t:Contact");
    if (contact) contacts.push_back(ReadContact(contact));
  }
  return 0;
}

}  // namespace

bool CQuroExchangeWebService::EWS_RetrieveAllContacts(Text& id,
                                                      const std::vector<ThirdPartyContactId>& ids,
                                                      const Text& folderId) {
  if (!m_sink || !m_contactsSink) {
    Log(LogLevel::Error,
        "[3REVA - CQuroExchangeWebService::EWS_RetrieveAllContacts] Please call INIT first!");
    return false;
  }
  Markup items;
  for (const ThirdPartyContactId& item : ids) items += EwsItemId(item.m_id, item.m_changeKey);
  const Markup get =
      Xml("<GetItem xmlns='$'><ItemShape><t:BaseShape>Default</t:BaseShape>"
          "<t:IncludeMimeContent>false</t:IncludeMimeContent><t:AdditionalProperties>"
          "<t:FieldURI FieldURI='item:ParentFolderId'/></t:AdditionalProperties></ItemShape>"
          "<ItemIds>$</ItemIds></GetItem>",
          kMessages, items);
  return Send(ContactMessage(193, get), id, [this, folderId](Reply& reply) {
    ThirdPartyContactList list{.m_source = kExchangeContacts};
    int32_t code = CodeOfContacts(reply);
    Log(LogLevel::Info,
        "[3REVA-CQuroExchangeWebService::RequestDoneFor_EWS_RetrieveAllContacts] result: ", code,
        ", reqid: ", reply.Id(), ", folderid: ", folderId);
    const SoapReply soap(TrimmedBody(reply));
    if (code == kServerError && HasTooManyRequests(soap)) code = kServerBusy;
    if (!code)
      code = soap.Answers("GetItem") ? ReadContacts(soap, list.m_contacts)  //
                                     : Unreadable(reply);
    if (!code && m_contactsSink) {
      m_contactsSink->OnNextPageToken(folderId, std::to_string(list.m_contacts.size()));
    }
    if (!m_contactsSink) return;  // the host may have left just now
    m_contactsSink->OnRetrieveAllContacts(reply.Id(), code, list, folderId);
  });
}

// Changes of contacts.

namespace {

struct Phone {
  Text key;  // empty for a type that Exchange doesn't know
  Text number;
};

/// Exchange takes one number at a time.
Phone FirstPhone(const ThirdPartyContact& contact) {
  constexpr const char* kKeys[] = {"HomeFax",     "BusinessFax",   "OtherTelephone",
                                   "MobilePhone", "BusinessPhone", "CompanyMainPhone",
                                   "HomePhone"};
  if (contact.m_phones.empty()) return {};
  const auto& [type, number] = *contact.m_phones.begin();
  return {type >= kHomeFax && type <= kHomePhone ? kKeys[type - kHomeFax] : "", number};
}

Markup PhoneEntry(const Phone& phone) {
  return Xml("<t:PhoneNumbers><t:Entry Key='$'>$</t:Entry></t:PhoneNumbers>", phone.key,
             phone.number);
}

}  // namespace

/// The reply only tells the contact's id and its change key.
void CQuroExchangeWebService::TellContact(const Reply& reply, const char* operation,
                                          ThirdPartyContact contact) {
  ThirdPartyContactList list{.m_source = kExchangeContacts};
  int32_t code = CodeOfContacts(reply) ? CodeOfTransfer(reply) : 0;
  Log(LogLevel::Info, "[qp_common] [3REVA CQuroExchangeWebService::RequestDoneFor_EWS_",
      reply.Request().m_type == kCreateContact ? "CreateContact" : "AddPhoneNumber",
      "] result: ", code, ", reqid: ", reply.Id(), ", folderid: ", contact.m_folderId);
  if (!code) {
    const SoapReply soap(TrimmedBody(reply));
    const XmlElement* const item = Find(soap.Answer(operation), "m:Items/t:Contact/t:ItemId");
    contact.m_id = AttributeOf(item, "Id");
    contact.m_changeKey = AttributeOf(item, "ChangeKey");
    if (item) {
      list.m_contacts.push_back(std::move(contact));
    } else {
      code = Unreadable(reply);
    }
  }
  if (m_contactsSink) m_contactsSink->OnContactChanged(reply.Id(), code, list);
}

bool CQuroExchangeWebService::EWS_CreateContact(Text& id, const ThirdPartyContact& contact) {
  const Phone phone = FirstPhone(contact);
  if (phone.key.empty() || phone.number.empty() || contact.m_folderId.empty()) return false;
  // Exchange wants the members in this order.
  const Markup create = Xml(
      "<CreateItem xmlns='$'><SavedItemFolderId><t:FolderId Id='$'/></SavedItemFolderId><Items>"
      "<t:Contact>$$$$</t:Contact></Items></CreateItem>",
      kMessages, contact.m_folderId, XmlIfSet("<t:GivenName>$</t:GivenName>", contact.m_firstName),
      XmlIfSet("<t:EmailAddresses><t:Entry Key='EmailAddress1'>$</t:Entry></t:EmailAddresses>",
               contact.m_email),
      PhoneEntry(phone), XmlIfSet("<t:Surname>$</t:Surname>", contact.m_lastName));
  return Send(ContactMessage(kCreateContact, create), id,
              [this, contact](Reply& reply) { TellContact(reply, "CreateItem", contact); });
}

bool CQuroExchangeWebService::EWS_AddPhoneNumber(Text& id, const ThirdPartyContact& contact) {
  const Phone phone = FirstPhone(contact);
  if (phone.key.empty() || phone.number.empty()) return false;
  if (contact.m_id.empty() || contact.m_changeKey.empty()) return false;
  const Markup update = Xml(
      "<UpdateItem xmlns='$' ConflictResolution='AlwaysOverwrite'><ItemChanges><t:ItemChange>$"
      "<t:Updates><t:SetItemField>"
      "<t:IndexedFieldURI FieldURI='contacts:PhoneNumber' FieldIndex='$'/><t:Contact>$</t:Contact>"
      "</t:SetItemField></t:Updates></t:ItemChange></ItemChanges></UpdateItem>",
      kMessages, EwsItemId(contact.m_id, contact.m_changeKey), phone.key, PhoneEntry(phone));
  return Send(ContactMessage(195, update), id,
              [this, contact](Reply& reply) { TellContact(reply, "UpdateItem", contact); });
}
