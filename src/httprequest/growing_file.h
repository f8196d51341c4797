// The file of a download while it grows, and how it gets the name that the request wants.
#pragma once

#include <string>
#include <utility>

#include "httprequest/body_sink.h"
#include "platform/text.h"

namespace NV_webservice::httprequest {

/// A path beside which files with further endings have room: a name that is too long for that gives
/// way to its hash.
std::string WithRoomForEndings(const std::string& path);

/// The name under which a download grows, beside its target. Two downloads to one place, as after a
/// double click, would else write into one file.
class GrowingName {
 public:
  /// "report.pdf.qmdownload", or a numbered one while another download has that.
  explicit GrowingName(const std::string& target);
  /// Only the plain name, by which a later run finds the file again; empty when it is taken.
  static GrowingName Plain(const std::string& target);

  GrowingName() = default;
  ~GrowingName();
  GrowingName(GrowingName&& other) noexcept : m_path(std::exchange(other.m_path, {})) {}
  GrowingName& operator=(GrowingName&& other) noexcept {
    std::swap(m_path, other.m_path);
    return *this;
  }

  const std::string& Path() const { return m_path; }

 private:
  std::string m_path;
};

/// Gives a file that is whole and synced its final form and name, which stands in the reply then.
bool PutInPlace(const std::string& grown, Welm::CStringT target, const HttpRequestInfo& info,
                const BodyEnd& end, HttpReply& reply);

}  // namespace NV_webservice::httprequest
