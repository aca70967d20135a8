#pragma once

#include "auxiliaries/ParameterTemplate.h"
#include "processing/Step.h"

namespace lirka::dev::sensors::visual
{
class Grabber;
}

namespace lirka::proc::sources
{
/// Base of the steps that show what a grabber delivers. The grabber belongs to the step's configuration, and grabs only
/// when the step computes.
class GrabberBase : public Step
{
protected:
  using Grabber = dev::sensors::visual::Grabber;

  /// The grabber's configuration is stored under the key.
  GrabberBase(bool isLooped, const std::string& output, const std::string& key,
              const boost::shared_ptr<Grabber>& grabber);

  /// These two are for compute() and changeData().
  void grabImage();
  void showImage();
  /// Lets "record" tell whether the grabber really does.
  void updateRecord();
  /// Opens the source anew, if one has been chosen. A failure is logged with what could not be loaded.
  bool reopen(const std::string& file, const std::string& complaint, const std::string& source);

private:
  void setRecording();
  void startRecording();
  void saveSnapshot();
  void annotateImage();

  const boost::shared_ptr<Grabber> mGrabber;
  const aux::MatDataPtr mImage;
  const boost::intrusive_ptr<aux::BoolParameter> mRecord;
};
}
