// Libraries that a process sets up once. They exist before the first part of the hub and after the
// last, since both make connections and threads.
#pragma once

class ProcessLibraries {
 protected:
  ProcessLibraries();
  ~ProcessLibraries();
  ProcessLibraries(const ProcessLibraries&) = delete;
};
