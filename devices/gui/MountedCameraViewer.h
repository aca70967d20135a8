#pragma once

#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/gui/Viewer.h"
#include "devices/pointers.h"

namespace lirka::aux
{
class LocalCoordinateFrame;
}

namespace lirka::dev::gui
{
/// Shows the scene as a camera sees it that is mounted on a joint of a chain: its z axis points forwards, y downwards.
/// It moves with the chain alone. Grabbers can use it for a simulated camera.
class MountedCameraViewer : public aux::gui::Viewer, public aux::NamedConfigurable
{
  Q_OBJECT

public:
  MountedCameraViewer(const boost::shared_ptr<aux::gl::Scene>& scene, const KinematicChainPtr& chain,
                      bool readsStateFromFile);

  void readConfiguration(const aux::ConfigurationNode& node) override;

protected:
  void draw() override;
  void mousePressEvent(QMouseEvent*) override {}
  void wheelEvent(QWheelEvent*) override {}

private:
  cv::Mat getJointMotion() const;
  void followChain();

  const KinematicChainPtr mChain;
  const boost::shared_ptr<aux::LocalCoordinateFrame> mCoordinateFrame; // says where the camera is in the scene
  const boost::intrusive_ptr<aux::IntParameter> mMountingJoint;
  const boost::intrusive_ptr<aux::IntParameter> mImageWidth;
  const boost::intrusive_ptr<aux::IntParameter> mImageHeight;
  const boost::intrusive_ptr<aux::DoubleVectorParameter> _mCalibrationMatrix; // row by row
  cv::Mat mMounting; // relative to the chain's root, while the joints are at zero
  cv::Mat mCalibration;
};
}
