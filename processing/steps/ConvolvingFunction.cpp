/*
 * Computes a convolution for the derived steps and keeps out a matrix and a kernel that do not fit
 * each other. One check sits on both input slots and compares data offered to either with what the
 * other holds. Its verdict on one slot thus depends on the other slot and on the settings, so a
 * change of a connection or a setting has validity determined anew. Listed kernels pass no slot,
 * so convolve() compares them with the matrix when it runs.
 */
#include "processing/steps/ConvolvingFunction.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/math/tools.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"

namespace lirka::proc::steps
{
namespace
{
const std::string MATRIX = "matrix";
const std::string KERNEL = "kernel";

const char* const LEAVES_NOTHING = "In the mode \"valid\", the kernel must not be larger than the matrix.";

/// Single numbers often stand for a matrix that is still to come.
bool leavesNothing(const aux::conv::Convolution& convolution, const cv::Mat& matrix, const cv::Mat& kernel)
{
  if (convolution.getMode() != aux::conv::Mode::Valid || matrix.total() <= 1)
    return false;
  const auto isVector = [](const cv::Mat& values) { return aux::math::getDimensionalityOf(values) == 1; };
  // Compared by length, as a row and a column may meet: a 1 x 5 matrix takes a 3 x 1 kernel,
  // although that has more rows than the matrix.
  if (isVector(matrix) && isVector(kernel)) // whichever of the two is a row
    return matrix.total() < kernel.total();
  return matrix.rows < kernel.rows || matrix.cols < kernel.cols;
}

/// Refuses a matrix and a kernel that do not fit each other. Either one is fine while the other is missing.
class FitsConvolution : public typecheck::FaultCheck
{
public:
  FitsConvolution(const aux::conv::ConvolutionPtr& convolution, const DataSlotPtr& matrix, const DataSlotPtr& kernel)
    : mConvolution(convolution),
      mMatrix(matrix),
      mKernel(kernel)
  {}

private:
  std::string findFault(const ConstDataSlotPtr& slot, const aux::ConstDataPtr& data) const override
  {
    const auto snapshotAt = [&](const DataSlotWeakPtr& place) {
      const ConstDataSlotPtr present = place.lock();
      // The slot under check counts with the data offered to it, not with what it holds.
      return snapshotOf(present == slot || !present ? data : present->getData());
    };
    const aux::ConstMatDataPtr matrix = snapshotAt(mMatrix), kernel = snapshotAt(mKernel);
    if (!matrix || !kernel)
      return "";
    if (!mConvolution->canConvolve(matrix->getData(), kernel->getData()))
      return "The convolution, as it is set up, cannot apply this kernel to this matrix.";
    return leavesNothing(*mConvolution, matrix->getData(), kernel->getData()) ? LEAVES_NOTHING : "";
  }

  const aux::conv::ConvolutionPtr mConvolution;
  // Weak, since the check is handed to these very slots: owning pointers could make slot and check
  // keep each other alive.
  const DataSlotWeakPtr mMatrix;
  const DataSlotWeakPtr mKernel;
};
}

ConvolvingFunction::ConvolvingFunction(InputKind kernel, const aux::conv::ConvolutionPtr& convolution)
  : MatrixFunction({{MATRIX.c_str()}, {KERNEL.c_str(), typecheck::Matrix().addAcceptedNumberOfChannels(1), kernel}},
                   "result"),
    mConvolution(convolution)
{
  copyAnnotations();
  const FitsConvolution fits(mConvolution, getInputSlot(MATRIX), getInputSlot(KERNEL));
  getInputSlot(MATRIX)->addCheck(fits);
  getInputSlot(KERNEL)->addCheck(fits);
  addConfigurableChild("convolution", mConvolution);
  // Direct, so that followSettings() runs in the thread that changed the setting. Only there can
  // it tell by the lock that a computation made the change.
  connect(mConvolution.get(), &aux::conv::Convolution::configurationChanged, this, &ConvolvingFunction::followSettings,
          Qt::DirectConnection);
}

cv::Mat ConvolvingFunction::convolve(const cv::Mat& matrix, const cv::Mat& kernel) const
{
  if (kernel.empty())
    for (const aux::kernel::SnapshotPtr& listed : mConvolution->getKernelList()->getSnapshots())
      if (leavesNothing(*mConvolution, matrix, listed->matrix))
        LIRKA_THROW(aux::RangeException, LEAVES_NOTHING);
  return calculateWithCommonTypes(matrix, [&](const cv::Mat& input) {
    return kernel.empty() ? mConvolution->convolve(input) : mConvolution->convolve(input, kernel, {});
  });
}

void ConvolvingFunction::inputConnectionChanged(const std::string& name)
{
  // The other slot may hold data that was refused, or accepted, only because of what was connected
  // here.
  redetermineInputValidity(name == MATRIX ? KERNEL : MATRIX);
  MatrixFunction::inputConnectionChanged(name);
}

void ConvolvingFunction::adaptTo(const cv::Mat& matrix)
{
  mConvolution->supportDimensionality(aux::math::getDimensionalityOf(matrix));
}

void ConvolvingFunction::followSettings()
{
  if (getSlotLock().isReadByThisThread()) // The computation itself has chosen an engine that fits.
    return;
  // A kernel of 5 x 5 on a matrix of 3 x 3 is too large in the mode "valid" only, so a new mode
  // can turn both verdicts.
  redetermineInputValidity(MATRIX);
  redetermineInputValidity(KERNEL);
  recompute();
}
}
