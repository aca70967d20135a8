/*
 * Checks the frames that carry matrices through a byte stream: a serialized matrix, its checksum
 * and an end mark. FrameBuffer gathers arriving bytes and hands out the newest complete frame
 * without its mark, and decodeFrame checks and reads that. Some tests also measure the memory of
 * the process, since the buffer must neither hoard endless input nor hold on to the room of a
 * large frame.
 */
#include "processing/tcp/MatrixFrame.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/systemFunctions.h"
#include "tests/processing/StepTester.h"

#include <fstream>
#include <unistd.h>

using namespace lirka;
using namespace lirka::proc::tcp;

namespace
{
const std::string END = "E-N-D!";

#ifdef __SANITIZE_THREAD__ // which remembers who used the memory
constexpr double FEW_MEGABYTES = 150;
#else
constexpr double FEW_MEGABYTES = 50;
#endif

double residentMegabytes()
{
  std::ifstream statistics("/proc/self/statm");
  size_t all = 0, resident = 0;
  // The first two numbers are the total and the resident size, both in pages; the first is read
  // only to get to the second.
  statistics >> all >> resident;
  return static_cast<double>(resident) * static_cast<double>(sysconf(_SC_PAGESIZE)) / 1e6;
}

std::string withoutEnd(const std::string& frame) { return frame.substr(0, frame.size() - END.size()); }

std::string sealed(const std::string& text)
{
  // A matching checksum takes unreadable text past that check, so that reading the matrix itself
  // has to fail.
  return text + "CHK-SM" + std::to_string(aux::generateCR32Checksum(text.data(), static_cast<int>(text.size())));
}
}

TEST(MatrixFrame, carriesMatricesOfAllKinds)
{
  const int sizes[] = {3, 4, 5};
  cv::Mat cube(3, sizes, CV_64F);
  cv::randu(cube, -1, 1);
  cv::Mat treacherous(1, 12, CV_8U);
  // These bytes look like the mark in front of the checksum, twice; the decoder must not take them
  // for it.
  std::copy_n("CHK-SMCHK-SM", 12, treacherous.data);
  const cv::Mat numbers = (cv::Mat_<float>(2, 3) << 1, 2, 3, 4, 5, 6);
  for (const cv::Mat& matrix : {numbers, cube, treacherous, cv::Mat(2, 2, CV_8UC3, cv::Scalar(1, 2, 3))})
  {
    std::ostringstream expected;
    aux::MatData(matrix).serialize(expected, aux::SerializationFormat::Compact);
    const std::string frame = encodeFrame(matrix);
    EXPECT_EQ(expected.str(), frame.substr(0, expected.str().size()));
    const auto decoded = decodeFrame(withoutEnd(frame));
    ASSERT_TRUE(decoded);
    EXPECT_TRUE(test::equalMatrices(matrix, *decoded));
  }
}

TEST(MatrixFrame, survivesRubbish)
{
  const std::string frame = withoutEnd(encodeFrame(cv::Mat::ones(2, 2, CV_32F)));
  // A wrong or absent checksum gives an empty result, not an exception. The cases are no text, a
  // lost first character, a further digit behind the checksum and a text without one.
  for (const std::string& refused : {std::string(), frame.substr(1), frame + "0", std::string("x")})
    EXPECT_FALSE(decodeFrame(refused)) << refused;
  // Here the checksums are right, so the header must give the text away. Two by two floats need 16
  // bytes but 3 follow, and 65536 to the power of 4 is 2 to the power of 64, which wraps to 0 in a
  // 64-bit count.
  for (const char* unreadable :
       {"", "Mat", "Mat,CV_32F,1000000,1000000,compact\n1234", "Mat,CV_32F,-1,-1,compact\n1234",
        "Mat,CV_32F,2,2,compact\n123", "Picture,CV_8U,1,1,compact\n1", "Mat,CV_9X,1,1,compact\n1",
        "Mat,CV_8U,65536,65536,65536,65536,compact\n1"})
    EXPECT_ANY_THROW(decodeFrame(sealed(unreadable))) << unreadable;
}

TEST(FrameBuffer, findsFramesHoweverTheyArrive)
{
  const std::string stream = "one" + END + "two" + END;
  // Chunks of 1 split every end mark, while a chunk of all 18 characters brings both frames at
  // once, of which only the newer counts.
  for (size_t chunk = 1; chunk <= stream.size(); ++chunk)
  {
    FrameBuffer buffer;
    std::string newest;
    for (size_t i = 0; i < stream.size(); i += chunk)
      if (buffer.append(stream.data() + i, std::min(chunk, stream.size() - i)))
        newest = buffer.takeNewest();
    EXPECT_EQ("two", newest) << "in chunks of " << chunk;
  }
}

TEST(FrameBuffer, keepsLittleOfWhatNeverEndsAndFindsTheNextFrame)
{
  const std::string frame = encodeFrame(cv::Mat::ones(100, 100, CV_32F));
  // 200 chunks of a mebibyte make about 210 megabytes, well above the limit, so a buffer that kept
  // them all would show.
  const std::string chunk(1 << 20, 'x');
  for (const std::string& beginning : {frame.substr(0, 2000), std::string("x"), std::string(" Mat,CV_32F,1,1\n")})
  {
    FrameBuffer buffer;
    const double before = residentMegabytes();
    buffer.append(beginning.data(), beginning.size());
    for (int i = 0; i < 200; ++i)
      ASSERT_FALSE(buffer.append(chunk.data(), chunk.size()));
    EXPECT_LT(residentMegabytes() - before, FEW_MEGABYTES) << beginning.substr(0, 20);
    ASSERT_TRUE(buffer.append(END.data(), END.size()));
    // The mark completes the rubbish as a frame, which decoding refuses; after it the buffer is
    // ready for a sound one.
    EXPECT_FALSE(decodeFrame(buffer.takeNewest()));
    ASSERT_TRUE(buffer.append(frame.data(), frame.size()));
    EXPECT_TRUE(decodeFrame(buffer.takeNewest()));
  }
}

TEST(FrameBuffer, takesLargeFramesAndGivesTheirMemoryBack)
{
  FrameBuffer buffer;
  [[maybe_unused]] const double before = residentMegabytes();
  {
    const std::string frame = encodeFrame(cv::Mat::ones(5000, 5000, CV_32F));
    constexpr size_t CHUNK = 32768;
    for (size_t i = 0; i < frame.size(); i += CHUNK)
      ASSERT_EQ(i + CHUNK >= frame.size(), buffer.append(frame.data() + i, std::min(CHUNK, frame.size() - i)));
    EXPECT_EQ(withoutEnd(frame), buffer.takeNewest());
    // Without its last character the frame stays incomplete, so about 100 megabytes (5000 * 5000 *
    // 4 bytes) wait in the buffer until it is cleared. The block ends first to free the frame's
    // own memory before the measurement.
    buffer.append(frame.data(), frame.size() - 1);
  }
  buffer.clear();
#ifndef __SANITIZE_ADDRESS__ // which keeps what was freed
  EXPECT_LT(residentMegabytes() - before, FEW_MEGABYTES);
#endif
}
