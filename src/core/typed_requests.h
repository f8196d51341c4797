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
  /// `m_result` says how the transfer ended. The owner hears of it afterwards, unless the request
  /// has been parked here.
  virtual void ReadReply(BaseRequest& typed, Reply& reply) = 0;
  /// Its owner has cancelled it. One that waits here goes back to him.
  virtual BaseRequest* Forget(const Welm::CStringT& /*requestId*/) { return nullptr; }
};

class TypedRequests {
 public:
  explicit TypedRequests(HubCore& core) : m_core(core) {}

  /// The rows must outlive the module's work. No id may be known twice.
  void Add(std::span<const TypedRow> rows);
  void Add(int32_t first, int32_t last, TypedRequestService& service);

  /// Null for an id that nobody knows.
  RequestPtr Build(BaseRequest& typed);
  /// Reads the reply and tells the owner, who may delete the request then.
  void Complete(BaseRequest& typed, Reply& reply);
  BaseRequest* Forget(const Welm::CStringT& requestId);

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
