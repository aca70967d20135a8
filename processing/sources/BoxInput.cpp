/*
 * Fills a matrix with a reference level and a box of another value, both shaped by vectors with
 * one entry for each dimension. A change of dimensionality makes updateDimensionality() resize
 * these vectors one by one, and compute() skips its work until all of them are long enough.
 * Changes of any parameter trigger a computation.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/functions.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"
#include "processing/matrices.h"

namespace lirka::proc::sources
{
/// Puts a box of one value into a matrix of another, with one to four dimensions.
class BoxInput : public Step
{
public:
  BoxInput()
  {
    declareSizing({mDimensionality, mSizes});
    onChangeOf({mDimensionality}, &BoxInput::updateDimensionality);
    triggerOnChangeOf({mDimensionality, mSizes, mAmplitude, mWidths, mLeftBounds, mReferenceLevel});
    // The output is declared without a matrix, so the first box is calculated here and not only
    // after a change.
    recompute();
  }

private:
  void compute(const Arguments&) override
  {
    const unsigned int dimensionality = mDimensionality->getValue();
    // On a change from 2 to 3 dimensions, the sizes may already have 3 entries while the widths
    // have 2. The minimum of 2 is below 3, so the old output stays. Vectors that are still too
    // long pass.
    if (std::min({mSizes->size(), mWidths->size(), mLeftBounds->size()}) < dimensionality)
      return; // They follow the dimensionality one after the other, also while a trigger runs.
    mOutput->setData(aux::math::boxMatrix(dimensionality, mSizes->getValue(), mAmplitude->getValue(),
                                          mReferenceLevel->getValue(), mWidths->getValue(), mLeftBounds->getValue()));
  }

  void updateDimensionality()
  {
    // Must come first, as it may correct the dimensionality itself: a stored 7 becomes 4. Reading
    // the value before that would give the widths and left bounds the wrong length.
    fitSizes(*mDimensionality, *mSizes);
    const unsigned int dimensionality = aux::lockedValue(mDimensionality);
    mWidths->resizeWithDefault(dimensionality);
    mLeftBounds->resizeWithDefault(dimensionality);
  }

  const aux::MatDataPtr mOutput = declareMatrixOutput("box input");
  const boost::intrusive_ptr<aux::UIntParameter> mDimensionality =
    new aux::UIntParameter(this, "dimensionality", 2, 1, 4);
  // By default the matrix has 50 by 50 entries, and the box is 10 wide along both dimensions with
  // left bounds of 0.
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes =
    new aux::UIntVectorParameter(this, "sizes", 2, 50, 1, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mAmplitude = new aux::DoubleParameter(
    this, "amplitude", 1, std::numeric_limits<double>::lowest(), std::numeric_limits<double>::max(), 0.5);
  const boost::intrusive_ptr<aux::UIntVectorParameter> mWidths =
    new aux::UIntVectorParameter(this, "widths", 2, 10, 1, 10000);
  // Bounds and widths may go up to 10000 but sizes only to 1000, so the parameters can describe a
  // box that reaches beyond the matrix.
  const boost::intrusive_ptr<aux::UIntVectorParameter> mLeftBounds =
    new aux::UIntVectorParameter(this, "left bounds", 2, 0, 0, 10000);
  const boost::intrusive_ptr<aux::DoubleParameter> mReferenceLevel =
    new aux::DoubleParameter(this, "reference level", 0);
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<BoxInput>({"lirka.processing.sources.BoxInput",
                            "Sources",
                            ":/steps/box_input.svg",
                            "Generates a tensor that contains a 'box' (i.e. square or cubic region) of values to your "
                            "specifications. Note: If you require that the parameters be set via inputs, please "
                            "consider the VariableBox step.",
                            {"lirka.processing.source.BoxInput"}});
}
}
