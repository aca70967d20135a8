#pragma once

#include <opencv2/core/mat.hpp>
#include <optional>
#include <string>
#include <utility>

namespace lirka::proc::tcp
{
/// The bytes that carry one matrix from architecture to architecture: its compact form, "CHK-SM", the checksum in
/// decimal, and "E-N-D!".
std::string encodeFrame(const cv::Mat& matrix);

/// What encodeFrame() was given, from a frame without its end; none when the checksum does not fit. Throws the
/// exceptions of MatData for a sound frame that holds no readable matrix.
std::optional<cv::Mat> decodeFrame(const std::string& frame);

/// Finds the frames in a stream of bytes. It keeps no more of one than the frame's header announces, and never more
/// than a gigabyte: whoever is connected may send without end.
class FrameBuffer
{
public:
  /// Whether these bytes complete a frame.
  bool append(const char* data, size_t size);
  /// The frame that was completed last; those before it are out of date and dropped.
  std::string takeNewest();
  void clear() { std::exchange(*this, {}); } // A mere assignment would keep the memory.

private:
  void dropWhatIsTooLong();

  std::string mBytes;
  size_t mBegin = 0; // of the newest frame
  size_t mEnd = 0;
  size_t mLimit = 0; // of the present frame; 0 until its header is known
};
}
