// What the generated conversions share: lists, options and the question whether a record is filled.
#pragma once

#include <google/protobuf/repeated_field.h>
#include <google/protobuf/repeated_ptr_field.h>

#include <algorithm>
#include <iterator>

#include "optional_field.h"
#include "serialize/how.h"
#include "serialize/logged.h"
#include "serialize/utf8.h"

template <class M>
using Repeated = google::protobuf::RepeatedPtrField<M>;
template <class N>
using Numbers = google::protobuf::RepeatedField<N>;
using Options = std::map<Welm::CStringT, Welm::CStringT>;

/// A text ends at its first zero byte.
inline std::string UpToZero(const std::string& text) {
  return Utf8(text.c_str());
}

/// Records that need certain members have an overload of their own, made from their list.
template <class T>
bool Filled(const T&) {
  return true;
}

inline void Append(const Repeated<std::string>& from, std::set<Welm::CStringT>& to) {
  for (const std::string& text : from) to.insert(text.c_str());
}

template <class N, class T>
void Append(const Numbers<N>& from, std::vector<T>& to) {
  to.insert(to.end(), from.begin(), from.end());
}

template <class N, class T>
void AppendIf(const Numbers<N>& from, std::vector<T>& to, auto wanted) {
  std::copy_if(from.begin(), from.end(), std::back_inserter(to), wanted);
}

template <class M, class T>
void Append(const Repeated<M>& from, std::vector<T>& to) {
  to.reserve(to.size() + from.size());
  ListLog log(from.size());
  for (const M& message : from) {
    log.Next();
    if constexpr (std::same_as<T, Welm::CStringT>) {
      to.push_back(message.c_str());  // a text ends at its first zero byte
    } else if constexpr (std::same_as<T, std::string>) {
      to.push_back(message);
    } else {
      FromProtoToData(message, to.emplace_back());
      if (!Filled(to.back())) to.pop_back();
    }
  }
}

/// Each element through one of the views that a list gives.
template <class View, class M, class T>
void AppendVia(const Repeated<M>& from, std::vector<T>& to) {
  for (const M& message : from) View::Read(message, to.emplace_back());
}

/// The first value of a key stays.
template <class M>
void Append(const Repeated<M>& from, Options& to) {
  for (const M& option : from) {
    if (option.has_key() && option.has_val())
      to.emplace(option.key().c_str(), option.val().c_str());
  }
}

template <class M>
void AppendLatest(const Repeated<M>& from, Options& to) {
  for (const M& option : from) {
    if (!option.key().empty() && !option.val().empty())
      to[option.key().c_str()] = option.val().c_str();
  }
}

inline void Put(const std::set<Welm::CStringT>& from, Repeated<std::string>* to, How) {
  for (const Welm::CStringT& text : from) *to->Add() = UpToZero(text);
}

template <class T, class N>
void Put(const std::vector<T>& from, Numbers<N>* to, How) {
  to->Add(from.begin(), from.end());
}

template <class T, class N>
void PutIf(const std::vector<T>& from, Numbers<N>* to, auto wanted) {
  for (T number : from) {
    if (wanted(number)) to->Add(number);
  }
}

template <class T, class M>
void Put(const std::vector<T>& from, Repeated<M>* to, How how) {
  for (const T& item : from) {
    if constexpr (std::same_as<T, Welm::CStringT>) {
      *to->Add() = UpToZero(item);
    } else if constexpr (std::same_as<T, std::string>) {
      *to->Add() = Utf8(item);
    } else if (Filled(item)) {
      FromDataToProto(item, *to->Add(), how);
    }
  }
}

template <class View, class T, class M>
void PutVia(const std::vector<T>& from, Repeated<M>* to, How how) {
  for (const T& item : from) View::Write(item, *to->Add(), how);
}

template <class M>
void Put(const Options& from, Repeated<M>* to, How) {
  for (const auto& [key, value] : from) {
    M& option = *to->Add();
    option.set_key(UpToZero(key));
    option.set_val(UpToZero(value));
  }
}
