// A typed request of the module's own, whose result comes to a function.
//
//   auto request = std::make_unique<CallBack<TokenRequest>>([this](auto& r) { Take(r.m_token); });
#pragma once

#include <functional>

#include "base_request.h"

template <class Request>
class CallBack : public Request {
 public:
  explicit CallBack(std::function<void(Request&)> done) : m_done(std::move(done)) {}

  void OnRequestDone() override { m_done(*this); }

 private:
  const std::function<void(Request&)> m_done;
};
