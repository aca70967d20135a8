#pragma once

#include "units/Units.h"

#include <string>
#include <vector>

namespace cv
{
class Mat;
}

namespace lirka::aux
{
/// What the libraries are and were built with, as text: each section begins with the separator.
std::string getLirkaConfigurationInfo(const std::string& separator, const std::string& lineEnd);

/// Empty when the system does not know it. Both directories are asked for anew on each call.
std::string getUserHomeDirectory();
std::string getUserApplicationDataDirectory();
/// The directory of the running program.
std::string getProgramDirectory();

namespace windows
{
/// The system's text for the last failure: that of the dynamic loader, else that of errno.
std::string getLastError();
}

/// Where resources may lie, for people to look; paths of the kind "resource://" are not searched there.
std::vector<std::string> listResourcePaths();
/// The path below the resource directory beside the program, whether or not it exists.
std::string locateResource(const std::string& path, bool = true);

/// Both sleep for whole milliseconds, rounded down.
void sleep(const unit::Time& duration);
void usleep(unsigned int microseconds);

/// The checksum of the matrix transfer: a CRC-32 over every second byte, each widened with its sign.
/// Peers compute it in the same way, so it must stay as it is.
unsigned int generateCR32Checksum(const char* data, int length);

/// Prints a two-dimensional matrix of one channel to standard output.
void write(cv::Mat matrix);
}
