/*
 * Draws a scene in OpenGL's feedback mode and reduces the corners it returns to a bounding box in
 * scene coordinates, which expectBox() compares with the expected one. The context has to be
 * current before any OpenGL call, so the constructor sets it up first.
 */
#pragma once

#include "auxiliaries/gl/Scene.h"

#include <GL/gl.h>
#include <QOffscreenSurface>
#include <QOpenGLContext>
#include <gtest/gtest.h>
#include <opencv2/core/mat.hpp>

struct Box
{
  // Starts inside out, so that the first corner replaces both bounds. If nothing is drawn, from
  // stays greater than to.
  cv::Vec3d from{1e9, 1e9, 1e9};
  cv::Vec3d to{-1e9, -1e9, -1e9};
};

/// A scene of its own for each test, which can tell what space its objects take.
class DrawnScene : public ::testing::Test
{
protected:
  static constexpr int WINDOW = 1000;
  static constexpr double RANGE = 2; // Everything is drawn between -RANGE and RANGE.

  DrawnScene()
  {
    mSurface.create();
    EXPECT_TRUE(mContext.create() && mContext.makeCurrent(&mSurface));
    glViewport(0, 0, WINDOW, WINDOW);
    glDepthRange(0, 1);
    glMatrixMode(GL_PROJECTION);
    // Near and far are swapped so that depth grows with z: -2 becomes 0 and 2 becomes 1. include()
    // can therefore treat all three axes alike.
    glOrtho(-RANGE, RANGE, -RANGE, RANGE, RANGE, -RANGE);
    glMatrixMode(GL_MODELVIEW);
    mScene.drawFloor(false);
    mScene.initGl();
  }

  /// The space that the scene takes, as OpenGL tells it.
  Box measure()
  {
    std::vector<float> tokens(1 << 20);
    glFeedbackBuffer(static_cast<GLsizei>(tokens.size()), GL_3D, tokens.data());
    // The buffer must be set before this mode begins. From here on OpenGL writes tokens and
    // corners instead of pixels.
    glRenderMode(GL_FEEDBACK);
    mScene.draw();
    // Leaving the mode returns how many floats were written, or a negative number if they did not
    // fit; the loop then does nothing.
    const int count = glRenderMode(GL_RENDER);
    EXPECT_GE(count, 0) << "The buffer is too small.";
    Box box;
    for (int i = 0; i < count;)
    {
      const float token = tokens.at(static_cast<size_t>(i++));
      // A line has two corners, a polygon gives their number in the next float, and any other
      // token is read as having one. GL_3D makes each corner three floats.
      int corners = token == GL_LINE_TOKEN || token == GL_LINE_RESET_TOKEN ? 2 : 1;
      if (token == GL_POLYGON_TOKEN)
        corners = static_cast<int>(tokens.at(static_cast<size_t>(i++)));
      for (; corners > 0; --corners, i += 3)
        include(&tokens.at(static_cast<size_t>(i)), box);
    }
    return box;
  }

  lirka::aux::gl::Scene mScene;

private:
  static void include(const float* corner, Box& box)
  {
    // Window x = 750 gives 0.75 * 4 - 2 = 1, and depth 0.5 gives 0.
    const cv::Vec3d place =
      cv::Vec3d(corner[0] / WINDOW, corner[1] / WINDOW, corner[2]) * 2 * RANGE - cv::Vec3d::all(RANGE);
    for (int axis = 0; axis < 3; ++axis)
    {
      box.from[axis] = std::min(box.from[axis], place[axis]);
      box.to[axis] = std::max(box.to[axis], place[axis]);
    }
  }

  QOffscreenSurface mSurface;
  QOpenGLContext mContext;
};

inline void expectBox(const cv::Vec3d& from, const cv::Vec3d& to, const Box& box)
{
  // Allows half a pixel, as one of the 1000 pixels spans 0.004.
  EXPECT_LT(cv::norm(from, box.from, cv::NORM_INF), .002) << from << " differs from " << box.from;
  EXPECT_LT(cv::norm(to, box.to, cv::NORM_INF), .002) << to << " differs from " << box.to;
}
