#include "requests/shared_parts.h"

#include <gtest/gtest.h>
#include <response.pb.h>

TEST(SharedParts, AddTheCertificatesOfRoomSystems) {
  com::norvane::webapp::proto::Response reply;
  for (const char* const text : {"AQI=", "", "no Base64"}) {
    reply.mutable_qhbypasscertificate()->add_certificate(text);
  }
  std::vector<Welm::CStringT> certificates = {"known"};
  GetQHBypassCertificates(certificates, reply);
  EXPECT_EQ(certificates, (std::vector<Welm::CStringT>{"known", "\1\2"}));
}

TEST(SharedParts, SignNothingThatOthersMayRead) {
  using namespace NV_webservice::httprequest;
  for (const auto& [url, isSigned] :
       {std::pair("https://a.test/", true), {"http://a.test/", false}}) {
    CHttpRequest request(888, url, kPost);
    AddIMKeyHeaders(request, {}, {"secret", "5", "conf/notify"});
    EXPECT_EQ(std::ranges::count(request.GetRequestInfo().headers, "QM-IMS", &HttpHeaderItem::name),
              isSigned)
        << url;
  }
}
