// The files beside a transfer: where it remembers how far it came.
#pragma once

#include <string>
#include <string_view>

#include "httprequest/transfer_library.h"

namespace commuter {

constexpr std::string_view kFragmentsSuffix = ".qmfragcfg";

/// "/a/file.bin" becomes "/a/.file.bin" with the suffix. Empty for a file without a folder.
std::string make_hidden_state_path(const std::string& target, std::string_view suffix);
/// The ending of a download's state file that isn't whole yet.
constexpr char kUnfinished[] = ".tmp";
/// Also what is left of a run that was killed.
void RemoveDownloadState(const std::string& statePath);

/// In a folder for the user and the chat, which is made. Empty when the user isn't known.
std::string make_upload_state_path(const std::string& localPath, const UploadFileInfo& info);

}  // namespace commuter
