// Who reads the reply of a classic request, by its type. Each area adds the types that it sends:
//
//   core.completions.Add(*this, {{13, &MeetingApi::RequestDoneForEndMeeting}, …});
#pragma once

#include <functional>
#include <initializer_list>
#include <map>
#include <type_traits>

#include "httprequest/http_request.h"

class Completions {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  /// `failed`: there is no reply.
  using Completion = std::function<void(CHttpRequest& request, bool failed)>;

  void Add(int32_t type, Completion completion) { m_rows[type] = std::move(completion); }

  template <class Owner>
  struct Row {
    int32_t type;
    void (Owner::*done)(CHttpRequest& request, bool failed);
  };
  template <class Owner>
  void Add(Owner& owner, std::initializer_list<Row<std::type_identity_t<Owner>>> rows) {
    for (const auto& row : rows) Add(row.type, std::bind_front(row.done, &owner));
  }

  /// False: nobody reads that type.
  bool Call(CHttpRequest& request, bool failed) const {
    const auto row = m_rows.find(request.m_type);
    if (row == m_rows.end()) return false;
    row->second(request, failed);
    return true;
  }

 private:
  std::map<int32_t, Completion> m_rows;
};
