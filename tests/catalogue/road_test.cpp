// Typed requests on their whole way: through the client, a server, and an expired session.
#include <gtest/gtest.h>
#include <response.pb.h>

#include <fstream>

#include "areas/catalogue/catalogue.h"
#include "catalogue/files.h"
#include "catalogue/tokens.h"
#include "core/call_back.h"
#include "tests/support/file_server.h"
#include "tests/support/road.h"
#include "tests/support/test_clock.h"
#include "tests/support/web_service.h"
#include "web_service_host_app.h"

namespace {

struct Catalogue : Road {
  Catalogue() { AddCatalogue(core.typedRequests); }
};

TEST_F(Catalogue, EachOwnerHearsOnceWhenTheSessionHasExpired) {
  constexpr int kRequests = 200;
  constexpr int32_t kNewSessionWanted = 201;
  const TestClock clock(Welm::Time::Now());  // none is given up because the machine is busy
  WebService web;
  web.On("/ews_token/get", [](const ReceivedRequest& request) {
    com::norvane::webapp::proto::Response reply;
    const bool isNew = request.Header("Cookie").find("qak=new") != std::string::npos;
    reply.set_result(isNew ? 0 : kNewSessionWanted);
    return ScriptedReply{.body = reply.SerializeAsString()};
  });
  core.context.SetWebServer(web.Url());
  core.session.SetMemo(kWebSessionMemo, "old");
  int renewals = 0;
  core.EmitRequestToRefreshSessionID = [&] { return ++renewals > 0; };

  int told[kRequests] = {}, done = 0, good = 0;
  std::vector<std::unique_ptr<EwsTokenRequest>> requests;
  for (int i = 0; i < kRequests; ++i) {
    requests.push_back(std::make_unique<CallBack<EwsTokenRequest>>([&, i](auto& r) {
      ++told[i];
      ++done;
      good += r.m_result == 0;
    }));
    ASSERT_TRUE(core.client->SendTypedRequest(requests.back().get(), 0));
  }
  const auto isParked = [](const auto& r) { return r->m_flags & BaseRequest::kRequestParked; };
  TickUntil([&] { return std::ranges::all_of(requests, isParked); });
  EXPECT_EQ(renewals, 1);
  EXPECT_EQ(done, 0);

  // Some give up while they wait: told at once, or taken back without a word.
  for (int i = 0; i < 10; ++i) core.client->CancelTypedRequest(requests[i]->m_requestId, 1);
  EXPECT_EQ(core.client->CancelTypedRequest(requests[10]->m_requestId, 0), requests[10].get());
  EXPECT_EQ(done, 10);

  core.session.SetMemo(kWebSessionMemo, "new");
  TickUntil([&] { return done == kRequests - 1; });
  EXPECT_EQ(good, kRequests - 11);
  EXPECT_EQ(told[10], 0);
  EXPECT_EQ(std::ranges::count(told, 1), kRequests - 1);
  EXPECT_EQ(renewals, 1);
}

struct FilesApp : INVWebServiceHostApp {
  Welm::CStringT GetFileServerURL(int32_t, int32_t) override { return url; }
  Welm::CStringT url;
};

TEST_F(Catalogue, TwentyMegabytesArriveAsTheyAre) {
  FileServer files;
  FilesApp app;
  app.url = files.Url("keep/");
  core.context.m_pAppInstance = &app;
  std::string bytes(20'000'000, 0);
  for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = char(i * 31 + i / 251);

  bool isDone = false;
  CallBack<FileUploadRequest> upload([&](auto&) { isDone = true; });
  upload.m_localPath = "/home/u/My Report.pdf";
  upload.m_data = bytes.data();
  upload.m_dataLength = int64_t(bytes.size());
  ASSERT_TRUE(core.client->SendTypedRequest(&upload, 0));
  TickUntil([&] { return isDone; });
  EXPECT_EQ(upload.m_result, 0);
  ASSERT_EQ(upload.m_fileId, "kept");

  // The server has kept the form as it came, with the file as one of its parts.
  const std::string form = files.Kept();
  EXPECT_NE(form.find("filename=\"My Report.pdf\""), form.npos);
  EXPECT_NE(form.find("Content-Type: application/pdf\r\n\r\n" + bytes + "\r\n--"), form.npos);
  core.context.m_pAppInstance = nullptr;
}

TEST_F(Catalogue, ARequestStaysWithItsUser) {
  WebService web;
  com::norvane::webapp::proto::Response expired;
  expired.set_result(201);
  web.On("/ews_token/get", {.body = expired.SerializeAsString(), .delay_ms = 50});
  core.context.SetWebServer(web.Url());
  core.EmitRequestToRefreshSessionID = [] { return true; };
  core.session.SetMemo(kWebSessionMemo, "first");
  int done = 0;
  CallBack<EwsTokenRequest> request([&](auto&) { ++done; });
  ASSERT_TRUE(core.client->SendTypedRequest(&request, 0));
  core.user = {};
  core.session.SetMemo(kWebSessionMemo, "second");
  TickUntil([&] { return done == 1; });
  EXPECT_EQ(request.m_result, 201);
  EXPECT_EQ(web.Requests().size(), 1u);
}

}  // namespace
