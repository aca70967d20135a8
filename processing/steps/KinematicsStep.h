#pragma once

#include "devices/KinematicChain.h"
#include "processing/steps/ComponentFunction.h"

namespace lirka::proc::steps
{
/// Base of steps that tell something of a chain of joints, such as an arm.
class KinematicsStep : public ComponentFunction<dev::KinematicChain>
{
protected:
  using ComponentFunction::ComponentFunction;

private:
  cv::Mat getPlaceholder(const dev::KinematicChain& chain) const override
  {
    return cv::Mat::zeros(chain.getNumberOfJoints(), 1, CV_32F);
  }
};
}
