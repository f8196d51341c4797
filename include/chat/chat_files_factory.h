// Makes the records of calls about chat files.
#pragma once

#include <memory>

#include "records/chat_files.h"

/// For hosts that don't make the records themselves. What is made belongs to the host.
class IChatFilesFactory {
 public:
  virtual ~IChatFilesFactory() = default;

  template <class Record>
  using Made = std::unique_ptr<Record>;

  virtual Made<CListFileInfoRequest> CreateListFileInfoRequest(const CListFileInfoRequest& r) = 0;
  virtual void ReleaseListFileInfoRequest(Made<CListFileInfoRequest>) {}
  virtual Made<CListFileByIDRequest> CreateListFileByIDRequest(const CListFileByIDRequest& r) = 0;
  virtual void ReleaseListFileByIDRequest(Made<CListFileByIDRequest>) {}
  virtual Made<CListFileAttachRequest> CreateListFileAttachRequest(
      const CListFileAttachRequest& r) = 0;
  virtual void ReleaseListFileAttachRequest(Made<CListFileAttachRequest>) {}
  virtual Made<CShareFileRequest> CreateShareFileRequest(const CShareFileRequest& r) = 0;
  virtual void ReleaseShareFileRequest(Made<CShareFileRequest>) {}
  virtual Made<CShareFilesRequest> CreateShareFilesRequest(const CShareFilesRequest& r) = 0;
  virtual void ReleaseShareFilesRequest(Made<CShareFilesRequest>) {}
  virtual Made<CSearchFileContentRequest> CreateSearchFileContentRequest(
      const CSearchFileContentRequest& r) = 0;
  virtual void ReleaseSearchFileContentRequest(Made<CSearchFileContentRequest>) {}
  virtual Made<CSearchMessageContentRequest> CreateSearchMessageContentRequest(
      const CSearchMessageContentRequest& r) = 0;
  virtual void ReleaseSearchMessageContentRequest(Made<CSearchMessageContentRequest>) {}
  virtual Made<CDuplicateFileRequest> CreateDuplicateFileRequest(
      const CDuplicateFileRequest& r) = 0;
  virtual void ReleaseDuplicateFileRequest(Made<CDuplicateFileRequest>) {}
  virtual Made<CRefreshFilesRequest> CreateRefreshFilesRequest(const CRefreshFilesRequest& r) = 0;
  virtual void ReleaseRefreshFilesRequest(Made<CRefreshFilesRequest>) {}

  /// A result that holds just this file.
  virtual Made<CSearchFileContentResponse> CloneFileContentResponse(
      const CFileContentResponse& file) = 0;
  virtual void ReleaseSearchFileContentResponse(Made<CSearchFileContentResponse>) {}
};
