/*
 * Compares recorded matrices on disk with literal text after different sequences of calls. The
 * tests share one fixture: they open its recorder on a path, write rows and mostly read the file
 * back while the recorder still holds it, so rows must have left its buffers by then. Errors are
 * counted through the log recorder.
 */
#include "auxiliaries/RecordingFile.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/SerializationFormat.h"
#include "tests/FullDisk.h"
#include "tests/LogRecorder.h"

#include <QTemporaryDir>
#include <fstream>
#include <gtest/gtest.h>

using namespace lirka;
using namespace lirka::aux;

namespace
{
class RecordingFileTest : public ::testing::Test
{
protected:
  std::string content() const
  {
    std::ifstream stream(path);
    return std::string(std::istreambuf_iterator<char>(stream), {});
  }

  QTemporaryDir directory;
  const std::string path = directory.path().toStdString() + "/x.csv";
  const MatData pair{cv::Mat_<float>({1, 2}, {0.5, 2})};
  const MatData number{cv::Mat_<float>({1, 1}, {7})};
  LogRecorder log;
  RecordingFile file;
};
}

TEST_F(RecordingFileTest, writesAHeaderWhereverTheFormChangesAndContinuesOldFiles)
{
  file.open(path, SerializationFormat::CSV);
  file.writeHeader(pair);
  file.write(12345.678 * unit::DEFAULT_TIME_UNIT, pair);
  file.write(12345.698 * unit::DEFAULT_TIME_UNIT, number);
  // Opening again keeps the old rows but forgets their form, so the 1 x 1 header is repeated
  // although the last row already had that form.
  file.open(path, SerializationFormat::CSV);
  file.write(unit::Time(), number);
  EXPECT_EQ("Mat,CV_32F,1,2\n12345.678 s,0.5,2\nMat,CV_32F,1,1\n12345.698 s,7\nMat,CV_32F,1,1\n0 s,7\n", content());
}

TEST_F(RecordingFileTest, dropsTheHalfRowThatAKilledProgramLeftBehind)
{
  const std::string whole = "Mat,CV_32F,1,2\n0 s,0.5,2\n";
  for (const std::string& half : {std::string(), std::string("0.1 s,0."), std::string(200000, '1')})
    for (const std::string& before : {whole, std::string()})
    {
      // The temporary stream empties the file and closes at the end of the statement, so the text
      // is on disk before the recorder opens it.
      std::ofstream(path) << before << half;
      file.open(path, SerializationFormat::CSV);
      file.write(unit::Time(), number);
      EXPECT_EQ(before + "Mat,CV_32F,1,1\n0 s,7\n", content()) << half.size();
    }
}

TEST_F(RecordingFileTest, reportsAFileThatCannotBeOpenedOnce)
{
  file.open(path + "/x.csv", SerializationFormat::CSV);
  file.write(unit::Time(), pair);
  file.write(unit::Time(), pair);
  ASSERT_EQ(1u, log.errors().size());
  EXPECT_NE(std::string::npos, log.errors()[0].find(path + "/x.csv"));
}

TEST_F(RecordingFileTest, keepsWholeRowsOnlyWhenTheDiskIsFullAndGoesOnLater)
{
  file.open(path, SerializationFormat::CSV);
  file.write(unit::Time(), pair);
  const std::string before = content();

  {
    // Header and row take 15 + 10 = 25 bytes, so a limit of 28 leaves room for three bytes of the
    // next row, and these must not remain.
    const FullDisk disk(before.size() + 3);
    file.write(unit::Time(), pair);
    file.write(unit::Time(), number);
  }
  EXPECT_EQ(before, content());
  ASSERT_EQ(1u, log.errors().size());
  EXPECT_NE(std::string::npos, log.errors()[0].find(path + "\": File too large"));

  // The number that failed must not count as a change of form: its header is still due with the
  // first row that fits.
  file.write(unit::Time(), number);
  EXPECT_EQ(before + "Mat,CV_32F,1,1\n0 s,7\n", content());
}
