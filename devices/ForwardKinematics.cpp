/*
 * Computes places, velocities and accelerations along a chain of revolute joints by the product of
 * exponentials. initializeFromJointList() records twists and places at zero angles, and
 * calculateTransformations() derives from these and the current angles where the links are now.
 * Each of the two builds a new Links object and swaps it in under the mutex, so readers calculate
 * on the snapshot they fetched without holding the lock. Jacobians are first formed relative to
 * the root and then carried to the world by the adjoint of the root's transformation.
 */
#include "devices/ForwardKinematics.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/screwCalculus.h"
#include "devices/Joint.h"
#include "devices/exceptions.h"

namespace lirka::dev
{
using aux::math::expTwist;
using aux::math::rigidToAdjointTransformation;
using aux::math::veeTwist;
using aux::math::wedgeTwist;

// All vectors are indexed by joint and equally long once a snapshot is published. Copying the
// struct copies matrix headers only, so pixels are shared between snapshots and must not be
// written in place.
struct ForwardKinematics::Links
{
  // At zero angles, relative to the root
  std::vector<cv::Mat> referenceTwists;
  // Pure translations to the joints, so at zero angles each link's frame is oriented like the
  // root.
  std::vector<cv::Mat> referenceTransformations;
  cv::Mat referenceEndEffector;
  // Now
  std::vector<cv::Mat> products; // of the exponentials up to each joint
  // The reference twists, carried along to where the joints are now; still relative to the root.
  std::vector<cv::Mat> twists;

  // Counted by the reference twists, which stay whole while calculateTransformations() refills the
  // other vectors.
  size_t size() const { return referenceTwists.size(); }
  cv::Mat transformationOf(unsigned int joint) const { return products[joint] * referenceTransformations[joint]; }
};

// The chain may hand itself over while it is still being constructed, so it is only remembered
// here. Until initializeFromJointList() has run there are no links, and every joint index is out
// of range.
ForwardKinematics::ForwardKinematics(const KinematicChain* chain, const LocalCoordinateFramePtr& endEffector)
  : mChain(chain),
    mRoot(boost::make_shared<aux::LocalCoordinateFrame>()),
    mConfiguredEndEffector(endEffector),
    mEndEffector(endEffector),
    mLinks(boost::make_shared<Links>())
{}

ForwardKinematics::~ForwardKinematics() = default;

// Following the chain

namespace
{
cv::Mat columnOf(const boost::intrusive_ptr<aux::DoubleVectorParameter>& vector)
{
  // Brought to three numbers whatever the parameter holds: (1, 2) becomes (1, 2, 0), and a fourth
  // number is dropped.
  std::vector<double> values = aux::lockedValue(vector);
  values.resize(3);
  cv::Mat column;
  cv::Mat(values).convertTo(column, CV_32F);
  return column;
}

cv::Mat translationTo(const cv::Mat& position)
{
  cv::Mat transformation = cv::Mat::eye(4, 4, CV_32F);
  // The rectangle is column 3, rows 0 to 2. The position must be a 3 x 1 column of floats to fit
  // it.
  position.copyTo(transformation(cv::Rect(3, 0, 1, 3)));
  return transformation;
}
}

void ForwardKinematics::initializeFromJointList()
{
  const auto links = boost::make_shared<Links>();
  for (unsigned int i = 0; i < mChain->getNumberOfJoints(); ++i)
  {
    const auto joint = mChain->getJoint(i);
    const cv::Mat position = columnOf(joint->position);
    links->referenceTwists.push_back(aux::math::twistCoordinates<float>(position, columnOf(joint->axis)));
    links->referenceTransformations.push_back(translationTo(position));
    links->products.push_back(cv::Mat::eye(4, 4, CV_32F));
  }
  // At zero angles the exponentials are identities, so the current twists equal the reference
  // ones.
  links->twists = links->referenceTwists;
  // The frame must stand at its place for zero angles here. Otherwise the motion of the joints
  // would be contained in the reference and be applied a second time; returnEndEffector() is there
  // to prevent this.
  links->referenceEndEffector = mConfiguredEndEffector->getTransformation();
  const std::lock_guard<std::mutex> guard(mMutex);
  mLinks = links;
}

void ForwardKinematics::returnEndEffector()
{
  mConfiguredEndEffector->setTransformation(getLinks()->referenceEndEffector.clone());
}

void ForwardKinematics::calculateTransformations()
{
  const auto links = boost::make_shared<Links>(*getLinks());
  const cv::Mat angles = mChain->getJointAngles();
  if (angles.rows != static_cast<int>(links->size())) // The chain is just getting other joints.
    return;
  links->products.clear(); // New matrices, since others share the pixels of the old ones.
  links->twists.clear();
  cv::Mat product = cv::Mat::eye(4, 4, CV_32F);
  for (size_t i = 0; i < links->size(); ++i)
  {
    // The explicit cv::Mat gives each product its own memory. Assigning the expression directly
    // would write into the existing buffer, which the entry pushed before shares, and all entries
    // would end up as the last product.
    product = cv::Mat(product * expTwist<float>(links->referenceTwists[i], angles.at<float>(i)));
    links->products.push_back(product);
    // A turn about a joint's own axis leaves its twist unchanged, so the product may include this
    // joint's exponential.
    links->twists.push_back(rigidToAdjointTransformation<float>(product) * links->referenceTwists[i]);
  }
  // Done before the lock is taken, as getEndEffectorCoordinateFrame() locks the same mutex, which
  // is not recursive.
  getEndEffectorCoordinateFrame()->setTransformation(getRootTransformation() * product * links->referenceEndEffector);
  const std::lock_guard<std::mutex> guard(mMutex);
  mLinks = links;
}

ForwardKinematics::LinksPtr ForwardKinematics::getLinks() const
{
  // Protects the copy of the pointer only; the object behind it is constant.
  const std::lock_guard<std::mutex> guard(mMutex);
  return mLinks;
}

ForwardKinematics::LinksPtr ForwardKinematics::getLinksUpTo(unsigned int joint) const
{
  const LinksPtr links = getLinks();
  if (joint >= links->size())
    KinematicChain::throwJointIndexOutOfRange(joint, links->size());
  return links;
}

// Without joints this wraps around to the largest index, which getLinksUpTo() then rejects with an
// exception.
unsigned int ForwardKinematics::getLastJoint() const { return getLinks()->size() - 1; }

// Places

cv::Mat ForwardKinematics::getRootTransformation() const { return mRoot->getTransformation(); }

ForwardKinematics::LocalCoordinateFramePtr ForwardKinematics::getEndEffectorCoordinateFrame() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mEndEffector;
}

void ForwardKinematics::setEndEffector(const LocalCoordinateFramePtr& frame)
{
  const std::lock_guard<std::mutex> guard(mMutex);
  mEndEffector = frame;
}

cv::Mat ForwardKinematics::getEndEffectorTransformation() const
{
  return getEndEffectorCoordinateFrame()->getTransformation();
}

cv::Mat ForwardKinematics::getJointTransformation(unsigned int joint) const
{
  return getRootTransformation() * getLinksUpTo(joint)->transformationOf(joint);
}

cv::Mat ForwardKinematics::getProductOfExponentials(unsigned int joint) const
{
  // A copy, as the caller could otherwise write into the snapshot that other threads read.
  return getLinksUpTo(joint)->products[joint].clone();
}

cv::Mat ForwardKinematics::toWorld(const Links& links, const cv::Mat& point, unsigned int joint,
                                   unsigned int frame) const
{
  switch (frame)
  {
  case WORLD: return point;
  case ROOT: return getRootTransformation() * point;
  // The origin of the link's frame is its joint. With the root at the world's origin, a joint at
  // (0, 0, 1) and zero angles, the point (0, 0, 0, 1) becomes (0, 0, 1, 1).
  case LINK: return getRootTransformation() * links.transformationOf(joint) * point;
  default:
    LIRKA_THROW(aux::InvalidValueException,
                "The coordinate frame of a point is " + std::to_string(frame) + ", but must be 0, 1 or 2.");
  }
}

// Motion

cv::Mat ForwardKinematics::getJointVelocities(const Links& links) const
{
  const cv::Mat velocities = mChain->getCachedJointVelocities();
  // The chain may just be getting other joints.
  return velocities.rows == static_cast<int>(links.size()) ? velocities : cv::Mat::zeros(links.size(), 1, CV_32F);
}

cv::Mat ForwardKinematics::spatialJacobian(const Links& links, unsigned int joint) const
{
  // Columns of joints behind this one stay zero, since those joints do not move its link.
  cv::Mat jacobian = cv::Mat::zeros(6, links.size(), CV_32F);
  for (unsigned int i = 0; i <= joint; ++i)
    links.twists[i].copyTo(jacobian.col(i));
  return rigidToAdjointTransformation<float>(getRootTransformation()) * jacobian;
}

cv::Mat ForwardKinematics::calculateSpatialJacobian(unsigned int joint) const
{
  return spatialJacobian(*getLinksUpTo(joint), joint);
}

cv::Mat ForwardKinematics::spatialJacobianDerivative(const Links& links, unsigned int joint) const
{
  // Each joint's twist is carried along by the joints before it, so it changes by its Lie bracket with their motion.
  const cv::Mat velocities = getJointVelocities(links);
  cv::Mat derivative = cv::Mat::zeros(6, links.size(), CV_32F);
  cv::Mat carrier = cv::Mat::zeros(6, 1, CV_32F);
  for (unsigned int i = 0; i <= joint; ++i)
  {
    const cv::Mat motion = wedgeTwist<float>(carrier), twist = wedgeTwist<float>(links.twists[i]);
    // The first column is always zero, as no joint carries the first one. The commutator of the
    // two 4 x 4 matrices is the Lie bracket.
    veeTwist<float>(motion * twist - twist * motion).copyTo(derivative.col(i));
    carrier += links.twists[i] * velocities.at<float>(i);
  }
  return derivative;
}

cv::Mat ForwardKinematics::calculateSpatialJacobianTemporalDerivative(unsigned int joint) const
{
  return spatialJacobianDerivative(*getLinksUpTo(joint), joint);
}

cv::Mat ForwardKinematics::calculateTwistTemporalDerivative(unsigned int joint) const
{
  // The column is copied so that the result does not hold on to the whole Jacobian.
  return calculateSpatialJacobianTemporalDerivative(joint).col(joint).clone();
}

cv::Mat ForwardKinematics::calculateVelocity(const cv::Mat& point, unsigned int joint, unsigned int frame) const
{
  const LinksPtr links = getLinksUpTo(joint);
  // With 2 rad/s about the z axis through the origin, the point (1, 0, 0, 1) gets the velocity (0,
  // 2, 0, 0).
  return wedgeTwist<float>(spatialJacobian(*links, joint) * getJointVelocities(*links))
         * toWorld(*links, point, joint, frame);
}

cv::Mat ForwardKinematics::calculateAcceleration(const cv::Mat& point, unsigned int joint, unsigned int frame) const
{
  const LinksPtr links = getLinksUpTo(joint);
  const cv::Mat place = toWorld(*links, point, joint, frame);
  const cv::Mat jacobian = spatialJacobian(*links, joint);
  const cv::Mat velocities = getJointVelocities(*links);
  const cv::Mat motion = wedgeTwist<float>(jacobian * velocities);
  cv::Mat change = rigidToAdjointTransformation<float>(getRootTransformation())
                   * spatialJacobianDerivative(*links, joint) * velocities;
  // Accelerations that do not fit the number of joints count as zero; the parts that stem from the
  // velocities remain.
  if (const cv::Mat accelerations = mChain->getCachedJointAccelerations(); accelerations.rows == velocities.rows)
    change += jacobian * accelerations;
  // The second term is the centripetal part: at 2 rad/s about the z axis, the point (1, 0, 0, 1)
  // is drawn to the axis by (-4, 0, 0, 0).
  return wedgeTwist<float>(change) * place + motion * motion * place;
}

cv::Mat ForwardKinematics::calculateCartesianJacobian(const cv::Mat& point, unsigned int joint,
                                                      unsigned int frame) const
{
  cv::Mat result = cv::Mat::zeros(3, getLinks()->size(), CV_32F);
  calculateCartesianJacobian(point, joint, result, frame);
  return result;
}

void ForwardKinematics::calculateCartesianJacobian(const cv::Mat& point, unsigned int joint, cv::Mat& result,
                                                   unsigned int frame) const
{
  const LinksPtr links = getLinksUpTo(joint);
  const cv::Mat place = toWorld(*links, point, joint, frame);
  const cv::Mat jacobian = spatialJacobian(*links, joint);
  // Each column is the velocity of the point when that joint alone turns at 1 rad/s. The fourth
  // number is zero and is left out.
  for (unsigned int i = 0; i <= joint; ++i)
    cv::Mat(wedgeTwist<float>(jacobian.col(i)) * place).rowRange(0, 3).copyTo(result.col(i));
}

cv::Mat ForwardKinematics::calculateCartesianJacobianTemporalDerivative(const cv::Mat& point, unsigned int joint,
                                                                        unsigned int frame) const
{
  cv::Mat result = cv::Mat::zeros(3, getLinks()->size(), CV_32F);
  calculateCartesianJacobianTemporalDerivative(point, joint, result, frame);
  return result;
}

void ForwardKinematics::calculateCartesianJacobianTemporalDerivative(const cv::Mat& point, unsigned int joint,
                                                                     cv::Mat& result, unsigned int frame) const
{
  const LinksPtr links = getLinksUpTo(joint);
  const cv::Mat place = toWorld(*links, point, joint, frame);
  const cv::Mat jacobian = spatialJacobian(*links, joint);
  const cv::Mat derivative =
    rigidToAdjointTransformation<float>(getRootTransformation()) * spatialJacobianDerivative(*links, joint);
  const cv::Mat velocity = wedgeTwist<float>(jacobian * getJointVelocities(*links)) * place;
  // The product rule: the twist changes while the point stays, and the point moves while the twist
  // stays.
  for (unsigned int i = 0; i <= joint; ++i)
    cv::Mat(wedgeTwist<float>(derivative.col(i)) * place + wedgeTwist<float>(jacobian.col(i)) * velocity)
      .rowRange(0, 3)
      .copyTo(result.col(i));
}

// The end effector

cv::Mat ForwardKinematics::calculateEndEffectorPosition() const
{
  // Keeps the fourth number, 1, which the 4 x 4 matrices need to apply their translation to the
  // point.
  return getEndEffectorTransformation().col(3).clone();
}

cv::Mat ForwardKinematics::calculateEndEffectorVelocity() const
{
  return calculateVelocity(calculateEndEffectorPosition(), getLastJoint(), WORLD);
}

cv::Mat ForwardKinematics::calculateEndEffectorAcceleration() const
{
  return calculateAcceleration(calculateEndEffectorPosition(), getLastJoint(), WORLD);
}

cv::Mat ForwardKinematics::calculateEndEffectorJacobian() const
{
  return calculateCartesianJacobian(calculateEndEffectorPosition(), getLastJoint(), WORLD);
}
}
