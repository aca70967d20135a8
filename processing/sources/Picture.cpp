/*
 * Loads a picture file through a grabber and hands it to the output. A newly chosen picture makes
 * the grabber signal, which recomputes the step; a reset opens the same file again.
 */
#include "devices/sensors/visual/PictureGrabber.h"

#include "processing/ElementDeclarationTemplate.h"
#include "processing/sources/GrabberBase.h"

#include <QSignalBlocker>

namespace lirka::proc::sources
{
/// Shows a picture file. Whenever another one is chosen, the steps behind it compute.
class Picture : public GrabberBase
{
public:
  // Makes the grabber first, so that the base class and this one share the same object.
  Picture() : Picture(boost::make_shared<PictureGrabber>()) {}

private:
  using PictureGrabber = dev::sensors::visual::PictureGrabber;

  explicit Picture(const boost::shared_ptr<PictureGrabber>& grabber)
    : GrabberBase(false, "Picture", "PictureGrabber", grabber),
      mPictureGrabber(grabber)
  {
    connect(grabber.get(), &PictureGrabber::pictureChanged, this, &Picture::recompute);
  }

  void compute(const Arguments&) override
  {
    if (mPictureGrabber->isCreated())
      grabImage();
  }

  void reset() override
  {
    // The signal is tied to recompute(), which must not run from here, so showImage() hands the
    // picture on directly.
    const QSignalBlocker blocker(*mPictureGrabber); // The step is locked.
    if (reopen(mPictureGrabber->getSourceFile(0), "Couldn't load image", "lirka::proc::sources::Picture::reset()"))
      showImage();
  }

  const boost::shared_ptr<PictureGrabber> mPictureGrabber;
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Picture>({"lirka.processing.sources.Picture", "Sources", ":/steps/picture_grabber.svg",
                           "Reads an image from a file and outputs it as matrix. Note: Exactly what file types are "
                           "supported depends on your OpenCV version."});
}
}
