#pragma once

#include "processing/pointers.h"

namespace lirka::proc
{
/// How one output of a step follows an input: steps add relations to the InputSlotHelper of that input.
template<class T> class OutputRelation
{
public:
  explicit OutputRelation(DataSlotPtr output) : mOutput(output) {}
  virtual ~OutputRelation() = default;

  const DataSlotPtr& getOutput() const { return mOutput; }
  /// Brings the output in line with the input, which may be null. Both are locked already. Returns whether the output's
  /// type or size changed.
  virtual bool apply(boost::shared_ptr<const T> input, aux::DataPtr output) = 0;

private:
  DataSlotPtr mOutput;
};
}
