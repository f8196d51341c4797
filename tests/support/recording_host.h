// A host that writes down what the module tells it, one line for each call. Areas derive from it:
//
//   struct AccountHost : RecordingHost {
//     void OnLogout(const Welm::CStringT& id, int code) override { Note("OnLogout", id, code); }
//   };
//   EXPECT_THAT(host.TakeNotes(), ElementsAre("OnLogout(u1, 3)"));
#pragma once

#include <gtest/gtest.h>

#include <string>
#include <thread>
#include <utility>
#include <vector>

#include "tests/support/joined.h"
#include "web_service_host_app.h"
#include "web_service_sink.h"

class RecordingHost : public INVWebServiceSink, public INVWebServiceHostApp {
 public:
  /// What was noted since the last time.
  std::vector<std::string> TakeNotes() { return std::exchange(m_notes, {}); }
  const std::vector<std::string>& Notes() const { return m_notes; }

  void NotifyLocalAddressChanged(const Welm::CStringT& previous,
                                 const Welm::CStringT& now) override {
    Note("NotifyLocalAddressChanged", previous, now);
  }

 protected:
  /// Arguments are whatever a stream prints.
  template <class... Arguments>
  void Note(const char* call, const Arguments&... arguments) {
    EXPECT_EQ(std::this_thread::get_id(), m_thread) << call << " came on another thread";
    m_notes.push_back(call + ("(" + Joined(", ", arguments...)) + ")");
  }

 private:
  const std::thread::id m_thread = std::this_thread::get_id();
  std::vector<std::string> m_notes;
};
