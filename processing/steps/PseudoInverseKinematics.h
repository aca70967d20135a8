#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/steps/KinematicsStep.h"

namespace lirka::proc::steps
{
/// Finds the joint velocities that move the end of an arm as the input says.
class PseudoInverseKinematics : public KinematicsStep
{
public:
  PseudoInverseKinematics();

private:
  Matrices calculate(const dev::KinematicChain& chain) override;

  const ExternalDataPtr mVelocity;
  const boost::intrusive_ptr<aux::DoubleParameter> mDamping;
};
}
