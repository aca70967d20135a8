#pragma once

#include "auxiliaries/gl/ObjectVisualization.h"
#include "devices/pointers.h"

namespace cv
{
class Mat;
}

namespace lirka::dev::gl
{
/// Draws a chain as a stick figure: spheres for its joints, cylinders for its links, and arrows for the motion of its
/// end effector. Models of real devices replace the three steps that draw its parts.
class KinematicChain : public aux::gl::ObjectVisualization
{
public:
  explicit KinematicChain(const KinematicChainPtr& chain);

  void draw() override;

  float getJointRadius() const { return mJointRadius; }
  float getLinkRadius() const { return mLinkRadius; }
  void setJointRadius(float radius) { mJointRadius = radius; }
  void setLinkRadius(float radius) { mLinkRadius = radius; }
  void setDisplayBase(bool display) { mDisplayBase = display; }
  void setDisplayEndEffectorVelocity(bool display) { mDisplayEndEffectorVelocity = display; }
  void setDisplayEndEffectorAcceleration(bool display) { mDisplayEndEffectorAcceleration = display; }

protected:
  // Each leaves the matrix stack as deep as it was.
  virtual void drawBase();
  virtual void drawSegment(unsigned int joint);
  virtual void drawEndEffector();

  const KinematicChainPtr mKinematicChain;

private:
  void drawEndEffectorVelocity();
  void drawEndEffectorAcceleration();
  void drawLink(const cv::Mat& from, const cv::Mat& to);
  void drawJoint(const cv::Mat& transformation);
  void drawMotion(const cv::Mat& start, const cv::Mat& motion);
  /// A part of the object's own colour.
  void useColor(float brightness);

  bool mDisplayBase = true;
  bool mDisplayEndEffectorVelocity = true;
  bool mDisplayEndEffectorAcceleration = false;
  float mJointRadius = .05f;
  float mLinkRadius = .035f;
};

/// Goes back to the matrix from which the scene draws each object.
void returnToScene();
/// Goes on from there to a frame of a chain.
void moveTo(const cv::Mat& transformation);
}
