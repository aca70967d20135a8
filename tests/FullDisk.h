#pragma once

#include <csignal>
#include <sys/resource.h>

/// While it exists no file of this process can grow beyond the size.
class FullDisk
{
public:
  explicit FullDisk(rlim_t size)
  {
    std::signal(SIGXFSZ, SIG_IGN);
    getrlimit(RLIMIT_FSIZE, &mUnlimited);
    const rlimit full{size, mUnlimited.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
  }
  ~FullDisk() { setrlimit(RLIMIT_FSIZE, &mUnlimited); }
  FullDisk(const FullDisk&) = delete;

private:
  rlimit mUnlimited;
};
