#pragma once

#include "auxiliaries/FactoryManager.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/LimitsParameter.h"
#include "devices/KinematicChain.h"

namespace lirka::dev
{
/// One revolute joint of a chain, in radians and seconds.
class KinematicChain::Joint : public aux::Configurable
{
public:
  using Vector = boost::intrusive_ptr<aux::DoubleVectorParameter>;
  using Limits = boost::intrusive_ptr<aux::math::LimitsParameter<double>>;

  Joint();

  // In the root frame, at zero angles
  const Vector position;
  const Vector axis;
  const Limits angleLimits;
  const Limits velocityLimits;
  const Limits accelerationLimits;
};

using JointFactory = aux::FactoryManager<KinematicChain::JointPtr>;
}

extern template class lirka::aux::FactoryManager<lirka::dev::KinematicChain::JointPtr>;
extern template class lirka::aux::Singleton<lirka::dev::JointFactory>;
