#pragma once

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/gl/ObjectVisualization.h"
#include "devices/pointers.h"

namespace lirka::dev::gl
{
/// Base of the figures of whole robots. The robot holds its figure, never the other way round.
class RobotVisualisation : public aux::gl::ObjectVisualization
{
public:
  using ObjectVisualization::ObjectVisualization;

  void setRobotPtr(const RobotPtr& robot) { mRobot = robot; }

  void initializeGl() override = 0;
  void draw() override = 0;

protected:
  RobotWeakPtr mRobot;
};

using RobotVisualisationPtr = boost::shared_ptr<RobotVisualisation>;
using RobotVisualisationFactory = aux::FactoryManager<RobotVisualisationPtr>;

/// Whether this is the thread on which figures are shown. There is none in a program without an application object.
bool isOnMainThread();
}

extern template class lirka::aux::FactoryManager<lirka::dev::gl::RobotVisualisationPtr>;
extern template class lirka::aux::Singleton<lirka::dev::gl::RobotVisualisationFactory>;
