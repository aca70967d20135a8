#pragma once

#include <fcntl.h>
#include <unistd.h>

namespace lirka
{
/// Whoever starts a program in the background may close its standard streams. The files, devices and connections opened
/// next would take their places, and get what is meant for people. Call it before anything else.
inline void replaceClosedStreams()
{
  int file;
  do
    file = open("/dev/null", O_RDWR);
  while (file >= 0 && file <= STDERR_FILENO);
  close(file);
}
}
