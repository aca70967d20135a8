#pragma once

#include "units/UnitMatrix.h"

#include <QObject>
#include <boost/smart_ptr/shared_ptr.hpp>

namespace lirka::aux
{
class LocalCoordinateFrame;
}

namespace lirka::dev
{
/// Estimates where a robot is on the ground from how it has moved, and keeps a frame there. It does so whenever its
/// timer fires: start one with startTimer().
class Odometry : public QObject
{
  Q_OBJECT

public:
  using LocalCoordinateFramePtr = boost::shared_ptr<aux::LocalCoordinateFrame>;

  Odometry();
  explicit Odometry(const LocalCoordinateFramePtr& frame) : mFrame(frame) {}

  LocalCoordinateFramePtr getCoordinateFrame() const { return mFrame; }
  /// Two numbers: x and y.
  unit::LengthMatrix getTranslation() const;
  unit::PlaneAngle getRotation() const;
  void setRotation(const unit::PlaneAngle& heading);

protected:
  void setTranslation(const unit::Length& x, const unit::Length& y);
  virtual void update() = 0;

private:
  void timerEvent(QTimerEvent*) override { update(); }

  const LocalCoordinateFramePtr mFrame;
};
}
