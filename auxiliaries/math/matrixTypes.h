#pragma once

#include <string>

namespace cv
{
class Mat;
}

namespace lirka::aux::math
{
/// Such as "CV_32F" or "CV_8UC3". Types without a name give "Unknown type: " and their code.
std::string matrixTypeToString(const cv::Mat& matrix);
/// Reads everything that matrixTypeToString() writes; throws UnknownTypeException for other texts.
int matrixTypeFromString(const std::string& name);
}
