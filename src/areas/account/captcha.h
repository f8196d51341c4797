#pragma once

#include "account/captcha.h"
#include "areas/account/account.h"

/// Its owner hears that somebody has ended it. Always true.
bool MarkAsCancelled(Account::CHttpRequest& request);

/// What waits for an answer ends as cancelled, and nothing of the captcha stays.
void EndCaptcha(Account& account);

/// The result code of a reply, without reading the rest. 0 for what is no message.
int32_t PeekResultCode(std::string_view body);

class Captcha : public virtual ICaptcha {
 public:
  explicit Captcha(Account& account);

  void ConfirmRecaptchaChallenge(const Text& answer, int32_t cancel) override;
  int RestartRecaptchaDownloads() override;
  int RefreshRecaptchaFiles() override;
  int DownloadFileForApp(const Text& url, const Text& localPath, Text& requestId) override;

 private:
  using CHttpRequest = Account::CHttpRequest;
  using File = CaptchaState::File;

  /// Every reply passes here. True: the request waits for the user's answer.
  bool Hold(CHttpRequest& request);
  bool HasFiles() const;
  bool DownloadBoth();
  bool Download(File& file);
  bool StartDownload(File& file);
  bool IsLoading() const;
  void OnDownloaded(File& file, const CHttpRequest& request, bool failed);
  void ReportFiles();
  void GiveUp();

  CaptchaState& State() { return m_account.captcha; }

  Account& m_account;
};
