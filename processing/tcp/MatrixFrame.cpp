/*
 * Packs a matrix into a run of bytes, unpacks it again and cuts such runs out of a stream. A frame
 * is a line of text with type and sizes, the raw elements, a checksum over both and an end mark.
 * FrameBuffer gathers bytes until an end mark arrives and hands out the newest frame without it,
 * which is the form that decodeFrame() takes. The header also tells the buffer when a frame has
 * grown too long to be kept.
 */
#include "processing/tcp/MatrixFrame.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/math/matrixTypes.h"
#include "auxiliaries/numberText.h"
#include "auxiliaries/stringFunctions.h"
#include "auxiliaries/systemFunctions.h"

#include <numeric>

namespace lirka::proc::tcp
{
namespace
{
const std::string CHECKSUM_MARKER = "CHK-SM";
const std::string END_MARKER = "E-N-D!";
// The greatest number of 32 bits, 4294967295, has ten digits.
constexpr size_t LONGEST_CHECKSUM = 10;
constexpr size_t LONGEST_HEADER = 1024;
constexpr size_t LONGEST_FRAME = 1 << 30;
constexpr size_t LONGEST_UNREADABLE_FRAME = 1 << 24; // read to its end, so that the user hears what is wrong with it

std::string headerOf(const cv::Mat& matrix)
{
  std::string header = "Mat," + aux::math::matrixTypeToString(matrix);
  for (int i = 0; i < matrix.dims; ++i)
    header += "," + std::to_string(matrix.size[i]);
  return header + ",compact\n";
}

std::string checksumOf(const char* text, size_t size)
{
  return std::to_string(aux::generateCR32Checksum(text, static_cast<int>(size)));
}

// The first two entries are the word "Mat" and the type, so the sizes begin at index 2.
std::vector<int> sizesIn(const std::vector<std::string>& header)
{
  std::vector<int> sizes;
  for (size_t i = 2; i < header.size() && header[i] != "compact"; ++i)
    sizes.push_back(aux::numberFromText<int>(header[i]));
  return sizes;
}

struct Header
{
  size_t length; // with the line's end
  int type;
  std::vector<int> sizes;
  double bytesOfElements; // may be more than any integer holds
};

Header readHeader(const char* text, size_t size)
{
  // The search for the line's end stops after LONGEST_HEADER bytes, however much text follows.
  const std::string line(text, std::find(text, text + std::min(size, LONGEST_HEADER), '\n'));
  std::vector<std::string> header_entries;
  aux::split(line, ",", header_entries);
  LIRKA_ASSERT(header_entries.size() > 2);
  const std::string& data_type = header_entries[0];
  LIRKA_ASSERT(data_type == "Mat");
  const int type = aux::math::matrixTypeFromString(header_entries[1]);
  const std::vector<int> sizes = sizesIn(header_entries);
  // A cv::Mat has at most 32 dimensions.
  LIRKA_ASSERT(!sizes.empty() && sizes.size() <= 32);
  LIRKA_ASSERT(*std::min_element(sizes.begin(), sizes.end()) > 0);
  // The start value is a double, so the whole product is computed as one. With an int large sizes
  // would overflow and could pass for a small matrix.
  const auto bytes = std::accumulate(sizes.begin(), sizes.end(), double(CV_ELEM_SIZE(type)), std::multiplies<>());
  return {line.size() + 1, type, sizes, bytes};
}

/// The header comes from anybody: it is believed only as far as there are elements.
cv::Mat parse(const char* text, size_t size)
{
  const Header header = readHeader(text, size);
  LIRKA_ASSERT(header.length + header.bytesOfElements <= size);
  // This cv::Mat merely points into the text, and clone() gives the result memory of its own, so
  // it may outlive the frame. The cast is for the constructor's sake; nothing is written.
  return cv::Mat(header.sizes, header.type, const_cast<char*>(text + header.length)).clone();
}

/// How long a frame can be that begins like this.
size_t limitOf(const std::string& beginning)
try
{
  // For 100 x 100 elements of 4 bytes the limit is 40000 plus the header and 6 + 10 + 6 = 22 bytes
  // for the rest. The minimum is taken before the cast, as the double may exceed size_t.
  const Header header = readHeader(beginning.data(), beginning.size());
  const size_t rest = CHECKSUM_MARKER.size() + LONGEST_CHECKSUM + END_MARKER.size();
  return static_cast<size_t>(std::min<double>(header.length + header.bytesOfElements + rest, LONGEST_FRAME));
}
catch (const std::exception&)
{
  return LONGEST_UNREADABLE_FRAME;
}
}

std::string encodeFrame(const cv::Mat& matrix)
{
  // The elements are appended as one block, so there must be no gaps between the rows.
  LIRKA_ASSERT(matrix.isContinuous());
  const size_t size = matrix.total() * matrix.elemSize();
  std::string frame = headerOf(matrix);
  frame.reserve(frame.size() + size + 32);
  frame.append(matrix.ptr<char>(), size);
  const std::string checksum = checksumOf(frame.data(), frame.size());
  return frame.append(CHECKSUM_MARKER).append(checksum).append(END_MARKER);
}

std::optional<cv::Mat> decodeFrame(const std::string& frame)
{
  const size_t marker = frame.rfind(CHECKSUM_MARKER); // The elements may hold the same bytes by chance.
  // All that follows the marker has to equal the checksum, so a frame that still has its end mark
  // is refused too.
  if (marker == std::string::npos
      || frame.compare(marker + CHECKSUM_MARKER.size(), std::string::npos, checksumOf(frame.data(), marker)) != 0)
    return std::nullopt;
  return parse(frame.data(), marker);
}

bool FrameBuffer::append(const char* data, size_t size)
{
  // An end may have begun with the bytes before.
  const size_t searchFrom = mBytes.size() - std::min(mBytes.size(), END_MARKER.size() - 1);
  mBytes.append(data, size);
  mBegin = 0;
  mEnd = mBytes.find(END_MARKER, searchFrom);
  if (mEnd == std::string::npos)
  {
    dropWhatIsTooLong();
    return false;
  }
  // Goes on to the last end mark: "aE-N-D!bE-N-D!c" leaves mBegin at 7 and mEnd at 8, so
  // takeNewest() returns "b" and keeps "c".
  for (size_t next; (next = mBytes.find(END_MARKER, mEnd + END_MARKER.size())) != std::string::npos; mEnd = next)
    mBegin = mEnd + END_MARKER.size();
  return true;
}

void FrameBuffer::dropWhatIsTooLong()
{
  // The limit is found once, as soon as a whole header must be there. It outlasts the dropping
  // below, so the remainder of an overlong frame is held to it as well, until takeNewest() sets it
  // back.
  if (mLimit == 0 && mBytes.size() >= LONGEST_HEADER)
    mLimit = limitOf(mBytes);
  if (mLimit > 0 && mBytes.size() > mLimit)
    mBytes = mBytes.substr(mBytes.size() - END_MARKER.size()); // The end may have begun.
}

// To be called right after an append() that returned true. A further append() would search from
// the last few old bytes on and lose the end found before.
std::string FrameBuffer::takeNewest()
{
  // The memory of a large frame goes with it.
  std::string newest = std::exchange(mBytes, mBytes.substr(mEnd + END_MARKER.size()));
  mLimit = 0;
  // First the tail, then the front: erasing the front first would shift mEnd.
  newest.resize(mEnd);
  newest.erase(0, mBegin);
  return newest;
}
}
