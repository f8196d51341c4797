// Which URLs belong to the product, and whether texts that came with a URL may be used.
#pragma once

#include <cstdint>

#include "platform/text.h"

class IUrlParser;

class INVWebServiceDomainUtilInterface {
 public:
  virtual ~INVWebServiceDomainUtilInterface() = default;

  /// Null: this system has no domain utility.
  virtual void* QueryNetDomainUtil(void* first, void* second) = 0;

  /// The path loses its leading "/". A part that the URL doesn't have leaves its variable alone.
  virtual bool SplitURL(const Welm::CStringT& url, Welm::CStringT& scheme, Welm::CStringT& host,
                        Welm::CStringT& path, Welm::CStringT& query) = 0;
  virtual bool IsOwnDomainURL(const Welm::CStringT& url) = 0;

  enum InputKind : int32_t { kInputDomain = 1, kInputMeetingID, kInputBrowser, kInputLoginKind };
  /// Login kinds are numbers (see UserRecord_s), the others are texts.
  virtual bool CheckInputUrl(const Welm::CStringT& text, const int32_t* number, int32_t kind) = 0;

  virtual bool IsGovDomainURL(const Welm::CStringT& url) = 0;
  virtual bool IsGovDevDomainURL(const Welm::CStringT& url) = 0;
  virtual bool IsDevDomainURL(const Welm::CStringT& url) = 0;
  virtual bool IsRegionalDomainURL(const Welm::CStringT& url) = 0;
  virtual bool IsCommercialDomainURL(const Welm::CStringT& url) = 0;
  virtual bool IsURLInDomain(const Welm::CStringT& url, const Welm::CStringT& domain) = 0;

  /// The caller releases the parser.
  virtual bool CreateUrlParser(IUrlParser** parser) = 0;
};
