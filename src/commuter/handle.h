// One stream of a transfer: a request whose libcurl handle moves one part of the file after the
// other.
#pragma once

#include <curl/curl.h>

#include <chrono>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace NV_webservice::httprequest {
class CHttpRequest;
}

namespace commuter {

class commuter_curlsession;

struct FormDeleter {
  void operator()(curl_mime* form) const { curl_mime_free(form); }
};
using FormPtr = std::unique_ptr<curl_mime, FormDeleter>;

/// Of "bytes 10-19/100"; both stay -1 when the reply has no such header.
struct ContentRange {
  int64_t begin = -1, total = -1;
};

class commuter_handle {
 public:
  using Clock = std::chrono::steady_clock;
  using CHttpRequest = NV_webservice::httprequest::CHttpRequest;
  enum State {
    kIdle,
    kRunning,  // in the multi handle
    kWaiting,  // until `due`
    kParked,   // until somebody has answered a proxy
    kGone,     // a second stream that the session does without from now on
  };

  /// Of the request that the session is for.
  commuter_handle(commuter_curlsession& session, CHttpRequest& request)
      : session(session), request(request) {}
  /// Of a second stream, whose request lives as long as the handle.
  commuter_handle(commuter_curlsession& session, std::unique_ptr<CHttpRequest> own);
  ~commuter_handle();

  CURL* Easy() const;
  bool IsBusy() const { return state == kRunning || state == kWaiting || state == kParked; }
  bool MayBeSent() const;
  void WaitFor(std::chrono::milliseconds time);

  // What the next attempt does, in place of what the request says.

  /// Both numbers stand for bytes; without a length the whole file is meant.
  void Load(int64_t offset, int64_t length);
  void SendJson(const std::string& url, const std::string& json);
  void SendForm(const std::string& url, FormPtr form, const std::vector<std::string>& headerLines);

  // What came back.

  long Status() const;
  /// Of a reply that isn't what was asked for.
  int32_t Refusal() const;
  std::string ReplyHeader(std::string_view name) const;
  ContentRange Range() const;
  /// By which another version of the file shows: the reply's tag, or else its date.
  std::string Validator() const;
  bool CameThroughTunnel() const;

  commuter_curlsession& session;
  CHttpRequest& request;
  const bool isSecond = false;
  State state = kIdle;
  Clock::time_point due;

 private:
  void Begin(const std::string& url);
  static size_t OnBody(char* bytes, size_t size, size_t count, void* handle);
  static int OnProgress(void* handle, curl_off_t, curl_off_t loaded, curl_off_t, curl_off_t sent);

  const std::unique_ptr<CHttpRequest> m_own;
  FormPtr m_form;
  curl_off_t m_moved = 0;
};

}  // namespace commuter
