#pragma once

#include "auxiliaries/ObjectParameterTemplate.h"
#include "dynamics/Dynamics.h"

namespace lirka::aux::math
{
class TransferFunction;
}

namespace lirka::dyn
{
/// Goes through a sequence of positions, one at a time. Each has an ordinal node, active while its turn lasts, and a
/// memory node, which remembers that it had its turn. The condition of satisfaction ("CoS") ends a turn by inhibiting
/// the ordinal nodes; when it is gone, the memory of that position activates the next.
class SerialOrder : public Dynamics
{
public:
  SerialOrder();

private:
  void eulerStep(const unit::Time& time) override;
  void updateOutputs();
  void reset() override;
  void activateFirst();
  void numberOfOrdinalPositionsChanged();
  void cyclicChanged();

  // Columns with a row for each position
  const aux::MatDataPtr mOrdinalNodes;
  const aux::MatDataPtr mMemoryNodes;
  const aux::MatDataPtr mOrdinalNodeOutputs;
  const aux::MatDataPtr mMemoryNodeOutputs;
  std::vector<aux::MatDataPtr> mOutputs;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::UIntParameter> mNumberOfOrdinalPositions;
  const boost::intrusive_ptr<aux::DoubleParameter> mTau;
  const boost::intrusive_ptr<aux::DoubleParameter> mOrdinalRestingLevel;
  const boost::intrusive_ptr<aux::DoubleParameter> mOrdinalSelfExcitation;
  const boost::intrusive_ptr<aux::DoubleParameter> mOrdinalGlobalInhibition;
  const boost::intrusive_ptr<aux::DoubleParameter> mMemoryToNextOrdinal;
  const boost::intrusive_ptr<aux::DoubleParameter> mMemoryToSameOrdinal;
  const boost::intrusive_ptr<aux::DoubleParameter> mMemoryRestingLevel;
  const boost::intrusive_ptr<aux::DoubleParameter> mMemorySelfExcitation;
  const boost::intrusive_ptr<aux::DoubleParameter> mMemoryGlobalInhibition;
  const boost::intrusive_ptr<aux::DoubleParameter> mOrdinalToSameMemory;
  const boost::intrusive_ptr<aux::DoubleParameter> mOrdinalToPreviousMemory;
  const boost::intrusive_ptr<aux::ObjectParameterTemplate<aux::math::TransferFunction>> mSigmoid;
  const boost::intrusive_ptr<aux::BoolParameter> mCyclic;
};
}
