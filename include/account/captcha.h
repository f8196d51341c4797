// Servers may want a captcha to be solved before they go on. What they have refused waits here.
#pragma once

#include <cstdint>

#include "platform/text.h"

struct RecaptchaFilesResult_s {
  Welm::CStringT imagePath, audioPath;  // empty when they can't be had
  int32_t challengeAgain = 0;           // the last answer was wrong
  int32_t refreshDone = 0;              // not 0: both files of the refresh are here
  int32_t isRefresh = 0;                // not 0: the user wanted another captcha
};

struct DownloadFileForAppResult_s {
  Welm::CStringT localPath, url, requestId;
  int32_t succeeded = 0;
};

class ICaptcha {
 public:
  using Text = Welm::CStringT;
  virtual ~ICaptcha() = default;

  /// Sends what has waited, or ends it.
  virtual void ConfirmRecaptchaChallenge(const Text& answer, int32_t cancel) = 0;
  virtual int RestartRecaptchaDownloads() = 0;
  /// Another captcha, because the user can't read this one.
  virtual int RefreshRecaptchaFiles() = 0;
  /// The account object hears of the end.
  virtual int DownloadFileForApp(const Text& url, const Text& localPath, Text& requestId) = 0;
};
