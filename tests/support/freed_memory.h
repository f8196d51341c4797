// Looks for secrets in memory that is given back.
#pragma once

#include <functional>
#include <string_view>

/// How many pieces of memory still held the text when they were freed during `run`. It must not be
/// so short that a text could keep it inside itself.
int CountFreedWith(std::string_view text, const std::function<void()>& run);
