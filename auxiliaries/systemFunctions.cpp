/*
 * Asks the system for directories, errors and build facts, sleeps, and computes the checksum and
 * printout of matrices. Directory lookups try the environment first and fall back to what the
 * system knows. The checksum has a fast path over blocks of eight bytes, driven by tables built
 * once, and a slow path for the rest; both must give the same result for the same bytes.
 */
#include "auxiliaries/systemFunctions.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "buildFacts.h"

#include <QCoreApplication>
#include <atomic>
#include <boost/filesystem/operations.hpp>
#include <boost/version.hpp>
#include <cerrno>
#include <chrono>
#include <cstring>
#include <dlfcn.h>
#include <iostream>
#include <opencv2/core.hpp>
#include <pwd.h>
#include <thread>
#include <unistd.h>

namespace lirka::aux
{
namespace
{
std::string libraryLine(const std::string& name, bool present, const std::string& version)
{
  // The version appears only for a library that is present and whose version is given: "FFTW: yes"
  // has no brackets.
  return name + ": " + (present ? "yes" : "no") + (present && !version.empty() ? " (" + version + ")" : "");
}
}

std::string getLirkaConfigurationInfo(const std::string& separator, const std::string& lineEnd)
{
  const std::vector<std::string> lines = {"This is lirka version " + versionNumberToString(LIRKA_VERSION_NUMBER)
                                            + " (" LIRKA_BUILD_TYPE " build) built on " LIRKA_BUILD_HOST,
                                          separator + "Mandatory third-party libraries:",
                                          libraryLine("boost", true, BOOST_LIB_VERSION),
                                          libraryLine("Qt", true, QT_VERSION_STR),
                                          libraryLine("OpenCV", true, CV_VERSION),
                                          separator + "Optional third-party libraries:",
                                          libraryLine("FFTW", true, ""),
                                          libraryLine("LibDC1394", false, ""),
                                          libraryLine("Yarp", false, ""),
                                          libraryLine("Amtec", false, ""),
                                          libraryLine("Kuka FRI", false, "")};
  // join puts line ends only between the lines, so the last one is added here.
  return join(lines, lineEnd) + lineEnd;
}

std::string getUserHomeDirectory()
{
  const char* home = std::getenv("HOME");
  // An empty HOME counts as unset. The user database is asked next, and may have no entry for the
  // user, which gives an empty text.
  if (home && *home)
    return home;
  const passwd* user = getpwuid(getuid());
  return user && user->pw_dir ? user->pw_dir : "";
}

std::string getUserApplicationDataDirectory()
{
  const char* given = std::getenv("XDG_DATA_HOME");
  const std::string home = getUserHomeDirectory();
  const std::string directory = given && *given ? given : home.empty() ? "" : home + "/.local/share";
  // With an error code create_directories reports failure here instead of throwing its own
  // exception. A directory that already exists is no error.
  boost::system::error_code error;
  if (!directory.empty())
    boost::filesystem::create_directories(directory, error);
  if (directory.empty() || error)
    LIRKA_THROW(UnknownNameException, "Could not find application data directory. Error: " + windows::getLastError());
  return directory;
}

std::string getProgramDirectory()
{
  // Qt can tell the path only while an application object exists. Before that, or in programs
  // without one, the link that Linux keeps to the running executable is read, which throws if it
  // fails.
  if (QCoreApplication::instance())
    return QCoreApplication::applicationDirPath().toStdString();
  return boost::filesystem::read_symlink("/proc/self/exe").parent_path().string();
}

std::string windows::getLastError()
{
  // errno is saved first, since the call of dlerror could change it. dlerror also forgets its
  // error once it is read, so a second call here may give another text.
  const int lastError = errno;
  if (const char* text = dlerror())
    return text;
  return lastError ? std::strerror(lastError) : "";
}

std::vector<std::string> listResourcePaths()
{
  // Shared by all calls and threads, so that the log gets the message only once per process, while
  // the path is added on every call.
  static std::atomic_flag reported = ATOMIC_FLAG_INIT;
  std::vector<std::string> paths = {boost::filesystem::current_path().string(), LIRKA_RESOURCES_OF_SOURCE_TREE};
  const char* given = std::getenv("LIRKA_RESOURCE_PATH");
  if (given && *given)
  {
    paths.emplace_back(given);
    if (!reported.test_and_set())
      Singleton<Log>::getInstance()->systemInfo(
        "Using LIRKA_RESOURCE_PATH \"" + std::string(given) + "\"for finding resources.", __PRETTY_FUNCTION__);
  }
  paths.insert(paths.end(), {LIRKA_RESOURCES_OF_SOURCE_TREE, LIRKA_INSTALLED_DATA});
  return paths;
}

// The flag has no influence on the result.
std::string locateResource(const std::string& path, bool)
{
  return getProgramDirectory() + "/../Lirka_Resources/" + path;
}

void sleep(const unit::Time& duration)
{
  const double microseconds = duration / unit::DEFAULT_TIME_UNIT / 0.000001;
  // Negative durations and NaN fail this comparison and return at once. 0.0025 s are 2500
  // microseconds, of which the whole-number division leaves 2 milliseconds.
  if (microseconds >= 0)
    std::this_thread::sleep_for(std::chrono::milliseconds(static_cast<long>(microseconds) / 1000));
}

// 1999 microseconds sleep for 1 millisecond, and fewer than 1000 for none.
void usleep(unsigned int microseconds) { std::this_thread::sleep_for(std::chrono::milliseconds(microseconds / 1000)); }

namespace
{
// Takes one byte through the checksum, lowest bit first: whenever a 1 drops out, the polynomial is
// mixed in.
unsigned int shiftChecksum(unsigned int checksum)
{
  for (int bit = 0; bit < 8; ++bit)
    checksum = (checksum >> 1) ^ (checksum & 1 ? 0xEDB88320 : 0);
  return checksum;
}

// Bytes from 0x80 on fill the upper 24 bits with ones: 0x80 becomes 0xFFFFFF80. This makes the
// result differ from that of an ordinary CRC-32, so it must not be simplified to the plain byte.
unsigned int signExtended(unsigned int byte) { return static_cast<unsigned int>(static_cast<signed char>(byte)); }

/// Shifting is linear, so that what each byte of a checksum and each of the next bytes adds to the checksum four steps
/// later can be looked up by itself: three times as fast as byte by byte.
struct ChecksumTables
{
  ChecksumTables()
  {
    for (unsigned int byte = 0; byte < 256; ++byte)
      for (unsigned int i = 0; i < 4; ++i)
      {
        shifted[i][byte] = byte << 8 * i;
        next[i][byte] = signExtended(byte);
        for (unsigned int step = 0; step < 4; ++step)
          shifted[i][byte] = shiftChecksum(shifted[i][byte]);
        // The byte at place i joins just before step i, so it passes through 4 - i steps: four for
        // the first, one for the last.
        for (unsigned int step = i; step < 4; ++step)
          next[i][byte] = shiftChecksum(next[i][byte]);
      }
  }

  unsigned int shifted[4][256]; // by the byte of the checksum
  unsigned int next[4][256];    // by how many steps later the byte comes
};
}

unsigned int generateCR32Checksum(const char* data, int length)
{
  // Built on the first call; the language makes other threads wait until the tables are complete.
  static const ChecksumTables tables;
  if (length <= 0)
    return 0;
  const auto* bytes = reinterpret_cast<const unsigned char*>(data);
  unsigned int checksum = 0xFFFFFFFF;
  int i = 0;
  // One round equals four rounds of the loop below. It moves on by eight bytes but uses only those
  // at i, i + 2, i + 4 and i + 6.
  for (; i + 8 <= length; i += 8)
  {
    const auto& [lowest, second, third, highest] = tables.shifted;
    checksum = lowest[checksum & 0xFF] ^ second[checksum >> 8 & 0xFF] ^ third[checksum >> 16 & 0xFF]
               ^ highest[checksum >> 24] ^ tables.next[0][bytes[i]] ^ tables.next[1][bytes[i + 2]]
               ^ tables.next[2][bytes[i + 4]] ^ tables.next[3][bytes[i + 6]];
  }
  // At most seven bytes are left. For a length of 11 the block covers 0 to 7, and this loop takes
  // the bytes 8 and 10.
  for (; i < length; i += 2)
    checksum = shiftChecksum(checksum ^ signExtended(bytes[i]));
  return ~checksum;
}

namespace
{
template<class T> void writeElements(const cv::Mat& matrix)
{
  for (int row = 0; row < matrix.rows; ++row)
  {
    for (int column = 0; column < matrix.cols; ++column)
    {
      const auto value = +matrix.at<T>(row, column); // promoted, so that 8-bit values print as numbers
      // Tiny values of either sign print as a plain 0, which keeps rounding noise out of the
      // table. NaN fails both comparisons and goes through toString.
      std::cout << (value > -1e-8 && value < 1e-8 ? "0" : toString(value)) << " ";
    }
    std::cout << "\n";
  }
}
}

void write(cv::Mat matrix)
{
  // at<T> doesn't convert, so T must be exactly the element type. Other types, such as those with
  // several channels, print just the empty line.
  switch (matrix.type())
  {
  case CV_8UC1: writeElements<unsigned char>(matrix); break;
  case CV_8SC1: writeElements<signed char>(matrix); break;
  case CV_16UC1: writeElements<unsigned short>(matrix); break;
  case CV_16SC1: writeElements<short>(matrix); break;
  case CV_32SC1: writeElements<int>(matrix); break;
  case CV_32FC1: writeElements<float>(matrix); break;
  case CV_64FC1: writeElements<double>(matrix); break;
  default: break;
  }
  std::cout << "\n";
}
}
