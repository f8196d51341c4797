// Replies of which hosts learn a code and perhaps a text.
#pragma once

#include "core/hub_core.h"
#include "core/reply.h"

/// 0 for status 200, else what went wrong.
int32_t CodeOfTransfer(const Completions::CHttpRequest& request, bool failed);
/// The same, but a redirect is no answer, and has a code of its own.
int32_t CodeOfAnswer(const Completions::CHttpRequest& request, bool failed);

/// The result of the message in a reply that must have one. Every refusal is told to the host with
/// the status. Nothing when the request is sent again.
std::optional<int32_t> ReadMessage(HubCore& hub, Reply& reply);

/// The server has refused the request.
void TellRefusal(HubCore& hub, const Completions::CHttpRequest& request);
