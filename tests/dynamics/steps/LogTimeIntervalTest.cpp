/*
 * Feeds a step pairs of numbers, one pair per 10 ms, and checks the time between two rises that it
 * prints, appends to a file and confirms at its output. The step keeps its state between calls of
 * `run`, so one measurement can span two calls, and `callReset` makes it ready for the next.
 * `contentOf` then reads back what has reached the disk.
 */
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"

#include <QDir>
#include <QTemporaryDir>
#include <fstream>

using namespace lirka;

namespace
{
struct LogTimeInterval : test::StepTester
{
  explicit LogTimeInterval(const std::string& file) : StepTester("lirka.dynamics.LogTimeInterval")
  {
    set("log file", file).set("log prefix", "reaction");
  }

  /// Feeds one pair of inputs per 10 ms, and returns the last output.
  float run(const std::vector<std::pair<double, double>>& inputs)
  {
    for (const auto& [first, second] : inputs)
    {
      input("first input", cv::Mat(1, 1, CV_32F, cv::Scalar(first)));
      input("second input", cv::Mat(1, 1, CV_64F, cv::Scalar(second)));
      advance(0.01).disconnect("first input").disconnect("second input");
    }
    return output("output").at<float>(0);
  }
};

// A missing file gives an empty string, since a stream that could not be opened is at its end at
// once.
std::string contentOf(const std::string& path)
{
  std::ifstream file(path);
  return {std::istreambuf_iterator<char>(file), {}};
}
}

TEST(LogTimeInterval, appendsTheTimeBetweenTwoRises)
{
  const QTemporaryDir directory;
  const std::string path = directory.filePath("times.txt").toStdString();
  LogTimeInterval logger(path);
  testing::internal::CaptureStdout();
  EXPECT_EQ(0, logger.run({{0.5, 1}, {1, 0}, {1, 0.5}, {0, 0}}));
  // The first input rises in the second step of the call above, the second input in the first step
  // here: three steps of 10 ms make 30. The later pair of rises adds nothing before a reset.
  EXPECT_EQ(5, logger.run({{0, 1}, {1, 0}, {0, 1}}));
  EXPECT_EQ("Logging begins\nLogging Ends! It took 30 !\n", testing::internal::GetCapturedStdout());
  logger->callReset();
  EXPECT_EQ(5, logger.run({{1, 1}}));
  EXPECT_EQ("reaction\t30\nreaction\t0\n", contentOf(path));
}

TEST(LogTimeInterval, reportsAFileThatItCannotWriteAndCatchesUp)
{
  const QTemporaryDir directory;
  for (const auto& [name, level, content] :
       {std::tuple("missing/times.txt", aux::LEVEL_ERROR, "reaction\t0\nreaction\t10\n"),
        std::tuple("times.csv", aux::LEVEL_WARNING, "")})
  {
    const LogRecorder log;
    const std::string path = directory.filePath(name).toStdString();
    LogTimeInterval logger(path);
    EXPECT_EQ(5, logger.run({{1, 1}}));
    const std::vector<std::string> messages = log.texts(level);
    EXPECT_EQ(1, std::count_if(messages.begin(), messages.end(),
                               [&](const std::string& message) { return message.find(path) != std::string::npos; }));
    // Once the directory exists, the 0 from the first run is written together with the new 10, so
    // a failed write loses no result.
    QDir(directory.path()).mkdir("missing");
    logger->callReset();
    logger.run({{1, 0}, {0, 1}});
    EXPECT_EQ(content, contentOf(path));
  }
}
