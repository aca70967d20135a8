/*
 * Checks how matrix data is written and read as text and as raw memory, and how it is described,
 * copied and locked. Two helpers go one way each, from matrix to string and back, so a round trip
 * is one nested call; a third compares size, type and bytes. The text lists values with the first
 * index running fastest, and the last test fixes the same order for the iterator over matrix
 * positions. Bad input must end in an exception that leaves the former matrix in place.
 */
#include "auxiliaries/DoubleData.h"
#include "auxiliaries/MatrixIterator.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/UnitData.h"
#include "tests/LogRecorder.h"

#include <QWriteLocker>
#include <atomic>
#include <cmath>
#include <gtest/gtest.h>
#include <set>
#include <thread>

using namespace lirka::aux;

namespace
{
// Copies of a cv::Mat share their pixels, so a test that writes to them has to clone this matrix
// first.
const cv::Mat MATRIX = cv::Mat_<float>({2, 3}, {1, 2, 3, 4, 5, 6.5});

std::string textOf(const cv::Mat& matrix, unsigned int mode)
{
  std::stringstream stream;
  MatData(matrix).serialize(stream, mode);
  return stream.str();
}

cv::Mat matrixOf(const std::string& text, unsigned int mode)
{
  std::stringstream stream(text);
  MatData data;
  data.deserialize(stream, mode);
  return data.getData();
}

bool areSame(const cv::Mat& first, const cv::Mat& second)
{
  // Compares bytes, so equal NaN patterns count as the same. This suits whole matrices only: in a
  // view such as col(1), datastart and dataend mark the matrix it was cut from.
  return first.size == second.size && first.type() == second.type()
         && std::equal(first.datastart, first.dataend, second.datastart, second.dataend);
}
}

TEST(MatData, writesTextColumnByColumn)
{
  // The matrix borrows the literal without copying it, so it may only be read. Element (i, j, k)
  // lies at offset 4i + 2j + k. With i running fastest the text visits offsets 0, 4, 2, 6 and so
  // on, which hold 1, 5, 3, 7; the last byte, 0xff, is -1 as a signed char.
  const cv::Mat cube({2, 2, 2}, CV_8S, const_cast<char*>("\x01\x02\x03\x04\x05\x06\x07\xff"));
  // The column view has gaps in memory that its text must skip. CV_16UC2 has no name in the text
  // and appears as its number, 2 + 8 = 10. Values get six significant digits, so 1234567 becomes
  // 1.23457e+06.
  const struct
  {
    cv::Mat matrix;
    const char* text;
  } rows[] = {
    {MATRIX, "Mat,CV_32F,2,3\n1,4,2,5,3,6.5"},
    {MATRIX.col(1), "Mat,CV_32F,2,1\n2,5"},
    {cube, "Mat,CV_8S,2,2,2\n1,5,3,7,2,6,4,-1"},
    {cv::Mat(1, 2, CV_8UC3, cv::Scalar(0, 128, 255)), "Mat,CV_8UC3,1,2\n0,128,255,0,128,255"},
    {cv::Mat(1, 1, CV_16UC2, cv::Scalar(65535, 1)), "Mat,Unknown type: 10,1,1\n65535,1"},
    {cv::Mat_<double>({1, 5}, {0.1, 1234567, 1e-5, -INFINITY, NAN}), "Mat,CV_64F,1,5\n0.1,1.23457e+06,1e-05,-inf,nan"},
    {cv::Mat(), "Mat,CV_8U,0,0\n"}};
  for (const auto& row : rows)
    EXPECT_EQ(row.text, textOf(row.matrix, SerializationFormat::CSV));
}

TEST(MatData, comesBackFromText)
{
  const cv::Mat cube({2, 3, 4}, CV_32F);
  cv::randu(cube, -1, 1);
  // Values stay below 0.125, where six significant digits leave an error of about 5e-7 at most,
  // within the limit of 1e-6.
  cube *= 0.125;
  for (const cv::Mat& matrix : {MATRIX, MATRIX.col(1), cube})
    EXPECT_LE(
      cv::norm(matrix, matrixOf(textOf(matrix, SerializationFormat::CSV), SerializationFormat::CSV), cv::NORM_INF),
      1e-6);
  EXPECT_TRUE(areSame(cv::Mat_<float>({1, 3}, {INFINITY, -INFINITY, 2}),
                      matrixOf("Mat,CV_32F,1,3\r\ninf,-1.#INF,2\r\n", SerializationFormat::CSV)));
  EXPECT_TRUE(matrixOf(textOf(cv::Mat(), SerializationFormat::CSV), SerializationFormat::CSV).empty());
  // The mode decides how values are read, even if the header says "compact". NaN needs isnan(), as
  // it does not equal itself.
  EXPECT_TRUE(std::isnan(matrixOf("Mat,CV_32F,1,1,compact\nnan", SerializationFormat::CSV).at<float>(0)));
}

TEST(MatData, comesBackFromItsMemoryBitForBit)
{
  for (const int type : {CV_8U, CV_32FC2, CV_64F})
  {
    const cv::Mat matrix({3, 2, 4}, type);
    cv::randu(matrix, 0, 255);
    EXPECT_TRUE(areSame(matrix, matrixOf(textOf(matrix, SerializationFormat::Compact), SerializationFormat::Compact)));
  }
  // The two values of this column lie 12 bytes apart, with other columns between them, so they are
  // no single block of memory.
  EXPECT_THROW(textOf(MATRIX.col(1), SerializationFormat::Compact), FailedAssertionException);
}

TEST(MatData, setsMissingValuesToZeroAndIgnoresSurplusOnes)
{
  const LogRecorder log;
  EXPECT_TRUE(areSame(cv::Mat_<float>({1, 3}, {7, 0, 0}), matrixOf("Mat,CV_32F,1,3\n7", SerializationFormat::CSV)));
  EXPECT_TRUE(areSame(cv::Mat_<float>({1, 1}, {7}), matrixOf("Mat,CV_32F,1,1\n7,8,9", SerializationFormat::CSV)));
  EXPECT_EQ(1u, log.warnings().size());
}

TEST(MatData, refusesBadTextAndKeepsItsMatrix)
{
  const struct
  {
    const char* text;
    unsigned int mode;
    const char* message;
  } rows[] = {
    {"", SerializationFormat::CSV, "Assertion failed: header_entries.size() > 2"},
    {"Mat,CV_32F\n1", SerializationFormat::CSV, "Assertion failed: header_entries.size() > 2"},
    {"Mut,CV_32F,1,1\n1", SerializationFormat::CSV, "Assertion failed: data_type == \"Mat\""},
    {"Mat,CV_32,1,1\n1", SerializationFormat::CSV, "Cannot convert \"CV_32\" to OpenCV matrix type."},
    {"Mat,CV_32F,1,x\n1", SerializationFormat::CSV, "Could not convert the string \"x\" to the requested type."},
    {"Mat,CV_32F,1,2\n1,y", SerializationFormat::CSV, "Could not convert the string \"y\" to the requested type."},
    {"Mat,CV_8UC3,1,1\n1", SerializationFormat::CSV, "Assertion failed: mat.channels() == 1"},
    {"Mat,CV_8U,1,1\n1", SerializationFormat::CSV, "Assertion failed: false"},
    {"Mat,CV_32F,1,2,compact\n1234567", SerializationFormat::Compact, "Assertion failed: !stream.fail()"}};
  MatData data(MATRIX);
  for (const auto& row : rows)
  {
    std::stringstream stream(row.text);
    try
    {
      data.deserialize(stream, row.mode);
      ADD_FAILURE() << row.text;
    }
    catch (const ExceptionBase& exception)
    {
      EXPECT_EQ(row.message, exception.getMessage());
    }
  }
  // Three header entries pass the check for more than two, so this text fails at a later point
  // than the rows above.
  std::stringstream noSizes("Mat,CV_32F,compact\n1,2");
  EXPECT_ANY_THROW(data.deserialize(noSizes, SerializationFormat::CSV));
  // Checking the product alone would miss some of these: -1 * -2 is positive, 65536 * 65536 wraps
  // to 0 in 32 bits and 65536 to the fourth power does so in 64 bits. The last one would need 40
  // GB for two given values.
  for (const char* sizes : {"-1,2", "-1,-2", "65536,65536,65536,65536", "65536,65536", "100000000,100"})
  {
    for (const unsigned int mode : {SerializationFormat::CSV, SerializationFormat::Compact})
    {
      std::stringstream stream(std::string("Mat,CV_32F,") + sizes + "\n1,2");
      EXPECT_THROW(data.deserialize(stream, mode), InvalidValueException) << sizes;
    }
  }
  // The same address shows that no failed attempt has replaced the matrix.
  EXPECT_EQ(MATRIX.data, data.getData().data);
}

TEST(MatData, describesItsShape)
{
  const std::string order = "<font color=\"#000080\">Tensor of order</font>: ";
  const std::string size = "<br /><font color=\"#000080\">Size</font>: ";
  // Dimensions of size 1 do not count: 5 x 1 has order 1 and 1 x 1 has order 0, like an empty
  // matrix.
  const struct
  {
    cv::Mat matrix;
    unsigned int dimensionality;
    std::string beginning;
  } rows[] = {{cv::Mat(), 0, "Empty data.<hr />Implementation: <tt>lirka::aux::MatData</tt>"},
              {cv::Mat(1, 1, CV_8U), 0, order + "0 (as 1 x 1 matrix)<hr /><table>"},
              {cv::Mat(5, 1, CV_8U), 1, order + "1" + size + "5 (as 5 x 1 matrix)<hr />"},
              {cv::Mat(1, 4, CV_8U), 1, order + "1" + size + "4 (as 1 x 4 matrix)<hr />"},
              {MATRIX, 2,
               order + "2" + size
                 + "2 x 3<hr /><table><tr><td>Numeric type: </td><td>CV_32F</td></tr>"
                   "<tr><td>Channels: </td><td>1</td><tr><td>Bytes: </td><td>24 (continuous)</td></table><br />"},
              {cv::Mat({2, 3, 4}, CV_8U), 3, order + "3" + size + "2 x 3 x 4<hr />"}};
  for (const auto& row : rows)
  {
    const MatData data(row.matrix);
    EXPECT_EQ(row.dimensionality, data.getDimensionality());
    EXPECT_EQ(row.beginning, data.getDescription().substr(0, row.beginning.size()));
  }
}

TEST(MatData, copiesPixelsOnlyWhenAskedTo)
{
  const MatData data(MATRIX.clone());
  const auto clone = boost::dynamic_pointer_cast<MatData>(data.clone());
  const auto copy = boost::make_shared<MatData>();
  copy->copyValueFrom(clone);
  const DataPtr sharing = boost::make_shared<DataTemplate<cv::Mat>>(data.getData())->clone();
  // Assigning a scalar writes into the existing pixels instead of replacing the matrix, so whoever
  // shares them sees the 9.
  const_cast<cv::Mat&>(data.getData()) = cv::Scalar(9);
  EXPECT_TRUE(areSame(MATRIX, clone->getData()));
  EXPECT_TRUE(areSame(MATRIX, copy->getData()));
  EXPECT_EQ(data.getData().data, boost::dynamic_pointer_cast<DataTemplate<cv::Mat>>(sharing)->getData().data);
  EXPECT_THROW(copy->copyValueFrom(boost::make_shared<UnitData>()), TypeMismatchException);
}

TEST(MatData, writesHeaderAndValuesOfOneMomentWhileOthersChangeThem)
{
  MatData data(cv::Mat_<float>({1, 1}, {1}));
  std::atomic<bool> isDone{false};
  std::thread writer([&] {
    for (int size = 1; !isDone; size = 4 - size)
    {
      const QWriteLocker locker(&data.getLock());
      // Each matrix is filled with its own width, 1 or 3 in turn. A header of one matrix with
      // values of the other would therefore give a text that is not expected.
      data.setData(cv::Mat(1, size, CV_32F, cv::Scalar(size)));
    }
  });
  std::set<std::string> texts;
  // Goes on until two different texts were seen. A mixed one also counts here, but then fails the
  // comparison below.
  while (texts.size() < 2)
    for (int i = 0; i < 500; ++i)
    {
      std::stringstream stream;
      data.serialize(stream, SerializationFormat::CSV);
      texts.insert(stream.str());
    }
  isDone = true;
  writer.join();
  EXPECT_EQ((std::set<std::string>{"Mat,CV_32F,1,1\n1", "Mat,CV_32F,1,3\n3,3,3"}), texts);
}

TEST(DoubleData, isAMatrixOfOneNumber)
{
  DoubleData data(2.5);
  EXPECT_EQ(CV_64F, data.getCvType());
  EXPECT_EQ(0u, data.getDimensionality());
  data.setData(cv::Mat());
  data.setData(0.1);
  EXPECT_EQ(0.1, data.getData().at<double>(0, 0));
}

TEST(MatrixIterator, runsThroughDimensionZeroFirst)
{
  const cv::Mat matrix(2, 3, CV_8U);
  std::vector<std::vector<int>> visited;
  MatrixIterator position(matrix);
  // The first position is valid before any increment, and increment() returns false after the last
  // one.
  do
    visited.push_back(position.getCurrentIndexVector());
  while (position.increment());
  EXPECT_EQ((std::vector<std::vector<int>>{{0, 0}, {1, 0}, {0, 1}, {1, 1}, {0, 2}, {1, 2}}), visited);
}
