// Two ways of doing the same, run in turns, so that both see the same machine.
#pragma once

#include <algorithm>
#include <chrono>
#include <vector>

template <class Work>
double SecondsOf(Work work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

/// The time of `first` as a share of that of `second`: the median of all pairs.
template <class First, class Second>
double MedianRatio(int pairs, First first, Second second) {
  std::vector<double> ratios;
  for (int i = 0; i < pairs; ++i) {
    const double base = SecondsOf(second);
    ratios.push_back(SecondsOf(first) / base);
  }
  std::ranges::sort(ratios);
  return ratios[ratios.size() / 2];
}
