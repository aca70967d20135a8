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

std::vector<int> sizesIn(const std::vector<std::string>& header)
{
  std::vector<int> sizes;
  for (size_t i = 2; i < header.size() && header[i] != "compact"; ++i)
    sizes.push_back(aux::numberFromText<int>(header[i]));
  return sizes;
}

/// The header comes from anybody: it is believed only as far as there are elements.
cv::Mat parse(const char* text, size_t size)
{
  const std::string line(text, std::find(text, text + size, '\n'));
  std::vector<std::string> header_entries;
  aux::split(line, ",", header_entries);
  LIRKA_ASSERT(header_entries.size() > 2);
  const std::string& data_type = header_entries[0];
  LIRKA_ASSERT(data_type == "Mat");
  const int type = aux::math::matrixTypeFromString(header_entries[1]);
  const std::vector<int> sizes = sizesIn(header_entries);
  LIRKA_ASSERT(!sizes.empty() && sizes.size() <= 32);
  const auto bytes = std::accumulate(sizes.begin(), sizes.end(), double(CV_ELEM_SIZE(type)), std::multiplies<>());
  const size_t start = line.size() + 1;
  LIRKA_ASSERT(*std::min_element(sizes.begin(), sizes.end()) > 0);
  LIRKA_ASSERT(start + bytes <= size);
  return cv::Mat(sizes, type, const_cast<char*>(text + start)).clone();
}
}

std::string encodeFrame(const cv::Mat& matrix)
{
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
    return false;
  for (size_t next; (next = mBytes.find(END_MARKER, mEnd + END_MARKER.size())) != std::string::npos; mEnd = next)
    mBegin = mEnd + END_MARKER.size();
  return true;
}

std::string FrameBuffer::takeNewest()
{
  std::string newest = mBytes.substr(mBegin, mEnd - mBegin);
  mBytes.erase(0, mEnd + END_MARKER.size());
  return newest;
}
}
