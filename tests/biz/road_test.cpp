// Business calls on their whole way: sessions that expire, agents that end, files that take long.
#include <gmock/gmock.h>
#include <response.pb.h>

#include "crypto/core/hashes.h"
#include "platform/files.h"
#include "qNet/web_request_agents.h"
#include "tests/biz/biz_fixture.h"
#include "tests/support/file_server.h"
#include "tests/support/test_clock.h"

namespace {

using testing::SizeIs;
template <class Record>
using Call = NV_webservice::Callbackable2<Record>;

std::string Result(int32_t code) {
  com::norvane::webapp::proto::Response reply;
  reply.set_result(code);
  return reply.SerializeAsString();
}

struct BizRoad : BizCalls {
  BizRoad() {
    agents.Connect(core.hostClient);
    agents.SetServices([this](std::weak_ptr<qWebRequestAgent> agent) {
      return std::make_shared<BizServices>(core, std::move(agent));
    });
  }
  ~BizRoad() override { agents.Disconnect(); }
  WebRequestAgents agents;
};

TEST_F(BizRoad, AnExpiredSessionIsRenewedBeforeTheCallerHears) {
  Welm::SetDeploymentForTesting(R"({"domains": {"service": ["127.0.0.1"]}})");
  core.session.SetMemo(kWebSessionMemo, "old");
  core.EmitRequestToRefreshSessionID = [&] {
    core.session.SetMemo(kWebSessionMemo, "new");
    return true;
  };
  com::norvane::webapp::proto::Response notice;
  notice.mutable_clientmarketingnoticev2()->add_notices();
  const std::string body = notice.SerializeAsString();
  web.InTurn("/marketnotice/client/notice/v2", {{.body = Result(201) + body}, {.body = body}});
  const auto call = std::make_shared<Call<qMarketNoticeV2RequestEntity>>([this](auto& r) {
    ++ends;
    EXPECT_EQ(r.m_resultCode, 0);
    EXPECT_THAT(r.m_notices, SizeIs(1));
  });
  call->m_domain = web.Url();
  ASSERT_TRUE(services.GetBizServicePT().MarketNoticeV2(call));
  TickUntil([&] { return ends > 0; });
  EXPECT_THAT(web.Requests(), SizeIs(2));
  EXPECT_EQ(ends, 1);
}

TEST_F(BizRoad, WhoeverCancelsACallWhileItsSessionIsRenewedHearsNoMoreOfIt) {
  Welm::SetDeploymentForTesting(R"({"domains": {"service": ["127.0.0.1"]}})");
  core.session.SetMemo(kWebSessionMemo, "old");
  core.EmitRequestToRefreshSessionID = [&] {
    core.hostClient->CancelRequestsByTag("window");
    core.session.SetMemo(kWebSessionMemo, "new");
    return true;
  };
  web.InTurn("/marketnotice/client/notice/v2", {{.body = Result(201)}, {.body = Result(0)}});
  auto call = std::make_shared<Call<qMarketNoticeV2RequestEntity>>([this](auto&) { ++ends; });
  call->m_domain = web.Url();
  call->m_tag = "window";
  ASSERT_TRUE(services.GetBizServicePT().MarketNoticeV2(call));
  TickUntil([&] { return call.use_count() == 1; });
  EXPECT_EQ(ends, 0);
}

TEST_F(BizRoad, CallsEndWithTheirAgent) {
  constexpr int kCalls = 201;
  web.On("", {.body = "{}", .delay_ms = 5});
  int told[3] = {};
  std::vector<IqWebServicePT*> faces;
  std::shared_ptr<qWebRequestAgent> kept[3];
  for (int i = 0; i < 3; ++i) {
    kept[i] = agents.GetWebRequestAgent("agent" + std::to_string(i));
    faces.push_back(&kept[i]->GetPTService());
  }
  const auto send = [&](int i) {
    const auto call =
        std::make_shared<Call<qHuddleExistsRequestEntity>>([&told, i](auto&) { ++told[i]; });
    call->m_qak = call->m_spotId = "x";
    return faces[i]->HuddleExists(call);
  };
  for (int n = 0; n < kCalls; ++n) ASSERT_TRUE(send(n % 3));
  kept[1]->CancelRequests(0);
  const int heard = told[1];
  TickUntil([&] { return told[0] + told[2] == kCalls - kCalls / 3; });
  EXPECT_EQ(told[1], heard);

  agents.ReleaseWebRequestAgent("agent1");
  const std::weak_ptr<qWebRequestAgent> gone = kept[1];
  BizServices orphaned(core, gone);
  kept[1].reset();
  EXPECT_TRUE(gone.expired());
  const auto late = std::make_shared<Call<qHuddleExistsRequestEntity>>([](auto&) {});
  late->m_qak = late->m_spotId = "x";
  EXPECT_FALSE(orphaned.GetBizServicePT().HuddleExists(late));
  EXPECT_TRUE(services.GetBizServicePT().HuddleExists(late));
}

TEST_F(BizRoad, FilesMayTakeTheirTime) {
  TestClock clock;
  FileServer files;
  std::string bytes(20'000'000, 0);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(i * 31 + i / 251);
  const std::string path = m_folder / "big.bin", copy = m_folder / "copy.bin";
  std::ofstream(path) << bytes;

  const auto up = std::make_shared<Call<qFileUploadingRequestEntity>>([this](auto& r) {
    ++ends;
    EXPECT_EQ(r.m_success, 1) << r.m_resultCode;
  });
  up->m_url = files.Url("keep/up");
  up->m_uploadFilePaths = {path};
  ASSERT_TRUE(services.GetBizServicePT().FileUploading(up));
  TickUntil([&] { return clock.Advance(Welm::TimeDelta::FromSeconds(1)), ends == 1; });
  const std::string form = files.Kept();
  EXPECT_NE(form.find("\r\n\r\n" + bytes + "\r\n--"), form.npos);

  web.On("/f", {.headers = {"Quro-File-SHA256: abc"}, .body = bytes});
  const auto down =
      std::make_shared<Call<qDownloadingFileRequestEntity>>([this](auto&) { ++ends; });
  down->m_url = "/f";
  down->m_downloadPath = copy;
  down->m_computeSha256 = true;
  ASSERT_TRUE(services.GetBizServicePT().DownloadingFile(down));
  TickUntil([&] { return clock.Advance(Welm::TimeDelta::FromSeconds(1)), ends == 2; });
  EXPECT_TRUE(down->m_downloadComplete);
  EXPECT_EQ(down->m_fileSha256, crypto::ToHex(crypto::Sha256(bytes)));
  EXPECT_EQ(down->m_expectedSha256, "abc");
  std::string arrived;
  ASSERT_TRUE(Welm::ReadFile(copy, arrived));
  EXPECT_EQ(arrived, bytes);

  web.On("/f", {.body = bytes, .break_after = 1000});
  ASSERT_TRUE(services.GetBizServicePT().DownloadingFile(down));
  TickUntil([&] { return ends == 3; });
  EXPECT_EQ(down->m_success, 0);

  web.On("/f", {.body = bytes});
  down->m_url = "f";
  ASSERT_TRUE(services.GetBizServicePT().DownloadingFile(down));
  TickUntil([&] { return ends == 4; });
  EXPECT_TRUE(down->m_downloadComplete) << "its place on the web server needs no slash";
  down->m_url = "";
  EXPECT_FALSE(services.GetBizServicePT().DownloadingFile(down));
}

}  // namespace
