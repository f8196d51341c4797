// Nothing secret reaches the log.
#include "httprequest/transfer_log.h"

#include <gtest/gtest.h>

#include "platform/log.h"

using namespace NV_webservice::httprequest;

namespace {

TEST(TransferLog, EmailAddressesInPathsAreMasked) {
  const std::pair<const char*, const char*> cases[] = {
      {"https://h/u/a%40b.c/x", "https://h/u*****/x"},
      {"https://h/a@b.c", "https://h*****"},
      {"a@b.c", "*****"},
      {"https://h/plain", "https://h/plain"},
  };
  for (const auto& [url, masked] : cases) {
    Welm::CStringT text = url;
    MaskEmailInURL(text);
    EXPECT_EQ(text, masked);
  }
}

TEST(TransferLog, ParametersKeepTheirNamesOnly) {
  EXPECT_EQ(MaskURL("https://h/a?token=SECRET&b=SECRET#SECRET"), "https://h/a?token=*****&b=*****");
  EXPECT_EQ(MaskURL("https://h/a?SECRET"), "https://h/a?*****");
  EXPECT_EQ(MaskURL("https://h/a;jsessionid=SECRET/b;SECRET?c=SECRET"),
            "https://h/a;*****/b;*****?c=*****");
}

TEST(TransferLog, NoSecretGetsThroughTheTrace) {
  const std::pair<curl_infotype, const char*> messages[] = {
      {CURLINFO_HEADER_OUT,
       "POST /a?t=SECRET HTTP/1.1\r\nHost: h\r\nauthorization: Bearer SECRET\r\n"
       "Cookie: a=SECRET;b=SECRET;\r\nQM-CID: SECRET\r\n  folded SECRET\r\n\r\n"},
      {CURLINFO_HEADER_IN, "Location: https://h/b?code=SECRET\r\n"},
      {CURLINFO_HEADER_IN, "set-cookie: x=SECRET\r\n"},
      {CURLINFO_DATA_IN, "{\"password\": \"SECRET\"}"},
      {CURLINFO_DATA_OUT, "SECRET"},
      {CURLINFO_TEXT, "h2h3 [authorization: Bearer SECRET]"},
      {CURLINFO_TEXT, "[HTTP/2] [1] [cookie: a=[SECRET]]"},
      {CURLINFO_TEXT, "h2h3 [:path: /a?t=SECRET]"},
      {CURLINFO_TEXT, "[HTTP/2] [1] OPENED stream for https://h/a?t=SECRET"},
      {CURLINFO_TEXT, "Server auth using Basic with user 'SECRET'"},
      {CURLINFO_TEXT, "Server auth using Basic with user 'o'SECRET'"},
      {CURLINFO_TEXT, "Issue another request to this URL: 'https://h/?t=SECRET'"},
  };
  Welm::ResetLog();
  for (const auto& [kind, text] : messages) LogTransfer(nullptr, kind, text);
  const std::string log = Welm::DumpLog();
  EXPECT_EQ(log.find("SECRET"), log.npos) << log;
  EXPECT_NE(log.find("POST /a?t=***** HTTP/1.1 | Host: h | authorization: *****"), log.npos) << log;
  EXPECT_NE(log.find("DATA_OUT, bytes: 6"), log.npos);
}

TEST(TransferLog, ServersCanNotFloodItNorControlATerminal) {
  Welm::ResetLog();
  const std::string endless(1000, 'x');
  LogTransfer(nullptr, CURLINFO_HEADER_IN, "HTTP/1.1 200 \x1B[2J" + endless + "\r\n");
  LogTransfer(nullptr, CURLINFO_HEADER_IN, "Content-Type: \x1B[2J" + endless + "\r\n");
  const std::string log = Welm::DumpLog();
  EXPECT_EQ(log.find('\x1B'), log.npos) << log;
  EXPECT_EQ(log.find(std::string(100, 'x')), log.npos) << log;
  EXPECT_NE(log.find("HTTP/1.1 200 ?[2Jxxx"), log.npos) << log;
}

}  // namespace
