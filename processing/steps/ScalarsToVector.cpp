/*
 * Copies each connected scalar into the row of its own input, so that 5, nothing and 7 give the
 * column 5, 0, 7 and a gap does not move those behind it.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/GatheringStep.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::proc::steps
{
/// Gathers single numbers in a column, with 0 for each that is missing.
class ScalarsToVector : public GatheringStep
{
public:
  ScalarsToVector() : GatheringStep("number of vector entries", "scalar ", typecheck::number()) {}

private:
  void compute(const Arguments&) override
  {
    const std::vector<aux::ConstMatDataPtr> scalars = getMatrices();
    // The last scalar present decides on the type. While there is none, the output keeps the type
    // that it has.
    int type = mVector->getCvType();
    for (const aux::ConstMatDataPtr& scalar : scalars)
      if (scalar)
        type = scalar->getCvType();
    cv::Mat vector(static_cast<int>(scalars.size()), 1, type, cv::Scalar(0));
    // Reshaping to one row makes a scalar of any dimensionality fit the 1 x 1 row that it is
    // copied to.
    for (size_t i = 0; i < scalars.size(); ++i)
      if (scalars[i])
        scalars[i]->getData().reshape(0, 1).copyTo(vector.row(static_cast<int>(i)));
    mVector->setData(vector);
  }

  const aux::MatDataPtr mVector = declareMatrixOutput("vector", cv::Mat::zeros(1, 1, CV_32F));
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<ScalarsToVector>({"lirka.processing.ScalarsToVector", "Programming", ":/steps/scalars_to_vector.svg",
                                   "Gathers a specified number of input scalars into a single output vector."});
}
}
