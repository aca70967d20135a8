/*
 * Cuts a window out of an image around the peak of a second, coarser or finer field, using
 * positions relative to the size of each. In every step eulerStep() finds the peak and hands it to
 * follow(), which keeps no phases, or to fixate(), which runs through fixating, shifting and
 * settling. Phase changes go through enter(), which keeps the "CoS" output in line with the phase.
 * Subclasses can displace the window through findGlance() and receive the result through
 * windowShown().
 */
#include "dynamics/steps/Viewport.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

#include <opencv2/core.hpp>

namespace lirka::dyn::steps
{
namespace
{
constexpr float PHASE_DURATION = 20; // in milliseconds
const char* const INPUT = "input";
const char* const VIEWPORT_CENTER = "viewport center";
const char* const OUTPUT = "output";
const char* const KERNEL = "kernel";

cv::Mat makeEmptyKernel() { return cv::Mat::zeros(120, 180, CV_32F); }

// Scales a relative position to a matrix: (0.5, 0.5) in one of 120 columns and 80 rows is the
// pixel (60, 40). Rounding can give an index equal to the number of columns or rows, which
// cutOut() tolerates by clipping.
cv::Point pixelAt(const cv::Point2d& position, const cv::Mat& matrix)
{
  return {static_cast<int>(std::round(matrix.cols * position.x)),
          static_cast<int>(std::round(matrix.rows * position.y))};
}
}

Viewport::Viewport(int typeOfBlack)
  : mTypeOfBlack(typeOfBlack),
    mOutput(declareMatrixOutput(OUTPUT, cv::Mat::zeros(120, 120, typeOfBlack))),
    mKernel(declareMatrixOutput(KERNEL, makeEmptyKernel())),
    mConditionOfSatisfaction(declareMatrixOutput("CoS", cv::Mat::zeros(1, 1, CV_32F))),
    mViewportSize(new aux::UIntVectorParameter(this, "viewport size", 2, 10, 1, 500000)),
    mSimplified(new aux::BoolParameter(this, "simplified", false))
{
  const auto plane = proc::typecheck::Matrix().addAcceptedDimensionality(2);
  declareInput(INPUT)->setCheck(plane);
  // One channel is required because cv::minMaxLoc() in findPeak() cannot locate a maximum in
  // several.
  declareInput(VIEWPORT_CENTER, false)->setCheck(proc::typecheck::Matrix(plane).addAcceptedNumberOfChannels(1));
  onChangeOf({mViewportSize}, [this] { mViewportSize->resizeWithDefault(2); }); // Files may hold fewer entries.
  declareSizing({mViewportSize});
}

void Viewport::eulerStep(const unit::Time& time)
{
  const cv::Mat& image = getMatrixInput(INPUT)->getData();
  const cv::Size size = getWindowSize();
  // Returns before any state changes, so the outputs keep what they showed last.
  if (size.width > image.cols || size.height > image.rows)
    return logError("Viewport windows is set to be larger than the input image",
                    aux::objectTypeToString(*this) + "::eulerStep()");
  if (const aux::ConstMatDataPtr center = getMatrixInput(VIEWPORT_CENTER))
  {
    const cv::Mat& field = center->getData();
    // Also true for the first field after a start, as startAnew() leaves an empty size behind.
    if (field.size() != mFieldSize)
    {
      // The qualified call bypasses overrides, so a subclass keeps its own state when only the
      // field size changes. The new size must be stored after this call, which clears it, and
      // before markInKernel(), which reads it.
      Viewport::startAnew();
      mFieldSize = field.size();
      markInKernel(mFixationPoint);
    }
    const Peak peak = findPeak(field);
    mOutput->setData(mSimplified->getValue() ? follow(peak, image)
                                             : fixate(peak, image, static_cast<float>(time.value() / 0.001)));
  }
  else
  {
    startAnew();
    mOutput->setData(makeBlackFrame());
    mKernel->setData(makeEmptyKernel());
  }
}

cv::Mat Viewport::follow(const Peak& peak, const cv::Mat& image)
{
  if (peak.height < 0.5)
    return makeBlackFrame();
  markInKernel(peak.position);
  return cutOut(image, pixelAt(peak.position, image));
}

// Leaves the fixated point only for a peak above 0.5 that is more than 0.05 of the field away
// along one axis: in 100 columns, a move from 50 to 54 is ignored, one to 56 starts a shift. Peaks
// that move during a shift or while settling are not looked at until the window fixates again.
cv::Mat Viewport::fixate(const Peak& peak, const cv::Mat& image, float milliseconds)
{
  const cv::Point2d distance = peak.position - mFixationPoint;
  const bool isElsewhere = std::max(std::abs(distance.x), std::abs(distance.y)) > 0.05;
  if (mPhase == FIXATING && isElsewhere && peak.height > 0.5)
  {
    enter(SHIFTING);
    mFixationPoint = peak.position;
    markInKernel(mFixationPoint);
  }
  if (mPhase == SHIFTING)
  {
    // The step that ends the shift is still black, though "CoS" is already 1; the window appears
    // in the next one.
    if (endsPhase(milliseconds))
    {
      enter(SETTLING);
      ++mFixation;
    }
    return makeBlackFrame();
  }
  if (mPhase == SETTLING && endsPhase(milliseconds))
    enter(FIXATING);
  const cv::Mat window = cutOut(image, pixelAt(mFixationPoint, image) + findGlance(milliseconds));
  windowShown(window, mFixation);
  return window;
}

// Gives the position as a fraction of the field, so that it fits an image of another size: column
// 30 of 120 becomes 0.25.
Viewport::Peak Viewport::findPeak(const cv::Mat& field)
{
  double height = 0;
  cv::Point location;
  cv::minMaxLoc(field, nullptr, &height, nullptr, &location);
  const double centerX = static_cast<double>(location.x) / field.cols;
  const double centerY = static_cast<double>(location.y) / field.rows;
  // A field without any number has no maximum.
  LIRKA_ASSERT(centerX >= 0 && centerX < 1);
  LIRKA_ASSERT(centerY >= 0 && centerY < 1);
  return {height, {centerX, centerY}};
}

void Viewport::enter(Phase phase)
{
  mPhase = phase;
  mPhaseTime = 0;
  proc::writable(*mConditionOfSatisfaction).at<float>(0) = phase == SETTLING ? 1 : 0;
}

// Tests before it adds, so a phase outlasts its duration: with steps of 10 ms the time grows to
// 10, 20 and 30, and the fourth call returns true.
bool Viewport::endsPhase(float milliseconds)
{
  if (mPhaseTime > PHASE_DURATION)
    return true;
  mPhaseTime += milliseconds;
  return false;
}

void Viewport::markInKernel(const cv::Point2d& position)
{
  cv::Mat kernel = cv::Mat::zeros(mFieldSize, CV_32F);
  kernel.at<float>(pixelAt(position, kernel)) = 1;
  mKernel->setData(kernel);
}

cv::Size Viewport::getWindowSize() const
{
  const std::vector<unsigned int>& size = mViewportSize->getValue();
  // The parameter lists rows before columns, whereas cv::Size takes the width first.
  return {static_cast<int>(size.at(1)), static_cast<int>(size.at(0))};
}

cv::Mat Viewport::makeBlackFrame() const { return cv::Mat::zeros(getWindowSize(), mTypeOfBlack); }

// Parts of the window outside the image stay black. A 10 by 10 window around (2, 3) begins at (-3,
// -2); the visible 7 columns and 8 rows are copied to (3, 2) in the frame.
cv::Mat Viewport::cutOut(const cv::Mat& image, const cv::Point& center) const
{
  cv::Mat frame = cv::Mat::zeros(getWindowSize(), image.type());
  const cv::Rect window(center - cv::Point(frame.cols / 2, frame.rows / 2), frame.size());
  const cv::Rect visible = window & cv::Rect({}, image.size());
  if (!visible.empty())
    image(visible).copyTo(frame(visible - window.tl()));
  return frame;
}

void Viewport::startAnew()
{
  enter(FIXATING);
  mFixationPoint = {0.5, 0.5};
  mFieldSize = {};
}

// Calls the virtual startAnew(), so subclasses drop their state too. The fixation number only
// grows, so that the first window afterwards differs from the last one recorded.
void Viewport::reset()
{
  startAnew();
  ++mFixation; // Each trial begins with one of its own.
  // They keep their sizes, on which the steps behind rely.
  for (const aux::MatDataPtr& data : {mOutput, mKernel})
    proc::writable(*data).setTo(0);
}
}
