// Log files that the server has taken are not sent again.
#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <fstream>

#include "httprequest/uploaded_logs.h"
#include "platform/deployment.h"
#include "platform/files.h"
#include "platform/host.h"
#include "tests/httprequest/engine.h"
#include "tests/support/temp_folder.h"
#include "tests/support/web_service.h"

namespace {

TEST(UploadedLogs, GetAnotherNameWhenTheServerHasTakenThem) {
  TempFolder folder;
  Welm::StartHost({.dataFolder = folder / "data", .logFolder = folder / "client_logs"});
  std::filesystem::create_directory(folder / "client_logs");
  Welm::SetDeploymentForTesting(
      R"({"log_upload": {"memory_log_prefix": "memory_", "log_prefixes": ["client_"]}})");
  WebService web;
  web.InTurn("/up", {{.body = "FAILED;"}, {.body = "SUCCESS;"}});
  Engine engine;

  const std::string logs = folder / "client_logs/";
  for (const char* name : {"client_1.log", "memory_1.log", "picture.png"}) {
    std::ofstream(logs + name) << "text";
  }
  for (const char* expected : {"client_1.log", "log_file_sent_1.log"}) {
    CHttpRequest request(7, web.Url("/up"), kPost);
    for (const char* name : {"client_1.log", "memory_1.log", "picture.png"}) {
      request.AddUploadFile(logs + name);
    }
    ASSERT_TRUE(engine.Run(request));
    EXPECT_TRUE(std::filesystem::exists(logs + expected)) << expected;
  }
  EXPECT_TRUE(std::filesystem::exists(logs + "memlog_file_sent_1.log"));
  EXPECT_TRUE(std::filesystem::exists(logs + "picture.png"));

  std::string history;
  EXPECT_TRUE(Welm::ReadFile(logs + "upload_history.txt", history));
  EXPECT_THAT(history, testing::HasSubstr(" " + logs + "client_1.log\r\n"));
  EXPECT_THAT(history, testing::Not(testing::HasSubstr("picture")));

  Welm::SetDeploymentForTesting(R"({"log_upload": {"log_prefixes": ["client_"]}})");
  MarkUploadedLogs({logs + "picture.png"});
  EXPECT_TRUE(std::filesystem::exists(logs + "picture.png"));
  Welm::SetDeploymentForTesting("{}");
  Welm::StartHost({});
}

}  // namespace
