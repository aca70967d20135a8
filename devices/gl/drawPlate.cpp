#include "devices/gl/drawPlate.h"

#include <GL/gl.h>
#include <opencv2/imgproc.hpp>

namespace lirka::dev::gl
{
namespace
{
/// Its corners are to be given as they lie around it when seen from where y is negative.
template<class Iterator> void drawFace(Iterator begin, Iterator end, float y, float normal)
{
  glBegin(GL_POLYGON);
  glNormal3f(0, normal, 0);
  for (; begin != end; ++begin)
    glVertex3f(begin->x, y, begin->y);
  glEnd();
}

void drawRim(const cv::Point2f& start, const cv::Point2f& end, float from, float to)
{
  const cv::Point2f edge = (end - start) / cv::norm(end - start);
  glBegin(GL_QUADS);
  glNormal3f(edge.y, 0, -edge.x);
  glVertex3f(start.x, from, start.y);
  glVertex3f(start.x, to, start.y);
  glVertex3f(end.x, to, end.y);
  glVertex3f(end.x, from, end.y);
  glEnd();
}
}

void drawPlate(std::vector<cv::Point2f> outline, float from, float to, bool asWireFrame)
{
  // Light falls on the side from which corners lie counter-clockwise.
  if (cv::contourArea(outline, true) < 0)
    std::reverse(outline.begin(), outline.end());
  glPolygonMode(GL_FRONT_AND_BACK, asWireFrame ? GL_LINE : GL_FILL);
  drawFace(outline.begin(), outline.end(), from, -1);
  drawFace(outline.rbegin(), outline.rend(), to, 1);
  for (size_t i = 0; i < outline.size(); ++i)
    drawRim(outline[i], outline[(i + 1) % outline.size()], from, to);
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
}
}
