/*
 * Checks the inputs of a bank of oscillators and leaves the actual formula to calculateChange() of
 * the derived class. Sizes are checked when data arrives at an input and once more at each
 * computation, where a misfit repeats the last result instead of computing. A new connection or
 * bank size brings back the initial change as the result.
 */
#include "processing/steps/OscillatorBank.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/lockedValue.h"
#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/matrixSnapshot.h"

namespace lirka::proc::steps
{
namespace
{
cv::Size expectedSize(bool isState, unsigned int bankSize)
{
  const int size = static_cast<int>(bankSize);
  // cv::Size takes the width first. For a bank of 5, a state has 2 rows and 5 columns, and any
  // other input has 5 rows and 1 column.
  return isState ? cv::Size(size, 2) : cv::Size(1, size);
}

bool hasSize(const cv::Mat& matrix, const cv::Size& size) { return matrix.dims == 2 && matrix.size() == size; }
}

OscillatorBank::OscillatorBank(const std::vector<MatrixInput>& inputs) : MatrixFunction(inputs, "state change")
{
  for (const MatrixInput& input : inputs)
  {
    const bool isState = input.name == std::string(STATE) || input.name == std::string(INITIAL_STATE);
    // Pushed in the order of the inputs, because fits() looks the entry up by the input's index.
    mAreStates.push_back(isState);
    getInputSlot(input.name)
      ->addCheck([isState, bankSize = mBankSize](const auto&, const aux::ConstDataPtr& data, std::string& info) {
        const cv::Size size = expectedSize(isState, aux::lockedValue(bankSize));
        if (hasSize(snapshotOf(data)->getData(), size))
          return DataSlot::VALIDITY_VALID;
        info = "Expected " + std::to_string(size.height) + " rows and " + std::to_string(size.width) + " columns.";
        return DataSlot::VALIDITY_ERROR;
      });
  }
  declareSizing({mBankSize});
  onChangeOf({mBankSize}, &OscillatorBank::adaptToBankSize);
}

cv::Mat OscillatorBank::initialChange(const Matrices&) const
{
  return cv::Mat::zeros(2, static_cast<int>(mBankSize->getValue()), CV_32F);
}

void OscillatorBank::updateUnusedParameters()
{
  changeData([this] { lockUnusedParameters(getMatrices()); });
}

cv::Mat OscillatorBank::calculate(const Matrices& inputs)
{
  lockUnusedParameters(inputs);
  for (size_t i = 0; i < inputs.size(); ++i)
    if (!fits(inputs[i], i)) // since the size of the bank has just changed
      return getLastResult();
  return calculateChange(asFloats(inputs[0]), inputs);
}

bool OscillatorBank::fits(const cv::Mat& matrix, size_t input) const
{
  // An empty matrix fits any bank, as Property then falls back on the shared value.
  return matrix.empty() || hasSize(matrix, expectedSize(mAreStates[input], mBankSize->getValue()));
}

void OscillatorBank::inputConnectionChanged(const std::string&)
{
  changeData([this] { showInitialChange(); });
  updateUnusedParameters();
}

void OscillatorBank::adaptToBankSize()
{
  changeData([this] { showInitialChange(); });
  // The earlier verdicts were made for the old size.
  for (const DataSlotPtr& slot : getOrderedDataSlots(DataRole::INPUT))
    redetermineInputValidity(slot->getName());
}
}
