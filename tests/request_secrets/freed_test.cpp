// What a request leaves behind in memory that is given back.
#include <gtest/gtest.h>

#include "httprequest/http_request.h"
#include "tests/support/freed_memory.h"

using namespace NV_webservice::httprequest;

TEST(RequestSecrets, AreGoneWithTheRequest) {
  const Welm::CStringT secret = "the session key of a user, which is long";
  const Welm::CStringT header = "X-Key: " + secret;
  const auto send = [&] {
    CHttpRequest request(7, "https://127.0.0.1:1/a", kGet);
    request.AddCookie("qak", secret);
    request.AddHeader(header);
    request.AddBearerAuthorization(secret);
    request.PerformSync();
  };
  EXPECT_EQ(CountFreedWith(secret, send), 0);
}
