#pragma once

#include "auxiliaries/DirectoryParameter.h"
#include "dynamics/steps/Viewport.h"

namespace lirka::dyn::steps
{
/// Shows a window of a picture. To learn what is there it can glance at places around the point that it fixates, and
/// it can write a picture of each fixation into a directory.
class ViewportCamera : public Viewport
{
public:
  ViewportCamera();

private:
  cv::Point findGlance(float milliseconds) override;
  void windowShown(const cv::Mat& window, unsigned int fixation) override;
  void startAnew() override;

  const boost::intrusive_ptr<aux::DirectoryParameter> mDirectory;
  const boost::intrusive_ptr<aux::BoolParameter> mRecord;
  const boost::intrusive_ptr<aux::UIntParameter> mGlanceDuration;
  const boost::intrusive_ptr<aux::UIntParameter> mLearnDuration;

  float mLearnTime = 0; // in milliseconds
  int mPictures = 0;
  unsigned int mRecordedFixation = 0;
};
}
