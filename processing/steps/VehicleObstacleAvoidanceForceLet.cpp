/*
 * Computes a turning rate from a heading, the direction of an obstacle and its distance. The rate
 * is the angular offset times a strength that fades with distance, under a bell curve that gets
 * wider as the obstacle comes nearer. The constructor sets the order of the inputs, and
 * calculate() reads them by these positions; the two optional ones take the place of parameters.
 */
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <cmath>

namespace lirka::proc::steps
{
/// Turns a vehicle away from an obstacle, the more the nearer that is.
class VehicleObstacleAvoidanceForceLet : public MatrixFunction
{
public:
  VehicleObstacleAvoidanceForceLet()
    : MatrixFunction({{"input"},
                      {"obstacle angle (psi)"},
                      {"obstacle distance (d)"},
                      {"maximal strength (beta_1; optional)", {}, OPTIONAL},
                      {"distance scale (beta_2; optional)", {}, OPTIONAL}},
                     "result")
  {
    startWithZero();
    letInputReplace(3, *mMaximalStrength);
    letInputReplace(4, *mDistanceScale);
    triggerOnChangeOf({mRobotRadius, mSensorRange, mMaximalStrength, mDistanceScale});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    // The sign gives the way out: a heading beyond the obstacle's angle has a positive offset and
    // so a positive rate, which leads further off.
    const double offset = *firstNumberIn(inputs[0]) - *firstNumberIn(inputs[1]), distance = *firstNumberIn(inputs[2]);
    const double radius = mRobotRadius->getValue();
    // With the default parameters an obstacle at distance 0 gives atan(1 + 0.414) = 0.96 rad, and
    // one far away half the sensor range, 0.39 rad.
    const double range = std::atan(radius / (distance + radius) + std::tan(mSensorRange->getValue() / 2));
    // Full strength at distance 0, about 37 % of it at one distance scale.
    const double strength =
      numberOr(inputs[3], *mMaximalStrength) * std::exp(-distance / numberOr(inputs[4], *mDistanceScale));
    double turningRate = 0;
    // An offset of 6 is in truth one of -0.28, which the second pass adds. At an offset of pi the
    // passes for pi and -pi cancel out.
    for (const double turn : {0., -2 * M_PI, 2 * M_PI}) // so that it is the same on both sides of a half turn
      turningRate += strength * (offset + turn) * std::exp(-std::pow((offset + turn) / range, 2) / 2);
    return cv::Mat(1, 1, CV_32F, turningRate);
  }

  const boost::intrusive_ptr<aux::DoubleParameter> mRobotRadius =
    new aux::DoubleParameter(this, "robot radius (R)", 0.0265);
  const boost::intrusive_ptr<aux::DoubleParameter> mSensorRange =
    new aux::DoubleParameter(this, "sensor range (Delta_theta)", 0.7854);
  const boost::intrusive_ptr<aux::DoubleParameter> mMaximalStrength =
    new aux::DoubleParameter(this, "maximal strength (beta_1)", 1);
  const boost::intrusive_ptr<aux::DoubleParameter> mDistanceScale =
    new aux::DoubleParameter(this, "distance scale (beta_2)", 1);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<VehicleObstacleAvoidanceForceLet>(
  {"lirka.processing.steps.VehicleObstacleAvoidanceForceLet", "Robotics",
   ":/steps/vehicle_obstacle_avoidance_forcelet.svg",
   "Implements an obstacle avoidance force-let for the heading direction of a vehicle on a 2D surface. Formula: lambda "
   "* (phi - psi_obs) * exp(-0.5 (phi - psi_obs)^2 / sigma^2). lambda = beta_1 * exp(-d_i / beta_2). sigma = "
   "arctan(tan(Delta_theta / 2) + R / (R + d)). For details see 'the journal article from the year 2000 on target "
   "representation on an autonomous vehicle with low-level sensors'."});
}
}
