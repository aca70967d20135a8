#include "dynamics/steps/SpaceToRateCode.h"

#include "auxiliaries/MatData.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::dyn
{
using aux::BoolParameter;
using aux::DoubleParameter;

SpaceToRateCode::SpaceToRateCode()
  : mOutput(declareMatrixOutput("output", cv::Mat::zeros(1, 1, CV_32F))),
    mFixPoint(new aux::MatData(cv::Mat::zeros(1, 1, CV_32F))),
    mTau(new aux::TimeParameter(this, "tau", unit::Time::from_value(0.1),
                                unit::Time::from_value(std::numeric_limits<double>::min()))),
    mLowerLimit(new DoubleParameter(this, "lowerLimit", 0, -10000, 10000)),
    mUpperLimit(new DoubleParameter(this, "upperLimit", 1, -10000, 10000)),
    mJumpToFixedPoint(new BoolParameter(this, "jump to fixed point", false)),
    mUseCyclicMean(new BoolParameter(this, "use cyclic mean", false)),
    mNaNIfNoPeak(new BoolParameter(this, "NaN if no peak", false))
{
  for (const auto& flag : {mJumpToFixedPoint, mUseCyclicMean, mNaNIfNoPeak})
    flag->markAdvanced(true);
  declareBuffer("fix point", mFixPoint);
  declareInput("input")->setCheck(proc::typecheck::floats().addAcceptedDimensionality(1));
}

void SpaceToRateCode::eulerStep(const unit::Time& time)
{
  const cv::Mat activation = proc::asColumn(getMatrixInput("input")->getData());
  const double mass = cv::sum(activation)[0];
  auto& rate = proc::writable(*mOutput).at<float>(0);
  auto& fixPoint = proc::writable(*mFixPoint).at<float>(0);
  if (mass <= 0 && mNaNIfNoPeak->getValue())
  {
    rate = fixPoint = std::numeric_limits<float>::quiet_NaN();
    return;
  }
  if (std::isnan(rate))
    rate = 0;
  const double center = mass == 0 ? rate : findCenterOfMass(activation, mass);
  // How much of the way lies in this step. Wide peaks often make it more than the whole way, which would lead beyond
  // the peak and back; a stored time scale of 0 has no way. Where inhibition prevails there is no peak, and the rate
  // would run away from its middle for ever.
  const double share = std::max(mass, 0.0) * time.value() / std::max(0.0, getTau().value());
  const bool arrives = mJumpToFixedPoint->getValue() || !(share < 1);
  fixPoint = static_cast<float>(center);
  rate = static_cast<float>(arrives ? center : approach(rate, center, share));
}

double SpaceToRateCode::findCenterOfMass(const cv::Mat& activation, double mass) const
{
  const cv::Mat positions = aux::math::evenlySpacedColumn(CV_32F, activation.rows, getLowerLimit(), getUpperLimit());
  if (!isCyclic())
    return activation.dot(positions) / mass;
  const auto [start, length] = getCircle();
  const double radians = 2 * M_PI / length;
  return start + aux::math::cyclicMean((positions - start) * radians, activation, 0) / radians;
}

/// Goes a share of the way. On a circle that may lead across the limits: a direction that passes behind a robot never
/// points ahead.
double SpaceToRateCode::approach(double rate, double center, double share) const
{
  if (!isCyclic() || center == rate) // as it is without a peak, whatever the limits
    return rate + share * (center - rate);
  const auto [start, length] = getCircle();
  const double next = rate + share * std::remainder(center - rate, length);
  const double turns = (next - start) / length;
  return turns >= 0 && turns <= 1 ? next : next - std::floor(turns) * length;
}

/// Between equal limits there is a single place, and no way round.
bool SpaceToRateCode::isCyclic() const { return mUseCyclicMean->getValue() && getCircle().length != 0; }

SpaceToRateCode::Circle SpaceToRateCode::getCircle() const
{
  // Limits on one side of 0 lie in a turn that begins there, so that 1 to 360 are degrees.
  const double part = getLowerLimit() / getUpperLimit();
  const double start = part >= 0 && part <= 1 ? 0 : getLowerLimit();
  return {start, getUpperLimit() - start};
}

void SpaceToRateCode::reset()
{
  for (const aux::MatDataPtr& data : {mOutput, mFixPoint})
    proc::writable(*data).setTo(0);
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<SpaceToRateCode>(
  {"lirka.dynamics.SpaceToRateCode", "DFT", ":/steps/space_to_rate_code.svg",
   "Transforms space code to rate code. A dynamical system relaxes over time to the center of mass of the represented "
   "metrical interval. The resulting rate code value estimates the center of the distribution if thereis only one "
   "maximum and if the distribution is symmetrical."});
}
}
