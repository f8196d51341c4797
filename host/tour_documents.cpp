#include <cstdio>
#include <optional>

#include "host/tour.h"
#include "web_service_host_app.h"

namespace {

struct DocumentSink : IQuroCloudDocumentServiceSink {
  void OnShareExistedWhiteboard(const Text&, int32_t code) override { shared = code; }
  std::optional<int32_t> shared;
};

}  // namespace

void ShowDocuments(Tour& tour) {
  if (tour.service.empty()) return;
  INVWebServiceHostApp client;
  tour.api.SetAccountObject(&client);
  IQuroCloudDocumentService* const documents = tour.api.GetCloudDocumentService();
  Require(documents, "there is no service for documents");
  DocumentSink sink;
  documents->AddSink(&sink);

  Welm::CStringT id;
  const bool isShared = documents->ShareExistedWhiteboard({.meetingNum = "123 456",
                                                           .displayName = "Ann Lee",
                                                           .docId = "board",
                                                           .confId = "weekly",
                                                           .serverUrl = tour.service},
                                                          id) &&
                        tour.module.TickUntil([&] { return sink.shared.has_value(); });
  documents->RemoveSink(&sink);
  tour.api.SetAccountObject(nullptr);
  Require(isShared && *sink.shared == 0, "the whiteboard was not shared");
  printf("a whiteboard is shared in meeting 123 456\n");
}
