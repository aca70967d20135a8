#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"

namespace lirka::proc::steps
{
/// A column of numbers that the user enters.
class ConstVector : public Step
{
public:
  ConstVector()
  {
    onChangeOf({mCount, mEntries}, &ConstVector::fitEntries);
    triggerOnChangeOf({mCount, mEntries});
  }

private:
  void fitEntries()
  {
    mCount->setValue(aux::lockedValue(mCount), true); // Stored ones may lie outside the limits.
    mEntries->resizeWithDefault(aux::lockedValue(mCount));
  }

  void compute(const Arguments&) override
  {
    cv::Mat column;
    cv::Mat(mEntries->getValue()).convertTo(column, CV_32F);
    mOutput->setData(column);
  }

  const aux::MatDataPtr mOutput = declareMatrixOutput("vector", cv::Mat::zeros(1, 1, CV_32F));
  const boost::intrusive_ptr<aux::UIntParameter> mCount =
    new aux::UIntParameter(this, "number of vector entries", 1, 1, 255);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mEntries =
    new aux::DoubleVectorParameter(this, "entries", 1, 0, -1000000000, 1000000000);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ConstVector>(
  {"lirka.processing.ConstVector", "Sources", ":/steps/const_vector.svg", "Creates a constant vector."});
}
}
