// A file as a server with ranges hands it out.
#pragma once

#include "tests/support/http_message.h"

/// 206 and the part that was asked for, or 200 and the whole file. An empty tag is left out.
ScriptedReply FileReply(const ReceivedRequest& request, const std::string& bytes,
                        const std::string& tag = "\"v1-etag\"");

/// Bytes that differ from place to place: each is its position modulo 251.
std::string Pattern(size_t size);
