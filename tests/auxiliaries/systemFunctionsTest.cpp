/*
 * Checks functions that depend on the system: build information, user and resource directories, a
 * checksum, sleeping and printing of matrices. Tests of directories change environment variables
 * through the Environment class, which puts the former value back at the end of its scope, and
 * printed text is captured from standard output. The expected build information holds the version
 * and library settings literally, so it has to change along with the build configuration.
 */
#include "auxiliaries/systemFunctions.h"

#include "auxiliaries/Exceptions.h"

#include <QDir>
#include <QFile>
#include <QTemporaryDir>
#include <chrono>
#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;

namespace
{
/// Gives an environment variable another value until the end of the scope.
class Environment
{
public:
  // The old value is fetched by the initializers, before the body overwrites it. Only the pointer
  // to the name is kept, so the name must outlive the object, as a literal does.
  Environment(const char* name, const QByteArray& value) : mName(name), mOld(qgetenv(name)) { qputenv(name, value); }
  ~Environment() { qputenv(mName, mOld); }

private:
  const char* mName;
  const QByteArray mOld;
};
}

TEST(SystemFunctions, describeTheBuild)
{
  const std::string info = getLirkaConfigurationInfo("--", "\n");
  EXPECT_EQ(0u, info.find("This is lirka version 6.2.0 (release build) built on "));
  EXPECT_NE(std::string::npos, info.find("\n--Mandatory third-party libraries:\nboost: yes (1_81)\nQt: yes (5.15."));
  const std::string end = "\n--Optional third-party libraries:\nFFTW: yes\nLibDC1394: no\nYarp: no\nAmtec: no\n"
                          "Kuka FRI: no\n";
  // Compares the tail only, since the text before it depends on the build.
  EXPECT_EQ(end, info.substr(info.size() - end.size()));
}

TEST(SystemFunctions, findTheUsersDirectories)
{
  const QTemporaryDir scratch;
  const std::string home = scratch.path().toStdString();
  // Redirects the home directory to a temporary one, so that the directory created below does not
  // end up in the real home.
  const Environment homeVariable("HOME", scratch.path().toUtf8());
  EXPECT_EQ(home, getUserHomeDirectory());
  {
    // An empty variable counts as not set, which leads to the default below the home directory;
    // the directory is also created if it is missing.
    const Environment given("XDG_DATA_HOME", "");
    EXPECT_EQ(home + "/.local/share", getUserApplicationDataDirectory());
    EXPECT_TRUE(QDir(scratch.path() + "/.local/share").exists());
  }
  QFile file(scratch.path() + "/file");
  ASSERT_TRUE(file.open(QIODevice::WriteOnly));
  // No directory can be created below an ordinary file, so the function has to give up with an
  // exception.
  const Environment given("XDG_DATA_HOME", file.fileName().toUtf8() + "/below");
  EXPECT_THROW(getUserApplicationDataDirectory(), UnknownNameException);
}

TEST(SystemFunctions, listResourceDirectories)
{
  const Environment unset("LIRKA_RESOURCE_PATH", "");
  const std::vector<std::string> paths = listResourcePaths();
  ASSERT_EQ(4u, paths.size());
  EXPECT_EQ(QDir::currentPath().toStdString(), paths[0]);
  // Without a value in the variable the third entry repeats the second; with one it holds that
  // value, colon included, unsplit.
  EXPECT_EQ(paths[1], paths[2]);

  const Environment given("LIRKA_RESOURCE_PATH", "/a:/b");
  testing::internal::CaptureStdout();
  listResourcePaths();
  EXPECT_EQ("/a:/b", listResourcePaths().at(2));
  // Two calls were captured but one message is expected: the use of the variable is announced only
  // once.
  EXPECT_EQ("system info> Using LIRKA_RESOURCE_PATH \"/a:/b\"for finding resources.\n",
            testing::internal::GetCapturedStdout());
}

TEST(SystemFunctions, checksumIsThatOfThePeers)
{
  EXPECT_EQ(3917773051u, generateCR32Checksum("abc", 3));
  // Every second byte is skipped, so the "b" has no influence. For no bytes at all the inverted
  // start value 0xFFFFFFFF gives 0.
  EXPECT_EQ(generateCR32Checksum("a", 1), generateCR32Checksum("ab", 2));
  EXPECT_EQ(0u, generateCR32Checksum("a", 0));
  // A negative byte inverts the upper bits as well: as if the register had begun with 0x000000FF.
  unsigned int checksum = 0x000000FF ^ 0x80;
  // With its sign extended the byte is 0xFFFFFF80, and 0xFFFFFFFF ^ 0xFFFFFF80 = 0x7F, the same as
  // 0xFF ^ 0x80 here.
  for (int bit = 0; bit < 8; ++bit)
    checksum = (checksum >> 1) ^ (checksum & 1 ? 0xEDB88320 : 0);
  EXPECT_EQ(~checksum, generateCR32Checksum("\x80", 1));
}

TEST(SystemFunctions, checksumTakesEverySecondByteBitByBit)
{
  std::string text;
  unsigned int checksum = 0xFFFFFFFF;
  for (int length = 1; length < 40; ++length)
  {
    text += static_cast<char>(length * 97);
    // Odd lengths add the bytes at index 0, 2, 4 and so on; at even lengths the checksum must
    // remain that of the previous round.
    if (length % 2 == 1)
    {
      // The cast to signed char extends the sign on every platform. Length 5 gives 485 - 256 =
      // 229, thus -27, the first negative byte that counts.
      checksum ^= static_cast<unsigned int>(static_cast<signed char>(text.back()));
      for (int bit = 0; bit < 8; ++bit)
        checksum = (checksum >> 1) ^ (checksum & 1 ? 0xEDB88320 : 0);
    }
    EXPECT_EQ(~checksum, generateCR32Checksum(text.data(), length)) << "of " << length << " bytes";
  }
}

TEST(SystemFunctions, sleepForWholeMilliseconds)
{
  using Clock = std::chrono::steady_clock;
  const auto start = Clock::now();
  lirka::aux::sleep(0.0205 * lirka::unit::DEFAULT_TIME_UNIT);
  lirka::aux::usleep(20500);
  // Both calls ask for 20.5 ms but may drop the fraction, so 40 ms is the guaranteed minimum, not
  // 41.
  EXPECT_LE(std::chrono::milliseconds(40), Clock::now() - start);
  lirka::aux::sleep(-1e9 * lirka::unit::DEFAULT_TIME_UNIT); // returns
}

TEST(SystemFunctions, writePrintsMatrices)
{
  // Bytes are printed as numbers, 65 and not "A". Each row ends with a blank and a line break, and
  // another break closes the matrix. The tiny 1e-9 becomes 0 while 1e-7 is kept, and a matrix with
  // several channels yields just the final break.
  const std::vector<std::pair<cv::Mat, std::string>> cases = {
    {(cv::Mat_<unsigned char>(2, 2) << 0, 65, 0, 0), "0 65 \n0 0 \n\n"},
    {(cv::Mat_<int>(1, 2) << std::numeric_limits<int>::min(), -1), "-2147483648 -1 \n\n"},
    {(cv::Mat_<double>(1, 3) << 1e-9, -0.5, 1e-7), "0 -0.5 1e-07 \n\n"},
    {cv::Mat(2, 2, CV_8UC3), "\n"}};
  for (const auto& [matrix, text] : cases)
  {
    testing::internal::CaptureStdout();
    write(matrix);
    EXPECT_EQ(text, testing::internal::GetCapturedStdout());
  }
}
