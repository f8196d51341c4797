// Takes a URL apart or puts one together. A parser belongs to one thread at a time.
#pragma once

#include <cstdint>
#include <map>

#include "platform/text.h"
#include "ref_count.h"

using QueryParams = std::map<Welm::CStringT, Welm::CStringT>;

struct UrlParts {
  Welm::CStringT scheme;
  Welm::CStringT port;
  Welm::CStringT host;
  Welm::CStringT path;
  bool escapeQuery = false;
  QueryParams query;
};

/// Setters give libcurl's URL code, 0 for success. An empty URL closes the parser for good: setters
/// then give -1. Getters give texts as they stand in the URL, and an empty one for a missing part.
class IUrlParser : public tlb::ref_count_it {
 public:
  virtual int32_t SetURL(const Welm::CStringT& url) = 0;
  /// `flags` are libcurl's, CURLU_…
  virtual int32_t SetURLWithFlags(const Welm::CStringT& url, uint32_t flags) = 0;
  /// Changes the parts that aren't empty and appends the query's.
  virtual int32_t SetURLParts(const UrlParts& parts) = 0;
  virtual void Reset() = 0;

  virtual Welm::CStringT GetURL() = 0;
  virtual Welm::CStringT GetScheme() = 0;
  virtual Welm::CStringT GetUser() = 0;
  virtual Welm::CStringT GetPassword() = 0;
  virtual Welm::CStringT GetOptions() = 0;
  virtual Welm::CStringT GetHost() = 0;
  virtual Welm::CStringT GetPort() = 0;
  virtual Welm::CStringT GetPath() = 0;
  virtual Welm::CStringT GetQuery() = 0;
  /// The first of several values of one name counts. Without a query, `params` stays as it is.
  virtual void GetQueryParams(QueryParams& params) = 0;
  /// The same with decoded values. `plusAsSpace` also turns an encoded "+" into a blank.
  virtual void GetDecodedQueryParams(QueryParams& params, bool plusAsSpace) = 0;
  virtual Welm::CStringT GetFragment() = 0;
  virtual Welm::CStringT GetZoneID() = 0;

  /// Without an empty name or value.
  virtual void AddQueryParam(const Welm::CStringT& key, const Welm::CStringT& value,
                             bool escape) = 0;
};
