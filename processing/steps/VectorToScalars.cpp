/*
 * Copies the entries of a column vector to separate scalar outputs, whose number follows a
 * parameter. When that number changes, the outputs are resized first, then the input is checked
 * against the new number, and then the values are computed. The check demands exactly as many
 * entries as there should be outputs, while compute() itself copes with more or fewer.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/Step.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"

#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
/// Has an output for each entry of a column. A parameter says how many there are.
class VectorToScalars : public Step
{
public:
  VectorToScalars();

private:
  void compute(const Arguments&) override;
  void inputConnectionChanged(const std::string&) override { recompute(); }
  DataSlot::VALIDITY determineInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const override;
  void resize();

  const boost::intrusive_ptr<aux::UIntParameter> mNumber =
    new aux::UIntParameter(this, "number of vector entries", 3, 1, 255);
  const ExternalDataPtr mVector = declareInput("input vector", false);
  // Its size is the number of outputs that exist now, which can differ from the parameter until
  // resize() has run.
  std::vector<aux::MatDataPtr> mScalars;
};

VectorToScalars::VectorToScalars()
{
  declareSizing({mNumber});
  resize();
  onChangeOf({mNumber}, [this] {
    // Without a different number the outputs stay as they are, and nothing is checked or computed
    // again.
    if (mNumber->getValue() == mScalars.size())
      return;
    resize();
    redetermineInputValidity(mVector->getName());
    recompute();
  });
}

void VectorToScalars::resize()
{
  resizeOutputs(mScalars, mNumber->getValue(), [](size_t i) { return "scalar " + std::to_string(i); });
}

void VectorToScalars::compute(const Arguments&)
{
  const auto vector = boost::dynamic_pointer_cast<const aux::MatData>(mVector->getData());
  if (!vector)
    return;
  // Neither side is overrun: five entries with three outputs fill all three, and two entries leave
  // the third output at its former value. More than two dimensions mean -1 rows in cv::Mat, so the
  // loop does not run.
  const int count = std::min(vector->getData().rows, static_cast<int>(mScalars.size()));
  for (int i = 0; i < count; ++i)
    writable(*mScalars[i]).at<float>(0) = static_cast<float>(aux::math::getMatrixEntry(vector->getData(), i, 0));
}

DataSlot::VALIDITY VectorToScalars::determineInputValidity(ConstDataSlotPtr slot, aux::ConstDataPtr data) const
{
  const aux::ConstMatDataPtr vector = snapshotOf(data);
  // cv::Size takes the width first, so this is one column with as many rows as the parameter says.
  // A row vector of the same length is refused.
  const cv::Size expected(1, static_cast<int>(aux::lockedValue(mNumber)));
  // Data without a matrix snapshot ends in the same error as a wrong size.
  if (vector && vector->getData().dims == 2 && vector->getData().size() == expected)
    return DataSlot::VALIDITY_VALID;
  slot->setValidityInfo("Expected a column of " + std::to_string(expected.height)
                        + " entries, as \"number of vector entries\" says.");
  return DataSlot::VALIDITY_ERROR;
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<VectorToScalars>({"lirka.processing.VectorToScalars", "Programming", ":/steps/vector_to_scalars.svg",
                                   "Extracts a specified number of output scalars from the single input vector."});
}
}
