#pragma once

#include "auxiliaries/VectorParameter.h"
#include "dynamics/Dynamics.h"

namespace lirka::dyn::steps
{
/// Base of steps that show a window of their input. The field at "viewport center" is a map of that input, and the
/// window moves to where the field peaks: it goes black for a moment, then "CoS" (the condition of satisfaction) is 1
/// for as long a moment. Simplified, the window just follows the peak.
class Viewport : public Dynamics
{
protected:
  /// While there is nothing to see the output is black, with elements of this type.
  explicit Viewport(int typeOfBlack);

  cv::Size getWindowSize() const;
  /// Forgets where the window was. Called whenever there is no field to follow, too.
  virtual void startAnew();

private:
  enum Phase
  {
    FIXATING,
    SHIFTING,
    SETTLING
  };
  struct Peak
  {
    double height;
    cv::Point2d position; // from (0, 0) to less than (1, 1)
  };

  /// How far to look past the point that the window fixates, in pixels.
  virtual cv::Point findGlance(float /*milliseconds*/) { return {}; }
  /// Called with each window that is shown after a shift, and with the number of the fixation, from 1 on.
  virtual void windowShown(const cv::Mat& /*window*/, unsigned int /*fixation*/) {}

  void eulerStep(const unit::Time& time) override;
  void reset() override;
  cv::Mat follow(const Peak& peak, const cv::Mat& image);
  cv::Mat fixate(const Peak& peak, const cv::Mat& image, float milliseconds);
  static Peak findPeak(const cv::Mat& field);
  void enter(Phase phase);
  bool endsPhase(float milliseconds);
  void markInKernel(const cv::Point2d& position);
  cv::Mat makeBlackFrame() const;
  cv::Mat cutOut(const cv::Mat& image, const cv::Point& center) const;

  const int mTypeOfBlack;
  const aux::MatDataPtr mOutput;
  const aux::MatDataPtr mKernel;
  const aux::MatDataPtr mConditionOfSatisfaction;
  const boost::intrusive_ptr<aux::UIntVectorParameter> mViewportSize;
  const boost::intrusive_ptr<aux::BoolParameter> mSimplified;

  Phase mPhase = FIXATING;
  float mPhaseTime = 0; // in milliseconds
  cv::Point2d mFixationPoint;
  unsigned int mFixation = 1;
  cv::Size mFieldSize; // of the field that is followed
};
}
