#pragma once

#include "auxiliaries/NumericParameter.h"
#include "devices/Sensor.h"

namespace lirka::dev
{
/// A sensor whose measurement is a picture. A new size counts once it is read from a configuration.
class Camera : public Sensor
{
public:
  static constexpr Type PICTURE = 301;

  Camera();
  ~Camera() override { prepareComponentDestructAbsolutelyRequired(); }

  /// The number of rows.
  unsigned int getPictureSizeX() const { return mPictureSizeX->getValue(); }
  /// The number of columns.
  unsigned int getPictureSizeY() const { return mPictureSizeY->getValue(); }
  std::vector<unsigned int> getPictureSizes() const { return {getPictureSizeX(), getPictureSizeY()}; }
  cv::Mat getData() override { return getUserSideMeasurementBuffer(PICTURE); }

  void readConfiguration(const aux::ConfigurationNode& node) override;

private:
  const boost::intrusive_ptr<aux::UIntParameter> mPictureSizeX;
  const boost::intrusive_ptr<aux::UIntParameter> mPictureSizeY;
};
}
