/*
 * Serves still pictures as the images of a grabber with one or two channels. A change of a
 * channel's file parameter leads through fileNameChanged() to readAgain(), which reads that one
 * file, whereas onCreateGrabber() reads the files of all channels and throws at the first that
 * yields no picture. Grabbing reads nothing from disk: onGrab() merely checks that the channel has
 * an image, so a picture stays until its file is read again.
 */
#include "devices/sensors/visual/PictureGrabber.h"

#include "auxiliaries/Log.h"
#include "devices/sensors/visual/PictureChannel.h"

#include <QFileInfo>
#include <opencv2/imgcodecs.hpp>

namespace lirka::dev::sensors::visual
{
namespace
{
/// Empty when there is no such picture. Only files are opened: a pipe would keep everybody waiting.
cv::Mat readPicture(const std::string& file)
try
{
  // A file that cannot be decoded gives an empty matrix too, so callers need to test for nothing
  // else.
  return QFileInfo(QString::fromStdString(file)).isFile() ? cv::imread(file, cv::IMREAD_COLOR) : cv::Mat();
}
catch (const cv::Exception&) // as for pictures that are too large
{
  return {};
}
}

PictureGrabber::PictureGrabber(const std::string& file)
  : Grabber("PictureGrabber", boost::make_shared<PictureChannel>(file))
{
  watchFileNames();
}

PictureGrabber::PictureGrabber(const std::string& firstFile, const std::string& secondFile)
  : Grabber("StereoPictureGrabber", boost::make_shared<PictureChannel>(firstFile),
            boost::make_shared<PictureChannel>(secondFile))
{
  watchFileNames();
}

// Once the base destructor runs, virtual calls no longer reach the hooks of this class, so the
// cleaning up has to start here.
PictureGrabber::~PictureGrabber() { doCleanUp(); }

void PictureGrabber::watchFileNames()
{
  // The raw pointer serves for comparison only. A shared one would keep the channel alive through
  // a connection of its own parameter.
  forEachChannel([this](const GrabberChannelPtr& channel) {
    if (const auto picture = boost::dynamic_pointer_cast<PictureChannel>(channel))
      connect(picture->file.get(), &aux::Parameter::valueChanged, this,
              [this, watched = channel.get()] { fileNameChanged(watched); });
  });
}

std::string PictureGrabber::getSourceFile(unsigned int channel) const
{
  if (channel >= getNumChannels())
    LIRKA_THROW(aux::IndexOutOfRangeException, "PictureGrabber::setSourceFile");
  return getChannelAs<PictureChannel>(channel)->file->getPath(true);
}

void PictureGrabber::setSourceFile(unsigned int channel, const std::string& file)
{
  if (channel >= getNumChannels())
    LIRKA_THROW(aux::IndexOutOfRangeException, "PictureGrabber::setSourceFile");
  getChannelAs<PictureChannel>(channel)->file->setValue(file);
}

void PictureGrabber::fileNameChanged(const GrabberChannel* channel)
{
  // The signal does not tell the channel's number, so it is found by address. An address that is
  // not among the channels changes nothing.
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (getGrabberChannel(i).get() == channel)
      return readAgain(i);
}

void PictureGrabber::readAgain(unsigned int channel)
{
  const std::string file = getSourceFile(channel);
  // A name that was emptied closes the grabber quietly instead of logging an error.
  if (file == ".")
    return closeGrabber();
  if (const cv::Mat picture = readPicture(file); !picture.empty())
  {
    // The image is in place before the grabber counts as created and before the signal goes out,
    // so listeners find the new picture.
    setImage(channel, picture);
    setIsCreated(true);
    setChannelInfoString(channel, onGetSourceInfo(channel));
    Q_EMIT pictureChanged();
    return;
  }
  aux::Singleton<aux::Log>::getInstance()->error(copyOfName() + ": FileNameChanged: Grabbing failed on Channel "
                                                   + std::to_string(channel) + " from \"" + file + "\"",
                                                 "lirka::dev::sensors::visual::PictureGrabber::fileNameChanged()");
  // One unreadable file closes the whole grabber, including the other channel of a stereo pair.
  closeGrabber();
}

void PictureGrabber::onCreateGrabber()
{
  for (unsigned int i = 0; i < getNumChannels(); ++i)
  {
    const std::string file = getSourceFile(i);
    // A missing name needs no case of its own here: "." is a directory, so nothing is read and the
    // exception follows.
    const cv::Mat picture = readPicture(file);
    if (picture.empty())
      LIRKA_THROW(CreateGrabberException,
                  copyOfName() + " Channel " + std::to_string(i) + ": Could not read from \"" + file + "\"");
    setImage(i, picture);
  }
}

void PictureGrabber::onGrab(unsigned int channel)
{
  if (getImageMat(channel).empty())
    LIRKA_THROW(GrabberGrabException, "Image is empty on channel " + std::to_string(channel));
}
}

#include "moc_PictureGrabber.cpp"
