#pragma once

#include "auxiliaries/FileParameter.h"
#include "dynamics/Dynamics.h"

namespace lirka::dyn::steps
{
/// Plays a sequence of phonemes, each of which has an output that is 1 during its turn, while the input is above a
/// threshold. Each line of the file holds a phoneme's number, a label, and its start and end in seconds.
class CSVToPhoneme : public Dynamics
{
public:
  CSVToPhoneme();

private:
  void eulerStep(const unit::Time& time) override;
  void reset() override;
  void inputConnectionChanged(const std::string& name) override;
  void onStart() override;
  void onStop() override { setFormatConstant(false); }
  void setFormatConstant(bool isConstant);
  void vectorDimensionChanged();
  void reloadLookupTable();
  void startPlaying(std::vector<int> lookupTable);

  std::vector<aux::MatDataPtr> mOutputs;
  // Their order is that of stored configurations.
  const boost::intrusive_ptr<aux::FileParameter> mCSVFilePath;
  const boost::intrusive_ptr<aux::DoubleParameter> mStartingThreshold;
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality;
  const boost::intrusive_ptr<aux::StringParameter> mDelimiter;

  aux::ConstDataPtr mInput;
  std::vector<int> mLookupTable; // the phoneme for each millisecond, 0 for silence
  float mElapsedTime = 0;        // in milliseconds
};
}
