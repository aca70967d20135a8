/*
 * Writes matrices as a header line followed by text or raw memory, and reads them back. The
 * private writers leave locking to the public methods, so that serialize() can keep one read lock
 * over header and data. Reading goes the other way round: readHeader() checks the announced sizes
 * against the rest of the stream and allocates a matrix, readText() or readMemory() fills it, and
 * only then does deserialize() lock and store it.
 */
#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/MatrixIterator.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/math/matrixTypes.h"
#include "auxiliaries/sixDigits.h"
#include "auxiliaries/stringFunctions.h"

#include <QReadLocker>
#include <QWriteLocker>
#include <charconv>
#include <istream>
#include <ostream>

namespace lirka::aux
{
namespace
{
// The shortest exact text of a double takes up to 24 characters, as -2.2250738585072014e-308 does,
// which leaves room for the comma.
constexpr int LONGEST_NUMBER = 32;

char* write(char* to, int number, bool) { return std::to_chars(to, to + LONGEST_NUMBER, number).ptr; }

/// Exactly: with as many digits as it takes to read the same number again.
template<class Number> char* write(char* to, Number number, bool isExact)
{
  return isExact ? std::to_chars(to, to + LONGEST_NUMBER, number).ptr : writeSixDigits(to, number);
}

// Asks the stream once for many values: recordings write millions of them a second.
template<class Element, class Number> void writeValues(std::ostream& stream, const cv::Mat& matrix)
{
  char text[4096];
  // Up to this point, 4064 characters in, a number of 31 characters and its comma still fit.
  const char* const nearlyFull = text + sizeof text - LONGEST_NUMBER;
  const bool isExact = stream.precision() > 6; // that of a fresh stream
  char* to = text;
  MatrixIterator position(matrix);
  do
  {
    const auto* element = matrix.ptr<Element>(position.getCurrentIndex());
    // The comma is added by the loop's own step, after each number, and thus also after the last
    // one.
    for (int channel = 0; channel < matrix.channels(); ++channel, *to++ = ',')
    {
      if (to > nearlyFull)
      {
        stream.write(text, to - text);
        to = text;
      }
      to = write(to, static_cast<Number>(element[channel]), isExact);
    }
  } while (position.increment());
  // Leaves out the last comma. There is one in the buffer, because emptying it is followed by
  // another number. This needs a matrix with elements, which writeData() ensures.
  stream.write(text, to - text - 1);
}

void writeText(std::ostream& stream, const cv::Mat& matrix)
{
  switch (matrix.depth())
  {
  // Integers pass as int to reach the write() that ignores the precision and gives all digits.
  case CV_8U: return writeValues<uchar, int>(stream, matrix);
  case CV_8S: return writeValues<schar, int>(stream, matrix);
  case CV_16U: return writeValues<ushort, int>(stream, matrix);
  case CV_16S: return writeValues<short, int>(stream, matrix);
  case CV_32S: return writeValues<int, int>(stream, matrix);
  case CV_32F: return writeValues<float, float>(stream, matrix);
  case CV_64F: return writeValues<double, double>(stream, matrix);
  // Half floats are widened to float, which holds each of their values exactly.
  default: return writeValues<cv::float16_t, float>(stream, matrix);
  }
}
}

void MatData::writeHeader(std::ostream& stream, unsigned int mode) const
{
  stream << "Mat," << math::matrixTypeToString(mData);
  for (int i = 0; i < mData.dims; ++i)
    stream << "," << mData.size[i];
  // A default-constructed matrix has no dimensions, but readHeader() demands at least one size.
  if (mData.dims == 0)
    stream << ",0,0";
  if (mode == SerializationFormat::Compact)
    stream << ",compact";
}

void MatData::writeData(std::ostream& stream, unsigned int mode) const
{
  if (mData.empty())
    return;
  if (mode != SerializationFormat::Compact)
    return writeText(stream, mData);
  // The memory goes out in one piece, which would be wrong for a view of some columns of a larger
  // matrix: its rows have gaps between them.
  LIRKA_ASSERT(this->mData.isContinuous());
  stream.write(mData.ptr<char>(), static_cast<std::streamsize>(mData.total() * mData.elemSize()));
}

void MatData::serializeHeader(std::ostream& stream, unsigned int mode) const
{
  QReadLocker locker(&getLock());
  writeHeader(stream, mode);
}

void MatData::serializeData(std::ostream& stream, unsigned int mode) const
{
  QReadLocker locker(&getLock());
  writeData(stream, mode);
}

void MatData::serialize(std::ostream& stream, unsigned int mode) const
{
  QReadLocker locker(&getLock());
  writeHeader(stream, mode);
  stream << std::endl;
  writeData(stream, mode);
}

namespace
{
// Stored text may come from a system that ends its lines in two characters.
std::string readLine(std::istream& stream)
{
  std::string line;
  std::getline(stream, line);
  if (!line.empty() && line.back() == '\r')
    line.pop_back();
  return line;
}

/// How many characters are left. Streams that cannot tell count as endless.
double countRest(std::istream& stream)
{
  // A header that ended the stream without a line end has set the end-of-file bit: nothing follows
  // it.
  if (!stream.good())
    return 0;
  const std::streamoff position = stream.tellg();
  if (position < 0)
  {
    // Error bits left by the question would make the reading that follows fail.
    stream.clear();
    return std::numeric_limits<double>::infinity();
  }
  const std::streamoff end = stream.seekg(0, std::ios::end).tellg();
  stream.seekg(position);
  return static_cast<double>(end - position);
}

/// Memory is taken only for what the text can hold, whatever its header announces. It may lack some values.
void checkSizes(const std::vector<int>& sizes, int type, double mostValues)
{
  constexpr double MOST_MISSING = 1e6;
  // Counted as double, because int would overflow: 70000 x 70000 is already 4.9e9.
  double values = 1;
  for (const int size : sizes)
    values *= size < 0 ? std::numeric_limits<double>::infinity() : size;
  const double mostInMemory = static_cast<double>(std::numeric_limits<int64_t>::max()) / CV_ELEM_SIZE(type);
  // The negated comparison also refuses NaN, which the sizes 0 and -1 produce as zero times
  // infinity. For an endless stream the limit in memory alone remains.
  if (!(values < std::min(mostValues + MOST_MISSING, mostInMemory)))
    LIRKA_THROW(InvalidValueException, "The header of a matrix announces more values than its text can hold.");
}

cv::Mat readHeader(std::istream& stream, unsigned int mode)
{
  std::vector<std::string> header_entries;
  split(readLine(stream), ",", header_entries);
  LIRKA_ASSERT(header_entries.size() > 2);
  const std::string& data_type = header_entries[0];
  LIRKA_ASSERT(data_type == "Mat");
  const int type = math::matrixTypeFromString(header_entries[1]);
  if (header_entries.back() == "compact")
  {
    // The word must go from the list in either case, or it would be parsed as a size below.
    LIRKA_ASSERT_NON_CRITICAL(mode == lirka::aux::SerializationFormat::Compact);
    header_entries.pop_back();
  }
  std::vector<int> sizes;
  for (size_t i = 2; i < header_entries.size(); ++i)
    sizes.push_back(fromString<int>(header_entries[i]));
  // A value in text takes at least a digit and a comma, so 100 characters hold about 50 values. In
  // compact mode 100 bytes hold 25 elements of four bytes.
  checkSizes(sizes, type, countRest(stream) / (mode == SerializationFormat::Compact ? CV_ELEM_SIZE(type) : 2));
  return cv::Mat(sizes, type);
}

void readMemory(std::istream& stream, cv::Mat& matrix)
{
  LIRKA_ASSERT(!stream.fail());
  stream.read(matrix.ptr<char>(), static_cast<std::streamsize>(matrix.total() * matrix.elemSize()));
  // read() sets the fail bit when fewer bytes arrive than asked for, so data that is cut short
  // ends here.
  LIRKA_ASSERT(!stream.fail());
}

float readNumber(const char* begin, const char* end)
{
  float number = 0;
  const auto [rest, error] = std::from_chars(begin, end, number);
  // from_chars() takes no leading blank or plus sign and may stop early. In these cases
  // fromString() gets the whole piece and decides.
  return rest == end && error == std::errc() ? number : fromString<float>(std::string(begin, end));
}

void warnOfMissingValues()
{
  Singleton<Log>::getInstance()->warning("The text of a matrix holds fewer values than its header announces. The "
                                         "missing ones are set to 0.",
                                         "lirka::aux::MatData::deserialize");
}

void readText(std::istream& stream, cv::Mat& mat)
{
  // Read before the checks, so that the stream moves past the data line even if the matrix is
  // empty.
  const std::string line = readLine(stream);
  LIRKA_ASSERT(mat.channels() == 1);
  // The constructor leaves the memory uninitialized; values missing from the text rely on this
  // zero.
  mat = cv::Scalar::all(0);
  if (mat.empty())
    return;
  if (mat.depth() != CV_32F)
    LIRKA_ASSERT(false);
  MatrixIterator position(mat);
  const char* const end = line.data() + line.size();
  const char* value = line.data();
  do
  {
    // After the last number the separator is the end itself, so value lands one behind it: hence
    // >=. For three elements "1,2" gives 1, 2 and 0 with a warning.
    if (value >= end)
      return warnOfMissingValues();
    const char* const separator = std::find(value, end, ',');
    *mat.ptr<float>(position.getCurrentIndex()) = readNumber(value, separator);
    value = separator + 1;
  } while (position.increment());
}
}

void MatData::deserialize(std::istream& stream, unsigned int mode)
{
  cv::Mat matrix = readHeader(stream, mode);
  if (mode == SerializationFormat::Compact)
    readMemory(stream, matrix);
  else
    readText(stream, matrix);
  // Locked only for the assignment, so that others can use the old matrix while the stream is
  // read.
  QWriteLocker locker(&getLock());
  mData = matrix;
}
}
