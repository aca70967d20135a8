#pragma once

#include "devices/Component.h"

namespace lirka::aux
{
class LocalCoordinateFrame;
}

namespace lirka::dev
{
/// A serial chain of joints, such as an arm: what robots and their files need of it.
class KinematicChain : public Component
{
public:
  using LocalCoordinateFramePtr = boost::shared_ptr<aux::LocalCoordinateFrame>;

  virtual LocalCoordinateFramePtr getRootCoordinateFrame() = 0;
  /// What moves with the end of the chain.
  virtual void setEndEffector(LocalCoordinateFramePtr frame) = 0;

  // Named postures
  virtual bool hasInitialConfiguration(const std::string& name) = 0;
  virtual std::string getCurrentInitialConfigurationName() = 0;
  virtual bool setCurrentInitialConfiguration(const std::string& name) = 0;
  virtual void readInitialConfigurations(aux::ConfigurationNode& node) = 0;
  virtual void writeInitialConfigurations(aux::ConfigurationNode& node) = 0;
};
}
