/*
 * Carries pictures from a grabber to the output of a step and keeps the "record" switch in line
 * with the grabber. A computation grabs, copies the first image to the output under the grabber's
 * read lock and then adapts the colour annotation. Switching "record" starts or stops the
 * recording, and whenever the grabber can't follow, the reason is logged.
 */
#include "processing/sources/GrabberBase.h"

#include "auxiliaries/Log.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/lockedValue.h"
#include "devices/sensors/visual/Grabber.h"
#include "devices/sensors/visual/RecordingFormat.h"

namespace lirka::proc::sources
{
GrabberBase::GrabberBase(bool isLooped, const std::string& output, const std::string& key,
                         const boost::shared_ptr<Grabber>& grabber)
  : Step(isLooped),
    mGrabber(grabber),
    mImage(declareMatrixOutput(output)),
    mRecord(new aux::BoolParameter(this, "record", false))
{
  addConfigurableChild(key, grabber);
  // Gives the output a colour space even before the first picture.
  annotateImage();
  onChangeOf({mRecord}, [this] { setRecording(); });
  registerFunction("save snapshot", [this] { saveSnapshot(); });
}

void GrabberBase::grabImage()
{
  mGrabber->grab();
  showImage();
}

void GrabberBase::showImage()
{
  {
    // Keeps writers away from the grabber's image until the output has taken it. The annotation
    // needs only the output, so the lock ends before it.
    const QReadLocker locker(mGrabber->getReadWriteLockPointer());
    mImage->setData(mGrabber->getImage(0));
  }
  annotateImage();
}

void GrabberBase::annotateImage()
{
  using aux::annotation::ColorSpace;
  const int channels = mImage->getData().channels();
  LIRKA_ASSERT(channels == 1 || channels == 3 || channels == 4);
  const auto present = mImage->hasAnnotation<ColorSpace>() ? mImage->getAnnotation<ColorSpace>() : nullptr;
  // An annotation with the right number of channels stays, even if it names another colour space
  // than the defaults here.
  if (!present || static_cast<int>(present->getNumberOfChannels()) != channels)
    mImage->setAnnotation(channels == 1 ? ColorSpace::gray() : channels == 3 ? ColorSpace::bgr() : ColorSpace::bgra());
}

bool GrabberBase::reopen(const std::string& file, const std::string& complaint, const std::string& source)
{
  // Neither an empty name nor "." counts as a chosen source, so nothing is logged for them.
  if (file.empty() || file == ".")
    return false;
  if (mGrabber->applyParameter())
    return true;
  logError(mGrabber->copyOfName() + ": " + complaint + ": " + file + "\n", source);
  return false;
}

void GrabberBase::saveSnapshot()
{
  if (mGrabber->isCreated())
    mGrabber->saveSnapshotAllCams();
  else
    logWarning("Can't save a snapshot: No valid channels", "lirka::proc::sources::GrabberBase::saveSnapshot()");
}

namespace
{
constexpr char RECORDING[] = "lirka::proc::sources::GrabberBase::setRecording()";
}

void GrabberBase::updateRecord()
{
  const bool records = mGrabber->isRecording();
  if (aux::lockedValue(mRecord) && !records)
    logWarning(
      "Nothing is recorded, since \"record\" was on before there were pictures. Switch it on again, or connect a "
      "VideoSink, which records from the start.",
      RECORDING);
  // Should this set off setRecording(), it returns at once, as switch and grabber then agree.
  mRecord->setValue(records, true);
}

void GrabberBase::setRecording()
{
  const bool records = aux::lockedValue(mRecord);
  if (records == mGrabber->isRecording())
    return;
  // The switch stays on here until updateRecord() corrects it.
  if (records && !mGrabber->isCreated())
    return logWarning("Can't record: No valid channels", RECORDING);
  if (records)
    return startRecording();
  mGrabber->stopRecording();
  aux::Singleton<aux::Log>::getInstance()->message("Recording OFF", RECORDING, getFullPath());
}

void GrabberBase::startRecording()
try
{
  // Stands in when the measured rate is below 1, as before enough pictures have come: 0.4 becomes
  // 15, while 24 stays 24.
  constexpr double USUAL_RATE = 15;
  const double measured = mGrabber->getMeasuredFramerate();
  mGrabber->startRecording(measured < 1 ? USUAL_RATE : measured, dev::sensors::visual::RecordingFormat::RECORD_RAW,
                           true, false);
  aux::Singleton<aux::Log>::getInstance()->message("Recording ON", RECORDING, getFullPath());
}
catch (const dev::sensors::visual::GrabberRecordingException& exception)
{
  // Stopping comes before the switch is set back, so that both agree if setRecording() runs again.
  mGrabber->stopRecording();
  logError("Error while start recording! " + exception.getMessage(), RECORDING);
  mRecord->setValue(false, true);
}
}
