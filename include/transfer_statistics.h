// How long one transfer took, and how much it moved.
#pragma once

#include <cstdint>

struct TransferStatistics_s {
  int32_t valid = 0;
  double totalTime = 0;  // seconds, bytes, and bytes per second
  double nameLookupTime = 0;
  double connectTime = 0;
  double tlsConnectTime = 0;
  double preTransferTime = 0;
  double startTransferTime = 0;
  double redirectTime = 0;
  double uploadSize = 0;
  double uploadSpeed = 0;
  double downloadSize = 0;
  double downloadSpeed = 0;
  double downloadContentLength = 0;
  double uploadContentLength = 0;
};
