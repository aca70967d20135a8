#pragma once

#include "auxiliaries/ObjectParameterTemplate.h"
#include "auxiliaries/VectorParameter.h"
#include "dynamics/Dynamics.h"

namespace lirka::aux::math
{
class TransferFunction;
}

namespace lirka::dyn
{
/// A memory trace: it builds up where its input is strong and decays elsewhere, each with a time scale of its own.
/// What the peak detector reads scales every change, so that 0 freezes the trace.
class Preshape : public Dynamics
{
public:
  Preshape();

  /// The caller holds the locks of the step's data, as the action "reset memory" does.
  void resetMemory();

  using Dynamics::isXMLExportable;
  bool isXMLExportable(std::string& reason) override;
  using Dynamics::writeConfigurationXML;
  void writeConfigurationXML(aux::ConfigurationNode& node) const override;
  void readConfigurationXML(const aux::ConfigurationNode& node) override;

private:
  void eulerStep(const unit::Time& time) override;
  void checkInputs();
  /// Starts an empty trace in the shape that the parameters tell.
  void updateMatrices();

  const aux::MatDataPtr mActivation;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality;
  const boost::intrusive_ptr<aux::UIntVectorParameter> _mSizes;
  const boost::intrusive_ptr<aux::DoubleParameter> mTimeScaleBuildUp;
  const boost::intrusive_ptr<aux::DoubleParameter> mTimeScaleDecay;
  const boost::intrusive_ptr<aux::ObjectParameterTemplate<aux::math::TransferFunction>> mSigmoid;
};
}
