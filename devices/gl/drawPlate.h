#pragma once

#include <opencv2/core/types.hpp>
#include <vector>

namespace lirka::dev::gl
{
/// A plate between two places along y. Its outline in the plane of x and z must be convex.
void drawPlate(std::vector<cv::Point2f> outline, float from, float to, bool asWireFrame);
}
