// Logs on their way to the maker. None is lost, whatever the disk does.
#include <openssl/crypto.h>
#include <openssl/ec.h>
#include <openssl/evp.h>
#include <response.pb.h>

#include <filesystem>

#include "areas/client/log_uploads.h"
#include "crypto/encodings.h"
#include "httprequest/gunzip_file.h"
#include "platform/files.h"
#include "platform/log.h"
#include "qWebService/client_log_queue.h"
#include "requests/log_files.h"
#include "tests/support/bad_disk.h"
#include "tests/support/file_server.h"
#include "tests/support/served_hub.h"

namespace fs = std::filesystem;
using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::MatchesRegex;

namespace {

struct LogHost : RecordingHost {
  using Text = Welm::CStringT;
  void NotifyLocalAddressChanged(const Text&, const Text&) override {}
  void OnSendClientLogsDone(const Text& id, int32_t code) override {
    Note("OnSendClientLogsDone", code);
    if (arrived) arrived(id);
  }
  void OnSendFeedbackDone(const Text&, int32_t code) override { Note("OnSendFeedbackDone", code); }
  void OnSendReportInChannelDone(const Text&, int32_t code, const Text& body) override {
    Note("OnSendReportInChannelDone", code, body);
  }
  void OnRequestIssue(const Text&, int32_t issue, uint32_t code) override {
    Note("OnRequestIssue", issue, code);
  }
  std::function<void(const Text& id)> arrived;
};

std::string MessageWith(int32_t result) {
  com::norvane::webapp::proto::Response message;
  message.set_result(result);
  return message.SerializeAsString();
}

std::string PublicLogKey() {
  EVP_PKEY* const key = EVP_EC_gen("P-521");
  unsigned char* point = nullptr;
  const size_t length = EVP_PKEY_get1_encoded_public_key(key, &point);
  const std::string text = crypto::ToBase64({reinterpret_cast<char*>(point), length});
  OPENSSL_free(point);
  EVP_PKEY_free(key);
  return text;
}

/// What the worker has done comes back with the tick, as in the hub.
struct WorkerResults : HubService {
  void OnIdle(Welm::Time) override { Welm::QuroWorkerFactory::GetDefaultMessageLoop().Drain(); }
};

class Logs : public ServedHub<LogHost> {
 protected:
  Logs() {
    core.services.push_back(&results);
    Welm::HostData data = Welm::Host();
    data.logFolder = folder;
    Welm::StartHost(data);
    Welm::SetLogLevel(Welm::LogLevel::Info);
    SetKey("");
    core.services.push_back(&queue);
    core.user.logFilesServer = web.Url();
    web.On("/admin/uplog", {.body = "taken"});
    Welm::ResetLog();
    Welm::Log(Welm::LogLevel::Info, "a line");
  }

  void SetKey(const std::string& key) {
    Welm::SetDeploymentForTesting(
        R"({"log_upload": {"crash_mailbox": "c@x"}, "log": {"public_key":
        ")" +
        key + R"("}, "hosts": {"regional_log_files": "cn.example"}})");
  }
  static std::string Unpack(const std::string& path) {
    std::string bytes;
    EXPECT_TRUE(NV_webservice::httprequest::GunzipFile(path)) << path;
    Welm::ReadFile(path, bytes);
    return bytes;
  }
  /// Without the log that this process writes.
  std::vector<std::string> Names() {
    std::vector<std::string> names;
    for (const auto& file : fs::directory_iterator(folder)) {
      const std::string name = file.path().filename();
      if (name != "webservice.log") names.push_back(name);
    }
    return names;
  }
  std::string Put(const std::string& name, const std::string& bytes) {
    std::ofstream(folder + "/" + name) << bytes;
    return folder + "/" + name;
  }

  const std::string folder = m_folder / "logs", base = m_folder / "package";
  WorkerResults results;
  ClientLogQueue queue{core};
  ClientLogs logs{core};
};

/// A disk with room for so many writes.
struct FullDisk : BadDisk {
  FullDisk(const std::string& folder, int room) : BadDisk(folder), room(room) {}
  ssize_t Write(int fd, const char* bytes, size_t length) override {
    if (room-- > 0) return BadDisk::Write(fd, bytes, length);
    errno = ENOSPC;
    return -1;
  }
  int room;
};

}  // namespace

TEST_F(Logs, AFullDiskLosesNone) {
  std::string noise = "a line\n";
  for (uint32_t i = 0, x = 1; i < 40'000; ++i)
    noise += std::to_string(x = x * 1664525 + 1013904223);
  for (size_t at = 0; at < noise.size(); at += 1500) {
    Welm::Log(Welm::LogLevel::Info, std::string_view(noise).substr(at, 1500));
  }
  const std::string log = Welm::DumpLog(), source = Put("source", noise);
  int room = 0;
  for (bool isDone = false; !isDone; ++room) {
    FullDisk disk(m_folder.Path(), room);
    isDone = logs.PackageAllLogs(base, 0);
    EXPECT_EQ(fs::exists(base + ".zip"), isDone) << room;
    EXPECT_EQ(Welm::DumpLog() == log, !isDone) << room;
  }
  EXPECT_GT(room, 3);
  EXPECT_TRUE(Unpack(base + ".zip") == log);

  room = 0;
  for (bool isDone = false; !isDone; ++room) {
    FullDisk disk(m_folder.Path(), room);
    isDone = logs.ZipLogFile(source, 0, 0);
    EXPECT_EQ(fs::exists(source), !isDone) << room;
    EXPECT_EQ(fs::exists(source + ".zip"), isDone) << room;
  }
  EXPECT_TRUE(Unpack(source + ".zip") == noise);
  Welm::ResetLog();
  Welm::Log(Welm::LogLevel::Info, "a line");
  {
    FullDisk disk(m_folder.Path(), 0);
    EXPECT_FALSE(logs.DumpMemLogAndUpload({}, id));
  }
  EXPECT_THAT(Welm::DumpLog(), HasSubstr("a line"));
  EXPECT_THAT(Names(), ElementsAre("source.zip"));
}

TEST_F(Logs, APackageHoldsWhatWasAskedFor) {
  Welm::LogFrom(7, Welm::LogLevel::Info, "of seven");
  EXPECT_FALSE(logs.PackageModuleLogs({}, base, 1));
  EXPECT_FALSE(logs.PackageModuleLogs({9}, base, 1));
  EXPECT_FALSE(fs::exists(base + ".zip"));
  EXPECT_FALSE(logs.PackageModuleLogs({7}, base, 0));  // nobody can read it, so it stays
  const std::string package = Unpack(base + ".zip");
  EXPECT_THAT(package, HasSubstr("of seven"));
  EXPECT_THAT(package, testing::Not(HasSubstr("a line")));

  SetKey(PublicLogKey());
  EXPECT_TRUE(logs.PackageModuleLogs({7}, base, 0));
  EXPECT_TRUE(logs.PackageAllLogs(base, 1));
  EXPECT_TRUE(fs::exists(base + ".zip.zenc"));
  EXPECT_FALSE(fs::exists(base + ".zip"));
}

TEST_F(Logs, AFileGoesOnlyWhenItWasRead) {
  const std::string link = m_folder / "link", missing = m_folder / "missing";
  fs::create_symlink("/proc/self/mem", link);
  EXPECT_FALSE(logs.ZipLogFile(link, 0, 0));
  EXPECT_TRUE(fs::is_symlink(link));
  EXPECT_TRUE(logs.ZipLogFile(missing, 0, 0));
  EXPECT_EQ(Unpack(missing + ".zip"), "");
  EXPECT_TRUE(logs.ZipLogFile(Put("kept", "x"), 0, 1));
  EXPECT_TRUE(fs::exists(folder + "/kept"));
  EXPECT_FALSE(logs.ZipLogFile("", 0, 0));
}

TEST_F(Logs, MemoryLogsAreNamedAndSentWhenTheyMay) {
  EXPECT_FALSE(logs.DumpMemLogAndUpload({.name = "../n", .idNumber = 5}, id));
  EXPECT_THAT(Names(),
              ElementsAre(MatchesRegex(
                  R"(quro_memlog_\.\._n_5_[0-9]{8}-[0-9]{6}_[0-9]{2,}_JMF_macos_\.log\.zip)")));
  EXPECT_THAT(web.Requests(), IsEmpty());
  SetPolicy(22, "1");
  std::string start = "n", rest;
  for (int i = 0; i < 39; ++i) start += "\u65e5", rest += "\u65e5";  // 118 and 117 bytes
  ASSERT_TRUE(logs.DumpMemLogAndUpload({.kind = 1, .preferredName = start + rest}, id));
  EXPECT_THAT(Hear(), ElementsAre("OnSendClientLogsDone(0)"));
  EXPECT_THAT(web.Requests()[0].target, testing::EndsWith("&type=memlog"));
  EXPECT_THAT(web.Requests()[0].Fields()[0].file_name,
              MatchesRegex("quro_memlog_" + start + "__.*_Login_.*"));

  SetKey(PublicLogKey());
  const std::string phone = Put("phone.log", "of the phone");
  ASSERT_TRUE(logs.PackagePbxClientLog(phone, id, "t"));
  EXPECT_THAT(Hear(), ElementsAre("OnSendClientLogsDone(0)"));
  EXPECT_THAT(web.Requests()[1].Fields()[0].file_name,
              MatchesRegex("phone.log_t_.*_RCF_macos_.log.zip.zenc"));
  EXPECT_FALSE(fs::exists(phone));
  EXPECT_FALSE(logs.PackagePbxClientLog(phone, id, "t"));
}

TEST_F(Logs, FiveArriveOneAfterTheOther) {
  FileServer server;
  core.user.logFilesServer = server.Url("keep");
  std::vector<std::string> bytes, files;
  for (int i = 0; i < 7; ++i) {
    bytes.push_back(std::string(100'000, char('a' + i)) + "\r\n\0-" + std::to_string(i));
    files.push_back(
        Put("quro_memlog_" + std::to_string(i) + (i % 2 ? "_JMF_" : "_RCF_"), bytes[i]));
  }
  Put("quro_memlog_other", "stays");
  std::vector<Welm::CStringT> ids, arrived;
  host.arrived = [&](const Welm::CStringT& done) {
    EXPECT_THAT(server.Kept(), HasSubstr("\r\n\r\n" + bytes[arrived.size()] + "\r\n--"));
    arrived.push_back(done);
  };
  logs.UploadPendingMemLogs(ids, 0);
  EXPECT_EQ(Hear(5).size(), 5u);
  EXPECT_EQ(arrived, ids);
  for (int i = 0; i < 7; ++i) EXPECT_EQ(fs::exists(files[i]), i < 5) << i;
}

TEST_F(Logs, NoneGoesTwiceOrIsDeletedOnItsWay) {
  web.InTurn("/admin/uplog", {{.silent = true}, {.body = "taken"}});
  std::vector<std::string> files;
  for (int i = 0; i < 6; ++i)
    files.push_back(Put("quro_memlog_" + std::to_string(i) + "_JMF_", "x"));
  ASSERT_TRUE(logs.SendClientLogs("memlog", {files[5]}, id, ""));
  for (const size_t sent : {5, 0}) {
    std::vector<Welm::CStringT> ids;
    logs.UploadPendingMemLogs(ids, 0);
    EXPECT_EQ(ids.size(), sent);
  }
  for (const std::string& file : files) EXPECT_TRUE(fs::exists(file));
  ASSERT_TRUE(TickUntil([&] { return !web.Requests().empty(); }));
  core.hostClient->CancelRequest(id, 0);
  Hear(5);
  EXPECT_EQ(web.Requests().size(), 6u);
}

TEST_F(Logs, WhatIsJustBeingEncryptedStaysUntilItIsADayOld) {
  const std::string young = "quro_memlog_1_JMF_.zip.zenc.7.1.tmp", ofOthers = "report.2026.12.tmp";
  Put(young, "x");
  for (const std::string& name : {ofOthers, std::string("quro_memlog_1_JMF_.zip.zenc.7.2.tmp")}) {
    fs::last_write_time(Put(name, "x"), fs::file_time_type::clock::now() - std::chrono::hours(25));
  }
  std::vector<Welm::CStringT> ids;
  logs.UploadPendingMemLogs(ids, 0);
  EXPECT_THAT(ids, IsEmpty());
  Welm::StartHost(Welm::Host());
  EXPECT_THAT(Names(), testing::UnorderedElementsAre(young, ofOthers));
}

TEST_F(Logs, PackagesAreMadeWhileTheHostGoesOn) {
  SetPolicy(22, "1");
  const std::string phone = Put("phone.log", "of the phone");
  core.worker->Start();
  std::atomic<bool> mayPack = false;
  core.worker->Post([&] {
    while (!mayPack) std::this_thread::yield();
  });
  Welm::CStringT cancelled;
  ASSERT_TRUE(logs.PackagePbxClientLog(Put("a.log", "a"), cancelled, ""));
  core.hostClient->CancelRequest(cancelled, 0);
  host.arrived = [&](const Welm::CStringT& done) { EXPECT_NE(done, cancelled); };
  ASSERT_TRUE(logs.DumpMemLogAndUpload({}, id));
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(logs.PackagePbxClientLog(phone, id, ""));
  EXPECT_THAT(Names(), testing::UnorderedElementsAre("a.log", "phone.log"));
  mayPack = true;
  EXPECT_THAT(Hear(4), testing::Contains("OnSendClientLogsDone(0)").Times(2));
  EXPECT_FALSE(fs::exists(phone));
  EXPECT_EQ(Names().size(), 3u);

  Welm::Log(Welm::LogLevel::Info, "the last line");
  FullDisk disk(m_folder.Path(), 0);
  ASSERT_TRUE(logs.DumpMemLogAndUpload({}, id));
  EXPECT_THAT(Hear(2).back(), "OnSendClientLogsDone(5003)");
  EXPECT_THAT(Welm::DumpLog(), HasSubstr("the last line"));
  core.worker->Stop();
}

TEST_F(Logs, OfAFormerUserDoNotSayWhoseTheyAre) {
  core.session.SetMemo(kWebSessionMemo, "ann");
  for (int i = 0; i < 2; ++i) ASSERT_TRUE(logs.SendClientLogs("memlog", {}, id, ""));
  core.user = {};
  core.session.SetMemo(kWebSessionMemo, "bob");
  Hear(2);
  const auto uploads = web.Requests("/admin/uplog");
  ASSERT_EQ(uploads.size(), 2u);
  EXPECT_THAT(uploads[0].Header("Cookie"), HasSubstr("qak=ann;"));
  EXPECT_EQ(uploads[1].Header("Cookie"), "");
}

TEST_F(Logs, WhatMayNotGoStaysOrIsDeleted) {
  const std::string log = Put("quro_memlog_1_JMF_", "x");
  std::vector<Welm::CStringT> ids;
  logs.UploadPendingMemLogs(ids, 1);
  EXPECT_TRUE(fs::exists(log));
  logs.UploadPendingMemLogs(ids, 2);
  EXPECT_FALSE(fs::exists(log));
  EXPECT_THAT(ids, IsEmpty());
}

TEST_F(Logs, ACancelledUploadHoldsUpNobody) {
  web.InTurn("/admin/uplog", {{.silent = true}, {.body = "taken"}});
  Welm::CStringT first;
  ASSERT_TRUE(logs.SendClientLogs("memlog", {Put("a", "a")}, first, ""));
  ASSERT_TRUE(logs.SendClientLogs("foo", {Put("b", "b")}, id, ""));
  ASSERT_TRUE(TickUntil([&] { return web.Requests().size() == 1; }));
  core.hostClient->CancelRequest(first, 0);
  EXPECT_THAT(Hear(), ElementsAre("OnSendClientLogsDone(0)"));
  EXPECT_EQ(web.Requests()[1].Path() + "?cv=6.1%20%282%29", web.Requests()[1].target);
}

TEST_F(Logs, CrashReportsFeedbackAndReports) {
  ASSERT_TRUE(logs.SendClientLogs("crashdump", {Put("dump", "d")}, id, "what happened"));
  Hear();
  const ReceivedRequest crash = web.Requests()[0];
  for (const auto& [name, value] : {std::pair("file", "d"),
                                    {"from", "QuroClient"},
                                    {"to", "c@x"},
                                    {"subject", "Crash Report"},
                                    {"body", "what happened"}}) {
    EXPECT_EQ(crash.Field(name), value);
  }

  web.On("/feedback", {.status = 500});
  ASSERT_TRUE(logs.SendFeedback("good", id, 0, {{"k", "v"}}));
  EXPECT_THAT(Hear(2), ElementsAre("OnRequestIssue(4, 500)", "OnSendFeedbackDone(100000500)"));
  EXPECT_EQ(web.Requests("/feedback")[0].Field("k"), "v");

  for (const auto& [reply, hasArrived] : {std::pair(ScriptedReply{.status = 500}, false),
                                          {{.body = MessageWith(7)}, false},
                                          {{.body = MessageWith(0)}, true}}) {
    web.On("/feedback", reply);
    EXPECT_EQ(logs.SendFeedback("good", id, 1, {}), hasArrived);
  }

  EXPECT_FALSE(logs.SendReportInChannel({}, id));
  ASSERT_TRUE(logs.SendReportInChannel(
      {.type = "a&b", .attachments = {"", Put("att", "x")}, .tosInfo = "t"}, id));
  bool mayTakeLong = false;
  core.client->VisitRunningRequests(
      [&](const auto& report) { return mayTakeLong = report.GetConnectionPolicy().holdSend != 0; });
  EXPECT_TRUE(mayTakeLong) << "attachments may be large";
  EXPECT_THAT(Hear(), ElementsAre("OnSendReportInChannelDone(0, taken)"));
  EXPECT_EQ(web.Requests().back().target, "/admin/uplog?type=a%26b");
  EXPECT_EQ(web.Requests().back().Field("attachment"), "x");
  EXPECT_EQ(web.Requests().back().Field("tosInfo"), "t");
}

TEST_F(Logs, TheServerDependsOnTheRegion) {
  EXPECT_EQ(GetRegionalLogFilesURL(core.context), web.Url());
  Welm::HostData data = Welm::Host();
  data.switches["locale"] = "CN";
  Welm::StartHost(data);
  SetKey("");
  EXPECT_EQ(GetRegionalLogFilesURL(core.context), "https://cn.example");
}

TEST_F(Logs, CollectedRecordsAreTakenOnce) {
  core.events.Add(3, "x");
  std::vector<PendingLogRecord> records;
  logs.TakePendingLogRecords(records);
  ASSERT_EQ(records.size(), 1u);
  EXPECT_EQ(records[0].text, "x");
  logs.TakePendingLogRecords(records);
  EXPECT_THAT(records, IsEmpty());
}

TEST_F(Logs, NoReplyHurtsItsReader) {
  GiveRandomReplies({22, 25, 27, 29, 78});
}
