/*
 * Draws the scene through a camera whose pose follows a joint of a kinematic chain. For each
 * picture, draw() lets followChain() work out the pose from the chain's root, the motion of the
 * joints and the mounting, and load the matching projection before the scene is drawn. The
 * coordinate frame serves two purposes: readConfiguration() uses it to read the mounting, and
 * followChain() overwrites it with the current pose. That is why the mounting is kept apart in
 * mMounting.
 */
#include "devices/gui/MountedCameraViewer.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/Scene.h"
#include "auxiliaries/lockedValue.h"
#include "devices/KinematicChain.h"

namespace lirka::dev::gui
{
namespace
{
// Row by row: focal lengths of 1000 pixels and the principal point (320, 240), the middle of a
// picture of 640 x 480.
const std::vector<double> DEFAULT_CALIBRATION{1000, 0, 320, 0, 1000, 240, 0, 0, 1};

/// -1 when there is none.
int lastJointOf(const KinematicChain& chain) { return static_cast<int>(chain.getNumberOfJoints()) - 1; }

cv::Mat toMatrix(const std::vector<double>& calibration)
{
  // Takes the first nine numbers and ignores further ones. The matrix made from the vector only
  // refers to its data, so the result must be a copy that outlives it.
  return cv::Mat(cv::Mat_<float>(cv::Mat(calibration).rowRange(0, 9))).reshape(1, 3).clone();
}
}

MountedCameraViewer::MountedCameraViewer(const boost::shared_ptr<aux::gl::Scene>& scene, const KinematicChainPtr& chain,
                                         bool readsStateFromFile)
  : Viewer(scene, readsStateFromFile),
    mChain(chain),
    mCoordinateFrame(boost::make_shared<aux::LocalCoordinateFrame>()),
    mMountingJoint(new aux::IntParameter(this, "mounting joint", lastJointOf(*chain), 0, lastJointOf(*chain))),
    mImageWidth(new aux::IntParameter(this, "image width", 640, 0)),
    mImageHeight(new aux::IntParameter(this, "image height", 480, 0)),
    _mCalibrationMatrix(new aux::DoubleVectorParameter(this, "calibration matrix", DEFAULT_CALIBRATION)),
    mMounting(cv::Mat::eye(4, 4, CV_32F)),
    mCalibration(toMatrix(DEFAULT_CALIBRATION))
{
  addConfigurableChild("coordinate frame", mCoordinateFrame);
  setSceneRadius(scene->getSceneLimit()); // It draws nothing that is further away.
  showEntireScene();
  setFixedSize(640, 480);
}

void MountedCameraViewer::readConfiguration(const aux::ConfigurationNode& node)
{
  constexpr int LARGEST_SIZE = 8192;                      // that graphics cards can be relied on to draw
  // The frame still holds the last pose from followChain(), which would otherwise be read back as
  // the mounting.
  mCoordinateFrame->setTransformation(mMounting.clone()); // Files need not tell how the camera is mounted.
  NamedConfigurable::readConfiguration(node);
  mMounting = mCoordinateFrame->getTransformation();
  // clang-format off
  LIRKA_ASSERT(_mCalibrationMatrix->size() >=9);
  // clang-format on
  mCalibration = toMatrix(aux::lockedValue(_mCalibrationMatrix));
  setFixedSize(std::clamp(aux::lockedValue(mImageWidth), 1, LARGEST_SIZE),
               std::clamp(aux::lockedValue(mImageHeight), 1, LARGEST_SIZE));
}

cv::Mat MountedCameraViewer::getJointMotion() const
{
  const int last = lastJointOf(*mChain); // Files may name others, and chains get new ones.
  // A mounting joint of 6 on a chain of four joints becomes 3, the last one.
  return last < 0 ? cv::Mat(cv::Mat::eye(4, 4, CV_32F))
                  : mChain->getProductOfExponentials(std::clamp(aux::lockedValue(mMountingJoint), 0, last));
}

void MountedCameraViewer::followChain()
{
  // The mounting applies to joints at zero, so the motion of the joints comes before it and the
  // root before both.
  const cv::Mat pose = mChain->getRootTransformation() * getJointMotion() * mMounting;
  mCoordinateFrame->setTransformation(pose);
  const cv::Mat fromScene = pose.inv();
  // The 3 x 3 calibration times the upper three rows of the inverse pose gives the 3 x 4 matrix
  // from scene to pixels, converted to qreal for the camera.
  const cv::Mat_<qreal> projection = cv::Mat(mCalibration * fromScene.rowRange(0, 3));
  camera()->setFromProjectionMatrix(projection.ptr<qreal>());
  camera()->setZNearCoefficient(.025f);
  // This picture is to show it already.
  camera()->loadProjectionMatrix();
  camera()->loadModelViewMatrix();
}

void MountedCameraViewer::draw()
{
  followChain();
  Viewer::draw();
}
}

#include "devices/gui/moc_MountedCameraViewer.cpp"
