#include "processing/steps/TemporalFunction.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/MatData.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"

namespace lirka::proc::steps
{
TemporalFunction::TemporalFunction(const std::vector<MatrixInput>& inputs, const std::string& output, bool isLooped)
  : MatrixFunction(inputs, output, KEEPS_OUTPUT, isLooped)
{}

double TemporalFunction::getTimeStep(const cv::Mat& given)
{
  const double now = aux::Singleton<aux::GlobalClock>::getInstance()->getTime().value();
  const double last = std::exchange(mLastTime, now);
  return firstNumberIn(given).value_or(last == 0 ? 0 : now - last);
}

void TemporalFunction::startAnew() { setResult(restart(getMatrices())); }

void TemporalFunction::inputConnectionChanged(const std::string& name)
{
  followInput(name);
  changeData([&] {
    const aux::ConstDataPtr input = getFirstInput()->getData();
    const bool hasOtherShape = mFirstShape.follow(getMatrices().front());
    if (mFirstInput.lock() == input && !hasOtherShape)
      return;
    mFirstInput = input;
    startAnew();
  });
}
}
