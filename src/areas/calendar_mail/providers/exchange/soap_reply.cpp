#include "areas/calendar_mail/providers/exchange/soap_reply.h"

#include "platform/numbers.h"

using Text = Welm::CStringT;

namespace {

const XmlElement* Next(const XmlElement* element, std::string_view name) {
  while (element && element->Name() != name) element = element->NextSiblingElement();
  return element;
}

}  // namespace

const XmlElement* Find(const XmlElement* from, std::string_view path) {
  const size_t slash = path.find('/');
  const XmlElement* const child =
      from ? Next(from->FirstChildElement(), path.substr(0, slash)) : nullptr;
  return slash == path.npos ? child : Find(child, path.substr(slash + 1));
}

std::vector<const XmlElement*> FindAll(const XmlElement* from, std::string_view path) {
  const std::string_view name = path.substr(path.rfind('/') + 1);
  std::vector<const XmlElement*> all;
  for (const XmlElement* element = Find(from, path); element;
       element = Next(element->NextSiblingElement(), name)) {
    all.push_back(element);
  }
  return all;
}

Text TextOf(const XmlElement* element) {
  const char* const text = element ? element->GetText() : nullptr;
  return text ? text : "";
}

Text AttributeOf(const XmlElement* element, const char* name) {
  const char* const text = element ? element->Attribute(name) : nullptr;
  return text ? text : "";
}

SoapReply::SoapReply(std::string_view text) : m_document(true, tinyxml2::PRESERVE_WHITESPACE) {
  m_document.Parse(text.data(), text.size());
}

const XmlElement* SoapReply::Part(const char* name) const {
  for (const char* const prefix : {"s:", "soap:", "soap11:"}) {
    if (const XmlElement* part = Find(m_document.RootElement(), Text(prefix) + name)) return part;
  }
  return nullptr;
}

const XmlElement* SoapReply::Answers(const char* operation) const {
  return Find(Part("Body"), Text("m:") + operation + "Response/m:ResponseMessages");
}

const XmlElement* SoapReply::Answer(const char* operation) const {
  return Find(Answers(operation), Text("m:") + operation + "ResponseMessage");
}

const XmlElement* SoapReply::Fault() const {
  const XmlElement* const fault = Find(Part("Body"), "s:Fault");
  return fault ? fault : Find(Part("Body"), "soap11:Fault");
}

ExchangeVersion SoapReply::ServerVersion() const {
  const XmlElement* info = Find(Part("Header"), "h:ServerVersionInfo");
  if (!info) info = Find(Part("Header"), "t:ServerVersionInfo");
  ExchangeVersion version;
  if (Welm::StringToInt(AttributeOf(info, "MajorVersion"), version.major)) {
    Welm::StringToInt(AttributeOf(info, "MinorVersion"), version.minor);
  }
  return version;
}
