#pragma once

#include <opencv2/core/mat.hpp>
#include <optional>
#include <string>

namespace lirka::proc::tcp
{
/// The bytes that carry one matrix from architecture to architecture: its compact form, "CHK-SM", the checksum in
/// decimal, and "E-N-D!".
std::string encodeFrame(const cv::Mat& matrix);

/// What encodeFrame() was given, from a frame without its end; none when the checksum does not fit. Throws the
/// exceptions of MatData for a sound frame that holds no readable matrix.
std::optional<cv::Mat> decodeFrame(const std::string& frame);

/// Finds the frames in a stream of bytes.
class FrameBuffer
{
public:
  /// Whether these bytes complete a frame.
  bool append(const char* data, size_t size);
  /// The frame that was completed last; those before it are out of date and dropped.
  std::string takeNewest();
  void clear() { mBytes.clear(); }

private:
  std::string mBytes;
  size_t mBegin = 0; // of the newest frame
  size_t mEnd = 0;
};
}
