#pragma once

/// Where the module keeps its own values among those that hosts add to launch parameters.
constexpr char kLaunchSection[] = "lcp.record.section.pt";
