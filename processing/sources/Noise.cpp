/*
 * Fills a matrix with normally distributed numbers on every computation. The matrix is kept and
 * overwritten in place as long as its shape fits the sizes, and replaced by a new one otherwise. A
 * changed dimensionality first adapts the number of sizes, from which the shape is taken.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"
#include "processing/matrices.h"

#include <opencv2/core.hpp>

namespace lirka::proc::sources
{
/// Draws every entry anew from a normal distribution whenever it computes.
class Noise : public Step
{
public:
  Noise() : Step(true)
  {
    // The shape comes from the sizes alone, so they have to follow the dimensionality.
    onChangeOf({mDimensionality, mSizes}, [this] { fitSizes(*mDimensionality, *mSizes); });
    computeOnChangeOf({mDimensionality, mSizes});
  }

private:
  void compute(const Arguments&) override
  {
    const std::vector<unsigned int>& sizes = mSizes->getValue();
    if (!hasShape(mOutput->getData(), sizes))
      mOutput->setData(zerosOfShape(sizes.size(), sizes));
    // Writes into the output's own matrix without setData(). A standard deviation of 0 gives the
    // mean in every entry.
    cv::randn(writable(*mOutput), mMean->getValue(), mStandardDeviation->getValue());
  }

  // Has the shape of the default sizes, two times 50, and holds zeros until the first computation.
  const aux::MatDataPtr mOutput = declareMatrixOutput("random", cv::Mat::zeros(50, 50, CV_32F));
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality =
    new aux::UIntParameter(this, "dimensionality", 2, 0, 4);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes =
    new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mMean = new aux::DoubleParameter(this, "mean", 0, -1000, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mStandardDeviation =
    new aux::DoubleParameter(this, "standard deviation", 1, 0, 1000);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Noise>({"lirka.processing.sources.Noise",
                         "Sources",
                         ":/steps/noise.svg",
                         "A step that generates normally distributed random noise.",
                         {"lirka.dynamics.Noise"}},
                        [](ElementDeclaration& declaration) {
                          // The step is still declared, but marked as deprecated with this reason.
                          declaration.deprecate("This source offers little options for noise generation. In addition, "
                                                "it is misleading when integrating via Euler.");
                        });
}
}
