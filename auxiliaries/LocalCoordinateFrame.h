#pragma once

#include "auxiliaries/NamedConfigurable.h"
#include "auxiliaries/VectorParameter.h"
#include "units/UnitMatrix.h"

#include <QObject>
#include <QReadWriteLock>

namespace lirka::aux
{
/// Places an object in space: a rotation and a translation, held as one 4 x 4 matrix of floats that may be read and
/// changed from any thread. Plain numbers are metres.
///
/// The parameters "initial translation" and "initial rotation" (row by row) take effect when a configuration is read,
/// or the frame is told to return there.
class LocalCoordinateFrame : public QObject, public NamedConfigurable
{
  Q_OBJECT

public:
  LocalCoordinateFrame();

  void readConfiguration(const ConfigurationNode& node) override;
  void returnToInitialPlace();

  cv::Mat getTransformation() const;
  cv::Mat getRotation() const;
  /// The whole last column: x, y, z and 1.
  unit::LengthMatrix getTranslation() const;
  unit::Length getTranslationX() const;
  unit::Length getTranslationY() const;
  unit::Length getTranslationZ() const;

  /// Shares the numbers of the given matrix: whoever changes them later moves the frame.
  void setTransformation(cv::Mat transformation);

public Q_SLOTS:
  virtual void update() {}

  void setTranslation(const lirka::unit::Length& x, const lirka::unit::Length& y, const lirka::unit::Length& z);
  void setTranslation(const lirka::unit::LengthMatrix& translation);
  void setTranslation(const std::vector<float>& translation);

  /// The offset is not rotated.
  void translate(const lirka::unit::Length& x, const lirka::unit::Length& y, const lirka::unit::Length& z);
  void translate(const lirka::unit::LengthMatrix& translation);
  void translate(const std::vector<lirka::unit::Length>& translation);

  /// Takes the upper left 3 x 3 numbers.
  void setRotation(const cv::Mat& rotation);
  /// Takes nine numbers, row by row.
  void setRotation(const std::vector<float>& rotation);
  /// Turns the frame about its own x (0), y (1) or z axis (2).
  void rotate(unsigned int axis, const lirka::unit::PlaneAngle& angle);

private:
  unit::Length readTranslation(int row) const;
  void storeTranslation(const cv::Matx31f& translation);
  void addTranslation(const cv::Matx31f& offset);

  cv::Mat mTransformation = cv::Mat::eye(4, 4, CV_32F);
  mutable QReadWriteLock mLock; // guards the transformation
  boost::intrusive_ptr<DoubleVectorParameter> _mInitialTranslation;
  boost::intrusive_ptr<DoubleVectorParameter> _mInitialRotation;
};
}
