/*
 * Draws a chain as plain solids in a fixed order: the base, each joint with the link that follows
 * it, the end effector, then the arrows for its motion. Poses are read from the chain anew on each
 * draw. The helpers share OpenGL's matrix stack: the matrix below the top is the scene's, and a
 * shape begins by going back to it, so that the transformation of one does not reach the next.
 */
#include "devices/gl/KinematicChain.h"

#include "auxiliaries/gl/drawingFunctions.h"
#include "devices/KinematicChain.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
namespace
{
constexpr float FULL = 1, HALF = .5f;
}

// Popping drops the current matrix and pushing copies the one below, so the depth stays the same.
// The scene's matrix must have been pushed before, or the pop underflows.
void returnToScene()
{
  glPopMatrix();
  glPushMatrix();
}

void moveTo(const cv::Mat& transformation)
{
  returnToScene();
  // OpenGL reads a matrix column by column, cv::Mat stores it row by row. Transposed, the
  // translation lands in elements 12 to 14. The input must hold 4 x 4 floats.
  const cv::Mat columnByColumn = transformation.t();
  glMultMatrixf(columnByColumn.ptr<float>());
}

KinematicChain::KinematicChain(const KinematicChainPtr& chain)
  : ObjectVisualization(chain->getRootCoordinateFrame(), "no type", 1, 0, 0),
    mKinematicChain(chain)
{}

void KinematicChain::draw()
{
  prepareDraw();
  if (!isVisible())
    return;
  drawBase();
  const unsigned int numberOfJoints = mKinematicChain->getNumberOfJoints();
  if (numberOfJoints == 0)
    return; // Nothing carries an end effector.
  for (unsigned int joint = 0; joint < numberOfJoints; ++joint)
    drawSegment(joint);
  drawEndEffector();
  if (mDisplayEndEffectorVelocity)
    drawEndEffectorVelocity();
  if (mDisplayEndEffectorAcceleration)
    drawEndEffectorAcceleration();
}

void KinematicChain::drawBase()
{
  constexpr float RADIUS = .1f, HALF_THICKNESS = .005f;
  if (!mDisplayBase)
    return;
  const cv::Mat root = mKinematicChain->getRootTransformation();
  if (mKinematicChain->getNumberOfJoints() > 0)
    drawLink(root, mKinematicChain->getJointTransformation(0));
  // Comes after drawLink, which would leave the root's frame again.
  moveTo(root);
  useColor(FULL);
  aux::gl::drawTorus(RADIUS, .015f, getResolution(), getResolution(), isDrawnAsWireFrame());
  useColor(HALF);
  glTranslatef(0, 0, HALF_THICKNESS);
  aux::gl::drawDisk(0, RADIUS, getResolution(), getResolution(), false, isDrawnAsWireFrame());
  // From .005 above the root's plane to .005 below it.
  glTranslatef(0, 0, -2 * HALF_THICKNESS);
  aux::gl::drawDisk(0, RADIUS, getResolution(), getResolution(), true, isDrawnAsWireFrame());
}

void KinematicChain::drawSegment(unsigned int joint)
{
  const cv::Mat start = mKinematicChain->getJointTransformation(joint);
  // Of seven joints, joint 6 is the last, and its link ends at the end effector.
  const bool isLast = joint + 1 >= mKinematicChain->getNumberOfJoints();
  drawJoint(start);
  drawLink(start, isLast ? mKinematicChain->getEndEffectorTransformation()
                         : mKinematicChain->getJointTransformation(joint + 1));
}

void KinematicChain::drawEndEffector() { drawJoint(mKinematicChain->getEndEffectorTransformation()); }

void KinematicChain::drawJoint(const cv::Mat& transformation)
{
  moveTo(transformation);
  useColor(FULL);
  aux::gl::drawSphere(mJointRadius, getResolution(), getResolution(), isDrawnAsWireFrame());
}

void KinematicChain::drawLink(const cv::Mat& from, const cv::Mat& to)
{
  returnToScene();
  useColor(HALF);
  // Column 3 of a transformation is its position in the scene, so no frame is entered here.
  aux::gl::drawCone(from.col(3), to.col(3), mLinkRadius, mLinkRadius, getResolution(), isDrawnAsWireFrame());
}

void KinematicChain::drawEndEffectorVelocity()
{
  useColor(HALF);
  drawMotion(mKinematicChain->calculateEndEffectorPosition(), mKinematicChain->calculateEndEffectorVelocity());
}

void KinematicChain::drawEndEffectorAcceleration()
{
  useColor(FULL);
  // Begins at the tip of the velocity: position .5, velocity .2 and acceleration .1 give an arrow
  // from .7 to .8.
  drawMotion(mKinematicChain->calculateEndEffectorPosition() + mKinematicChain->calculateEndEffectorVelocity(),
             mKinematicChain->calculateEndEffectorAcceleration());
}

void KinematicChain::drawMotion(const cv::Mat& start, const cv::Mat& motion)
{
  returnToScene();
  aux::gl::drawArrow(start, start + motion, .005f, .015f, .05f, getResolution(), false);
}

void KinematicChain::useColor(float brightness)
{
  aux::gl::setColor(brightness * static_cast<float>(getColorR()), brightness * static_cast<float>(getColorG()),
                    brightness * static_cast<float>(getColorB()));
}
}
