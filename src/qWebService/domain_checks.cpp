#include "qWebService/domain_checks.h"

#include "httprequest/url_parser.h"
#include "qWebService/input_checks.h"

namespace {

template <class Check, class Value>
bool Passes(const Value& value) {
  Check check;
  check.SetValue(value);
  return check.IsSafe();
}

}  // namespace

bool DomainChecks::CheckInputUrl(const Text& text, const int32_t* number, int32_t kind) {
  switch (kind) {
    case kInputDomain:
      return Passes<InputUrlDomainCheck>(text);
    case kInputMeetingID:
      return Passes<InputUrlMeetingIDCheck>(text);
    case kInputBrowser:
      return Passes<InputUrlBrowserCheck>(text);
    case kInputLoginKind:
      return number && Passes<InputUrlStypeCheck>(*number);
  }
  return false;
}

bool DomainChecks::CreateUrlParser(IUrlParser** parser) {
  if (!parser) return false;
  *parser = new NV_webservice::httprequest::UrlParser;
  (*parser)->add_ref();
  return true;
}
