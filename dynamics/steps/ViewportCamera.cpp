/*
 * Adds learning glances and recording to the viewport for color images. The base class asks
 * findGlance() for an offset before it cuts the window, then passes the window to windowShown(),
 * which writes one picture per fixation. Neither is called while the window is black or in
 * simplified mode, so the learning time stands still then.
 */
#include "dynamics/steps/ViewportCamera.h"

#include "auxiliaries/Log.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"

#include <QFile>
#include <opencv2/imgcodecs.hpp>

namespace lirka::dyn::steps
{
ViewportCamera::ViewportCamera()
  : Viewport(CV_8UC3),
    mDirectory(new aux::DirectoryParameter(this, "directory", "")),
    mRecord(new aux::BoolParameter(this, "record", false)),
    mGlanceDuration(new aux::UIntParameter(this, "Learn Intervall Duration", 25)),
    mLearnDuration(new aux::UIntParameter(this, "Total Learn Duration", 325))
{
  declareInput("learn mode", false);
}

// Walks through the offsets from the lower right to the upper left. With a duration of 25 and a
// window 80 wide and 40 high, 110 ms give glance 3.4, hence column 1 and row 1: the offset (20,
// 5). A total of 325 ends the walk after 12 of the 15 places.
cv::Point ViewportCamera::findGlance(float milliseconds)
{
  const std::optional<double> isLearning = getNumberInput("learn mode");
  if (!isLearning)
    return {};
  mLearnTime = *isLearning > 0.5 ? mLearnTime + milliseconds : 0;
  const auto duration = static_cast<float>(mGlanceDuration->getValue());
  // The first one is straight ahead; then come five rows of three.
  const float glance = (mLearnTime - duration) / duration;
  // The negated form also catches the NaN or infinity that a duration of 0 yields, before the
  // casts to int below.
  if (!(glance >= 0 && glance < 15) || mLearnTime >= static_cast<float>(mLearnDuration->getValue()))
    return {};
  const cv::Size half(getWindowSize().width / 2, getWindowSize().height / 2);
  const int rows[] = {half.height / 2, half.height / 4, 0, -(half.height / 4), -(half.height / 2)};
  const int column = 1 - static_cast<int>(glance) % 3;
  return {column * (half.width / 2), rows[static_cast<int>(glance) / 3]};
}

namespace
{
// Reports both ways in which cv::imwrite() fails, a false result and an exception, as false.
bool writePicture(const std::string& file, const cv::Mat& picture)
{
  try
  {
    return cv::imwrite(file, picture);
  }
  catch (const cv::Exception&) // for pictures that the format cannot hold
  {
    return false;
  }
}
}

void ViewportCamera::windowShown(const cv::Mat& window, unsigned int fixation)
{
  if (!mRecord->getValue() || fixation == mRecordedFixation)
    return;
  // Noted before writing, so a picture that fails is logged once and not tried again in every
  // step. Fixations count from 1, so the initial 0 matches none.
  mRecordedFixation = fixation;
  QString path;
  // If 0.png and 1.png exist, the picture becomes 2.png, and mPictures is left at 3.
  do
    path = mDirectory->getValue().filePath(QString::number(mPictures++) + ".png");
  while (QFile::exists(path)); // from before a reset
  const std::string file = path.toStdString();
  if (!writePicture(file, window))
    logError("Could not write the picture \"" + file + "\".", "lirka::dyn::steps::ViewportCamera::windowShown()");
}

void ViewportCamera::startAnew()
{
  Viewport::startAnew();
  mLearnTime = 0;
  mPictures = 0;
}

namespace
{
[[maybe_unused]] const bool declared = proc::declareElement<ViewportCamera>(
  {"lirka.dynamics.ViewportCamera", "Image Processing", ":/steps/viewport_camera.svg",
   "Crops an image to a viewport given as an activation input."});
}
}
