// Who reads the reply of a classic request, by its type. Each area adds the types that it sends.
#pragma once

#include <functional>
#include <map>

#include "httprequest/http_request.h"

class Completions {
 public:
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  /// `failed`: there is no reply.
  using Completion = std::function<void(CHttpRequest& request, bool failed)>;

  void Add(int32_t type, Completion completion) { m_rows[type] = std::move(completion); }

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
