// Who knows a typed request: writes its HTTP request, and reads the reply into its record. Each
// area adds what it knows, in the constructor of its service:
//
//   core.typedRequests.Add(kMeetingRequests);     // rows, see typed_row.h
//   core.typedRequests.Add(6000, 7000, *this);    // all ids of a range
#pragma once

#include <map>
#include <memory>
#include <span>

#include "base_request.h"
#include "core/reply.h"

using RequestPtr = std::unique_ptr<NV_webservice::httprequest::CHttpRequest>;
struct HubCore;

/// What is known of one id; made by `Row`.
struct TypedRow {
  using Builder = RequestPtr(HubCore&, BaseRequest&);
  using Reader = void(HubCore&, BaseRequest&, Reply&);

  int32_t id;
  Builder* build;
  Reader* read;
};

class TypedRequestService {
 public:
  virtual ~TypedRequestService() = default;

  /// Also for one that is sent again. Null: nothing can be sent.
  virtual RequestPtr BuildRequest(BaseRequest& typed) = 0;
  /// `m_result` says how the transfer ended. The request ends with that, unless it is held here.
  virtual void ReadReply(BaseRequest& typed, Reply& reply) = 0;
  /// The client will stop, and forget what it has sent. It may be called again.
  virtual void BeforeTerm() {}
};

class TypedRequests {
 public:
  explicit TypedRequests(HubCore& core) : m_core(core) {}

  /// The rows must outlive the module's work. No id may be known twice.
  void Add(std::span<const TypedRow> rows);
  void Add(int32_t first, int32_t last, TypedRequestService& service);

  /// Null for an id that nobody knows.
  RequestPtr Build(BaseRequest& typed);
  void Read(BaseRequest& typed, Reply& reply);
  void BeforeTerm();

 private:
  struct Range {
    int32_t first;
    const TypedRow* row;  // or else
    TypedRequestService* service;
  };
  void Add(int32_t last, const Range& range);
  const Range* Find(int32_t id) const;

  HubCore& m_core;
  std::map<int32_t, Range> m_ranges;  // by their last id
};
