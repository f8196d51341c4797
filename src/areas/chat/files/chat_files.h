// The files of chats as the servers list and find them, and who may see them.
#pragma once

#include "chat/chat_files_api.h"
#include "chat/chat_files_factory.h"
#include "core/hub_core.h"
#include "requests/draft.h"

class ChatFiles : public virtual INVWebServiceFileAPI, public virtual IChatFilesFactory {
 public:
  using Text = Welm::CStringT;

  explicit ChatFiles(HubCore& hub);

  // file_calls.cpp

  bool ListFileInfo(const CListFileInfoRequest& request, Text& requestId) override;
  bool ListFileByID(const CListFileByIDRequest& request, Text& requestId) override;
  bool ListFileAttach(const CListFileAttachRequest& request, Text& requestId) override;
  bool ShareFile(const CShareFileRequest& request, Text& requestId) override;
  bool ShareFiles(const CShareFilesRequest& request, Text& requestId) override;
  bool DuplicateFile(const CDuplicateFileRequest& request, Text& requestId) override;
  bool RenameFile(const RenameFileParams_s& params, Text& requestId) override;
  bool RefreshFiles(const CRefreshFilesRequest& request, Text& requestId) override;

  // searches.cpp

  bool SearchFileContent(const CSearchFileContentRequest& request, Text& requestId) override;
  bool SearchMessageContent(const CSearchMessageContentRequest& request, Text& requestId) override;

  Made<CSearchFileContentRequest> CreateSearchFileContentRequest(
      const CSearchFileContentRequest& r) override;
  Made<CSearchMessageContentRequest> CreateSearchMessageContentRequest(
      const CSearchMessageContentRequest& r) override;
  Made<CSearchFileContentResponse> CloneFileContentResponse(
      const CFileContentResponse& file) override;

  // What the host wants as an object of its own.

  Made<CListFileInfoRequest> CreateListFileInfoRequest(const CListFileInfoRequest& r) override {
    return std::make_unique<CListFileInfoRequest>(r);
  }
  Made<CListFileByIDRequest> CreateListFileByIDRequest(const CListFileByIDRequest& r) override {
    return std::make_unique<CListFileByIDRequest>(r);
  }
  Made<CListFileAttachRequest> CreateListFileAttachRequest(
      const CListFileAttachRequest& r) override {
    return std::make_unique<CListFileAttachRequest>(r);
  }
  Made<CShareFileRequest> CreateShareFileRequest(const CShareFileRequest& r) override {
    return std::make_unique<CShareFileRequest>(r);
  }
  Made<CShareFilesRequest> CreateShareFilesRequest(const CShareFilesRequest& r) override {
    return std::make_unique<CShareFilesRequest>(r);
  }
  Made<CDuplicateFileRequest> CreateDuplicateFileRequest(const CDuplicateFileRequest& r) override {
    return std::make_unique<CDuplicateFileRequest>(r);
  }
  Made<CRefreshFilesRequest> CreateRefreshFilesRequest(const CRefreshFilesRequest& r) override {
    return std::make_unique<CRefreshFilesRequest>(r);
  }

 private:
  /// Of the host's two servers: one for messages, one for files.
  Draft ToMessaging(int32_t type, std::string_view path, const Text& server = {}) const;
  Draft ToFiles(int32_t type, std::string_view path) const;
  void AddSearches();

  HubCore& m_hub;
};
