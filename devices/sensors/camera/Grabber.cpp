/*
 * Turns one or two cameras into channels of a visual::Grabber. The constructors make the channels
 * and tie their change signals to settingChanged(), which applies the parameters anew and then
 * reports a possibly different frame size. Most getters and setters pass through
 * getCameraChannel() to the channel, its Properties or its Capture. Opening goes channel by
 * channel and shows a first picture if one is there. After that, onGrab() fetches what Capture has
 * received and decodes it into the channel's image.
 */
#include "devices/sensors/camera/Grabber.h"

#include "auxiliaries/Log.h"
#include "devices/sensors/camera/Capture.h"
#include "devices/sensors/camera/Channel.h"
#include "devices/sensors/camera/Decoding.h"
#include "devices/sensors/camera/Property.h"
#include "devices/sensors/camera/Setting.h"
#include "devices/sensors/camera/VideoMode.h"
#include "devices/sensors/camera/exceptions.h"

#include <opencv2/imgproc.hpp>
#include <sstream>

namespace lirka::dev::sensors::camera
{
Grabber::Grabber(unsigned int cameraId, bool isGuid, unsigned int backendType, unsigned int decoding)
  : visual::Grabber("Grabber", boost::make_shared<Channel>(cameraId, isGuid, backendType, decoding))
{
  // The channels must exist before they can be watched, so this comes after the base constructor
  // has taken them.
  watchChannels();
}

Grabber::Grabber(unsigned int firstCameraId, unsigned int secondCameraId, bool isGuid, unsigned int backendType,
                 unsigned int decoding)
  : visual::Grabber("StereoGrabber", boost::make_shared<Channel>(firstCameraId, isGuid, backendType, decoding),
                    boost::make_shared<Channel>(secondCameraId, isGuid, backendType, decoding))
{
  watchChannels();
}

// Cleaning up has to start here: once the base destructor runs, virtual calls no longer reach
// onCleanUp() of this class, and the cameras would not be closed by it.
Grabber::~Grabber() { doCleanUp(); }

// Ties both signals of a camera channel to the same slot, so a change of camera and a change of
// setting are handled alike. Direct connections run settingChanged() in the thread that emits,
// before the emit returns.
void Grabber::watchChannels()
{
  forEachChannel([this](const visual::GrabberChannelPtr& channel) {
    // Channels of another kind have no such signals and are passed over.
    const auto camera = boost::dynamic_pointer_cast<Channel>(channel);
    if (!camera)
      return;
    connect(camera.get(), &Channel::changeCamera, this, &Grabber::settingChanged, Qt::DirectConnection);
    connect(camera.get(), &Channel::changeSetting, this, &Grabber::settingChanged, Qt::DirectConnection);
  });
}

void Grabber::settingChanged()
{
  // The parameters are applied before the signal goes out, so that receivers who ask for the frame
  // size get the new one.
  applyParameter();
  Q_EMIT frameSizeChanged();
}

void Grabber::configurationLoaded()
{
  visual::Grabber::configurationLoaded();
  // A grabber that has not been created has no open cameras to bring up to date.
  if (isCreated())
    settingChanged();
}

// Settings and properties

boost::shared_ptr<Channel> Grabber::getCameraChannel(unsigned int channel) const
{
  // The callers dereference the result at once, so dealing with a wrong channel number is left to
  // getChannelAs().
  return getChannelAs<Channel>(channel);
}

unsigned int Grabber::getCameraId(unsigned int channel) const { return getCameraChannel(channel)->getCameraId(); }
bool Grabber::isGuid(unsigned int channel) const { return getCameraChannel(channel)->getByGuid(); }
unsigned int Grabber::getCameraFramerate(unsigned int channel) const
{
  return getCameraChannel(channel)->getFramerate();
}
void Grabber::setCameraFramerate(unsigned int channel, unsigned int frameRate)
{
  // Hands the number to the channel and does no more. An open camera follows through
  // settingChanged(), which the channel's signals call.
  getCameraChannel(channel)->setFramerate(frameRate);
}
unsigned int Grabber::getCameraVideoMode(unsigned int channel) const
{
  return getCameraChannel(channel)->getVideoMode();
}
void Grabber::setCameraVideoMode(unsigned int channel, unsigned int mode)
{
  getCameraChannel(channel)->setVideoMode(mode);
}
unsigned int Grabber::getDecodeFilter(unsigned int channel) const { return getCameraChannel(channel)->getDecoding(); }
void Grabber::setDecodeFilter(unsigned int channel, unsigned int filter)
{
  getCameraChannel(channel)->setDecoding(filter);
}

void Grabber::warn(const std::string& text, const char* operation) const
{
  aux::Singleton<aux::Log>::getInstance()->warning(copyOfName() + ": " + text,
                                                   std::string("lirka::dev::sensors::camera::Grabber::") + operation);
}

double Grabber::getProperty(unsigned int channel, unsigned int id) const
{
  // This may be one of the negative markers of Properties. For instance, a supported property in
  // automatic mode gives -2, whatever number the camera uses at the moment.
  const double value = getCameraChannel(channel)->getProperties().getProperty(id);
  // Comparing doubles exactly works here, because the marker is returned as the very same
  // constant.
  if (value == Properties::NOT_SUPPORTED)
    warn("Property " + Property::type().get(id).prettyString() + "is not supported!", "getProperty()");
  return value;
}

void Grabber::setProperty(unsigned int channel, unsigned int id, double value)
{
  getCameraChannel(channel)->getProperties().setProperty(id, value);
}

unsigned int Grabber::getPropertyMode(unsigned int channel, unsigned int id) const
{
  return getCameraChannel(channel)->getProperties().getMode(id);
}

void Grabber::setPropertyMode(unsigned int channel, unsigned int id, unsigned int mode)
{
  getCameraChannel(channel)->getProperties().setPropertyMode(id, mode);
}

double Grabber::getPropertyValue(unsigned int channel, unsigned int id) const
{
  // Asks the camera itself, whereas getProperty() answers from the stored value and mode. In
  // automatic mode this yields the camera's present number and not -2.
  const Properties& properties = getCameraChannel(channel)->getProperties();
  if (properties.isSupported(id))
    return properties.getPropertyFromCamera(id);
  warn("Property " + Property::type().get(id).prettyString() + " is not supported", "getPropertyValue()");
  // The same -1 that a closed camera gives, but this case is also logged.
  return Properties::NOT_SUPPORTED;
}

cv::Size Grabber::getCameraFrameSize(unsigned int channel) const
{
  const Capture& capture = getCameraChannel(channel)->getCapture();
  return cv::Size(capture.get(Setting::FRAME_WIDTH), capture.get(Setting::FRAME_HEIGHT));
}

std::vector<std::string> Grabber::getAllProperties(unsigned int channel) const
{
  // A heading, then five lines for each property: with the 13 entries of Property's table that
  // makes 66 lines.
  std::vector<std::string> lines{"All properties of channel " + std::to_string(channel) + ":"};
  // Generic, so that numbers and texts both go through the stream.
  const auto add = [&lines](const char* title, const auto& value) {
    std::ostringstream line;
    line << "\t" << title << ": " << value;
    lines.push_back(line.str());
  };
  for (const aux::Enum& property : Property::type().list())
  {
    add("Id", property.id());
    add("Name", property.name());
    add("Description", property.prettyString());
    // A property that is not supported is logged twice for each listing, here and by
    // getPropertyValue() below.
    const double value = getProperty(channel, property);
    // The choice is between two calls, since a text and a double have no common type for a
    // conditional expression.
    value == Properties::NOT_SUPPORTED ? add("Value", "CAMERA_PROPERTY_NOT_SUPPORTED") : add("Value", value);
    add("Raw-Value", getPropertyValue(channel, property));
  }
  return lines;
}

std::vector<std::string> Grabber::getAllSettings(unsigned int channel) const
{
  const cv::Size size = getCameraFrameSize(channel);
  return {"all settings of channel " + std::to_string(channel) + ":",
          "camera video mode:\t" + VideoMode::type().get(getCameraVideoMode(channel)).prettyString(),
          "camera framesize:\t" + std::to_string(size.width) + " x " + std::to_string(size.height)};
}

// Hooks

void Grabber::onCreateGrabber()
{
  // Channels are opened in order, and the first failure ends the loop, so later channels are not
  // tried.
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    try
    {
      const auto camera = getCameraChannel(i);
      camera->open();
      // A camera may have no picture ready yet. The channel then keeps the image it has, and
      // onGrab() brings the first one.
      if (const auto first = camera->getCapture().receive())
        setImage(i, *first);
    }
    catch (const CreateBackendException& exception)
    {
      // Translated into the exception of the visual grabbers, with the channel added, so that
      // callers need not know about camera backends.
      LIRKA_THROW(visual::CreateGrabberException,
                  copyOfName() + " Channel " + std::to_string(i) + ": " + exception.getMessage());
    }
}

void Grabber::onCloseGrabber()
{
  // Also serves onCleanUp(), and so runs when the grabber is destroyed. Channels that are no
  // camera channels are skipped here instead of causing an exception.
  for (unsigned int i = 0; i < getNumChannels(); ++i)
    if (const auto camera = boost::dynamic_pointer_cast<Channel>(getGrabberChannel(i)))
      camera->close();
}

namespace
{
// Converts a raw picture to colours. The number of the decoding is handed to cv::cvtColor() as its
// conversion code, so the values of Decoding other than NONE must be such codes.
cv::Mat decoded(const cv::Mat& picture, unsigned int decoding)
{
  // The returned cv::Mat shares its pixels with the picture; nothing is copied.
  if (decoding == Decoding::NONE)
    return picture;
  // Raw pictures have one value for each pixel. One with three channels has its colours already,
  // and the conversion does not apply to it.
  if (picture.channels() != 1)
    LIRKA_THROW(aux::InvalidValueException, "\"decoding\" is " + Decoding::type().get(decoding).name()
                                              + ", but must be NONE, since the camera sends colours itself.");
  cv::Mat colored;
  cv::cvtColor(picture, colored, decoding);
  return colored;
}
}

// Tells three results apart: no picture yet leaves the last image in place, an empty picture is a
// failed read and throws, and any other is decoded and replaces the image.
void Grabber::onGrab(unsigned int channel)
{
  const auto camera = getCameraChannel(channel);
  const std::optional<cv::Mat> picture = camera->getCapture().receive();
  if (!picture)
    return;
  if (picture->empty())
    LIRKA_THROW(visual::GrabberGrabException,
                "Could not read from cv::VideoCapture on channel " + std::to_string(channel));
  getImageMat(channel) = decoded(*picture, camera->getDecoding());
}

std::string Grabber::onGetSourceInfo(unsigned int channel)
{
  // The flag changes the label alone; the id is printed as a decimal number in both cases.
  const auto camera = getCameraChannel(channel);
  return "Camera channel " + std::to_string(channel) + "; " + (camera->getByGuid() ? "Camera-GUID: " : "Bus-ID: ")
         + std::to_string(camera->getCameraId())
         + "; Mode: " + VideoMode::type().get(camera->getVideoMode()).prettyString();
}
}

#include "moc_Grabber.cpp"
