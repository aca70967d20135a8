#pragma once

#include "devices/pointers.h"

#include <mutex>
#include <opencv2/core/mat.hpp>

namespace lirka::aux
{
class LocalCoordinateFrame;
}

namespace lirka::dev
{
/// Where the links of a chain of revolute joints are, and how they move.
///
/// Transformations are 4 x 4, points columns of 4 numbers, twists columns of 6 with the linear part first; all matrices
/// hold floats. Every operation sees the chain as calculateTransformations() found it the last time; threads may ask at
/// any time. A joint index that does not exist throws JointIndexOutOfRangeException.
class ForwardKinematics
{
public:
  using LocalCoordinateFramePtr = boost::shared_ptr<aux::LocalCoordinateFrame>;

  /// In which coordinates a point is given.
  enum CoordinateFrame : unsigned int
  {
    WORLD = 0,
    ROOT = 1,
    LINK = 2
  };

  ForwardKinematics(const KinematicChain* chain, const LocalCoordinateFramePtr& endEffector);
  virtual ~ForwardKinematics();

  /// Takes over the chain's joints, and the configured place of its end effector as that at zero angles.
  void initializeFromJointList();
  /// Moves the configured frame back to where it is at zero angles, before it may be configured anew.
  void returnEndEffector();
  /// Takes over the joint angles, and moves the end effector's frame.
  void calculateTransformations();

  // In world coordinates
  cv::Mat getJointTransformation(unsigned int joint) const;
  cv::Mat getRootTransformation() const;
  cv::Mat getEndEffectorTransformation() const;
  LocalCoordinateFramePtr getRootCoordinateFrame() const { return mRoot; }
  LocalCoordinateFramePtr getEndEffectorCoordinateFrame() const;
  void setEndEffector(const LocalCoordinateFramePtr& frame);

  /// Relative to the root.
  cv::Mat getProductOfExponentials(unsigned int joint) const;

  /// Turns the velocities of the joints up to this one into the twist of its link, in world coordinates.
  cv::Mat calculateSpatialJacobian(unsigned int joint) const;
  // How the twist of a joint, and the Jacobian, change with time; both relative to the root.
  cv::Mat calculateTwistTemporalDerivative(unsigned int joint) const;
  cv::Mat calculateSpatialJacobianTemporalDerivative(unsigned int joint) const;

  // Of a point that is fixed to a joint's link, in world coordinates. With a result given, columns of joints behind
  // this one stay as they are.
  cv::Mat calculateVelocity(const cv::Mat& point, unsigned int joint, unsigned int frame) const;
  cv::Mat calculateAcceleration(const cv::Mat& point, unsigned int joint, unsigned int frame) const;
  cv::Mat calculateCartesianJacobian(const cv::Mat& point, unsigned int joint, unsigned int frame) const;
  void calculateCartesianJacobian(const cv::Mat& point, unsigned int joint, cv::Mat& result, unsigned int frame) const;
  cv::Mat calculateCartesianJacobianTemporalDerivative(const cv::Mat& point, unsigned int joint,
                                                       unsigned int frame) const;
  void calculateCartesianJacobianTemporalDerivative(const cv::Mat& point, unsigned int joint, cv::Mat& result,
                                                    unsigned int frame) const;

  cv::Mat calculateEndEffectorPosition() const;
  cv::Mat calculateEndEffectorVelocity() const;
  cv::Mat calculateEndEffectorAcceleration() const;
  cv::Mat calculateEndEffectorJacobian() const;

private:
  struct Links;
  using LinksPtr = boost::shared_ptr<const Links>;

  /// The links of one moment; none of them changes afterwards.
  LinksPtr getLinks() const;
  LinksPtr getLinksUpTo(unsigned int joint) const;
  unsigned int getLastJoint() const;
  cv::Mat toWorld(const Links& links, const cv::Mat& point, unsigned int joint, unsigned int frame) const;
  cv::Mat spatialJacobian(const Links& links, unsigned int joint) const;
  cv::Mat spatialJacobianDerivative(const Links& links, unsigned int joint) const;
  cv::Mat getJointVelocities(const Links& links) const;

  const KinematicChain* const mChain;
  const LocalCoordinateFramePtr mRoot;
  const LocalCoordinateFramePtr mConfiguredEndEffector;
  mutable std::mutex mMutex; // guards the two below
  LocalCoordinateFramePtr mEndEffector;
  LinksPtr mLinks;
};
}
