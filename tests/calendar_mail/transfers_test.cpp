// Large messages and files on their whole way, to a web server of the ordinary kind.
#include <condition_variable>
#include <fstream>

#include "areas/calendar_mail/calendar_mail.h"
#include "qWebService/request_client_side.h"
#include "tests/support/file_server.h"
#include "tests/support/started_host.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"

namespace {

constexpr size_t kSize = 25'000'000;

template <class Record>
struct Asked : Record {
  using Record::Record;
  void OnRequestDone() override { ++answers; }
  int answers = 0;
};

class Transfers : public StartedHost {
 protected:
  Transfers() { side.AfterInit(); }
  ~Transfers() override { side.BeforeTerm(); }

  void TickUntil(const std::function<bool()>& holds) {
    for (int i = 0; i < 60'000 && !holds(); ++i) {
      side.OnIdle(Welm::Time::Now());
      std::this_thread::sleep_for(std::chrono::milliseconds(1));
    }
    ASSERT_TRUE(holds());
  }
  template <class Record>
  void Ask(Asked<Record>& record) {
    ASSERT_TRUE(core.client->SendTypedRequest(&record, 0));
    TickUntil([&] { return record.answers > 0; });
    EXPECT_EQ(record.answers, 1);
  }
  void SetMailServer(const std::string& url) {
    ServerDomainInfo domains;
    domains.emailDomain = url;
    core.context.SetDomainRecord(0, domains);
  }

  HubCore core;
  CalendarMail calendarMail{core};
  RequestClientSide side{core};
};

std::string SomeBytes() {
  std::string bytes(kSize, 0);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(i * 31 + i / 251);
  return bytes;
}

TEST_F(Transfers, AttachmentsArriveAsTheyAre) {
  FileServer files;
  Asked<CalendarAttachmentUploadRequest> upload(9637);
  upload.m_baseUrl = files.Url("keep");
  upload.m_calendarId = "c";
  upload.m_content = SomeBytes();
  Ask(upload);
  EXPECT_EQ(upload.m_result, 0);
  EXPECT_TRUE(files.Kept() == upload.m_content);

  const std::string folder = files.Files() / "qcalendar/v1/calendars/c/events/e/attachments";
  std::filesystem::create_directories(folder);
  std::ofstream(folder + "/a", std::ios::binary) << upload.m_content;
  Asked<CalendarAttachmentDownloadRequest> download(9638);
  download.m_baseUrl = files.Url("");
  download.m_calendarId = "c";
  download.m_eventId = "e";
  download.m_attachmentId = "a";
  download.m_downloadPath = m_folder / "attachment";
  std::ofstream(download.m_downloadPath) << "an older one";
  Ask(download);
  EXPECT_EQ(download.m_result, 0);
  std::ifstream file(download.m_downloadPath, std::ios::binary);
  EXPECT_TRUE(std::string(std::istreambuf_iterator<char>(file), {}) == upload.m_content);
}

/// Others are given up after 30 seconds.
TEST_F(Transfers, ASlowAttachmentMayTakeFortySeconds) {
  TestClock clock(Welm::Time::Now());
  std::mutex mutex;
  std::condition_variable changed;
  bool hasBegun = false, mayEnd = false;
  WebService web;
  web.On("", [&](const ReceivedRequest&) {
    std::unique_lock lock(mutex);
    hasBegun = true;
    changed.wait(lock, [&] { return mayEnd; });
    return ScriptedReply{.body = "slow"};
  });
  SetMailServer(web.Url());
  Asked<MailAttachmentRequest> download(12012);
  download.m_mailProvider = download.kOwnService;
  download.m_accessToken = "t";
  download.m_userId = download.m_messageId = download.m_attachmentId = "x";
  ASSERT_TRUE(core.client->SendTypedRequest(&download, 0));
  TickUntil([&] {
    const std::lock_guard lock(mutex);
    return hasBegun;
  });
  for (int second = 0; second < 40; ++second) {
    clock.Advance(Welm::TimeDelta::FromSeconds(1));
    side.OnIdle(clock.Now());
  }
  EXPECT_EQ(download.answers, 0);
  {
    const std::lock_guard lock(mutex);
    mayEnd = true;
  }
  changed.notify_all();
  TickUntil([&] { return download.answers > 0; });
  EXPECT_TRUE(download.m_success);
  EXPECT_EQ(download.m_responseBody, "slow");
}

/// The most memory that the process had at one time since the last call, in bytes.
size_t TakePeakOfMemory() {
  size_t kilobytes = 0;
  std::ifstream status("/proc/self/status");
  for (std::string line; std::getline(status, line);) {
    if (line.starts_with("VmHWM:")) kilobytes = std::stoul(line.substr(6));
  }
  std::ofstream("/proc/self/clear_refs") << 5;
  return kilobytes * 1024;
}

TEST_F(Transfers, ALargeMailIsHeldTwiceAtMost) {
#if defined(__SANITIZE_ADDRESS__) || defined(__SANITIZE_THREAD__)
  GTEST_SKIP() << "sanitizers need memory of their own";
#endif
  FileServer files;
  SetMailServer(files.Url("keep"));
  Asked<MailSendRequest> mail(12002);
  mail.m_mailProvider = mail.kOwnService;
  mail.m_userId = "u";
  mail.m_metadata = "{}";
  mail.m_rawMessage = "small";
  Ask(mail);  // from now on, everything is there that the first request needs
  mail.answers = 0;
  mail.m_rawMessage = SomeBytes();
  TakePeakOfMemory();
  const size_t before = TakePeakOfMemory();
  Ask(mail);
  const size_t needed = TakePeakOfMemory() - before;
  EXPECT_TRUE(mail.m_success);
  EXPECT_LE(needed, kSize * 5 / 2);
  RecordProperty("times_its_size", std::to_string(double(needed) / kSize));
  EXPECT_NE(files.Kept().find(mail.m_rawMessage), std::string::npos);
}

/// As all other texts for a server that may know the user.
TEST_F(Transfers, AMailFollowsNoRedirectToAStranger) {
  WebService web;
  const std::string stranger = "https://localhost:" + std::to_string(web.Port()) + "/stranger";
  web.On("", {.status = 307, .headers = {"Location: " + stranger}});
  web.On("/stranger", ScriptedReply{});
  SetMailServer(web.Url());
  Asked<MailSendRequest> mail(12002);
  mail.m_mailProvider = mail.kOwnService;
  mail.m_userId = "u";
  mail.m_metadata = "{}";
  mail.m_rawMessage = "for Bob alone";
  Ask(mail);
  EXPECT_FALSE(mail.m_success);
  EXPECT_EQ(web.Requests().size(), 1u);
}

TEST_F(Transfers, OfPiecesTellHowMuchHasArrived) {
  WebService web;
  web.On("/up", {.status = 308, .headers = {"Range: bytes=0-42"}});
  SetMailServer(web.Url());
  Asked<MailUploadRequest> piece(12031);
  piece.m_mailProvider = piece.kOwnService;
  piece.m_accessToken = "t";
  piece.m_uploadUrl = web.Url("/up");
  piece.m_chunk = "a piece";
  Ask(piece);
  EXPECT_TRUE(piece.m_success);
  EXPECT_THAT(piece.m_responseHeaders, testing::Contains("Range: bytes=0-42"));
}

/// Whoever is told, is told once; whoever takes his record back, never.
TEST_F(Transfers, CancelledRequestsEndOnce) {
  WebService web;
  web.On("", ScriptedReply{.silent = true});
  SetMailServer(web.Url());
  std::vector<std::unique_ptr<Asked<MailMessageRequest>>> mails;
  for (int i = 0; i < 20; ++i) {
    auto& mail = *mails.emplace_back(std::make_unique<Asked<MailMessageRequest>>(12024));
    mail.m_mailProvider = mail.kOwnService;
    mail.m_accessToken = "t";
    mail.m_userId = mail.m_messageId = "x";
    ASSERT_TRUE(core.client->SendTypedRequest(&mail, 0));
  }
  TickUntil([&] { return web.Requests().size() > 5; });
  for (size_t i = 0; i < mails.size(); ++i) {
    core.client->CancelTypedRequest(mails[i]->m_requestId, int32_t(i % 3));
    if (i % 3 == 0) mails[i].reset();
  }
  TickUntil([&] {
    return std::ranges::all_of(mails, [](const auto& mail) { return !mail || mail->answers; });
  });
  for (const auto& mail : mails) EXPECT_TRUE(!mail || mail->answers == 1);
}

}  // namespace
