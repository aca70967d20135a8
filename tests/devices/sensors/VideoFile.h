#pragma once

#include <QTemporaryDir>
#include <opencv2/videoio.hpp>

/// A video whose grey values tell neighbouring frames apart. They repeat after 25 frames.
inline std::string writeVideo(const QTemporaryDir& folder, const char* name, int frames, double frameRate = 25,
                              const char* code = "MJPG")
{
  const std::string file = folder.filePath(name).toStdString();
  cv::VideoWriter writer(file, cv::CAP_FFMPEG, cv::VideoWriter::fourcc(code[0], code[1], code[2], code[3]), frameRate,
                         {64, 48});
  for (int i = 0; i < frames; ++i)
    writer.write(cv::Mat(48, 64, CV_8UC3, cv::Scalar::all(10 * (i % 25))));
  return file;
}

/// The frame that such an image shows, from 0 to 24; -1 when there is none.
inline int frameOf(const cv::Mat& image) { return image.empty() ? -1 : cvRound(image.at<cv::Vec3b>(24, 32)[0] / 10.0); }
