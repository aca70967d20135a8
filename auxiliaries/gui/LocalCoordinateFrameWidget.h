#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/NumericParameter.h"

#include <QWidget>
#include <array>

class QDoubleSpinBox;
class QGridLayout;
class QLabel;

namespace lirka::aux
{
class LocalCoordinateFrame;
}

namespace lirka::aux::gui
{
/// Moves and turns a coordinate frame, and shows where others have moved it. Without a frame it is disabled.
class LocalCoordinateFrameWidget : public QWidget, public Configurable
{
  Q_OBJECT

public:
  using LocalCoordinateFramePtr = boost::shared_ptr<LocalCoordinateFrame>;

  explicit LocalCoordinateFrameWidget(const LocalCoordinateFramePtr& frame, QWidget* parent = nullptr);

  /// The controls follow at the next update().
  void setLocalCoordinateFrame(const LocalCoordinateFramePtr& frame) { mFrame = frame; }
  unsigned int getDecimals() const { return mDecimals->getValue(); }

public Q_SLOTS:
  void update();

protected:
  void timerEvent(QTimerEvent*) override { update(); }

private:
  void addPosition(QGridLayout& grid, int axis);
  void addRotation(QGridLayout& grid, int axis);
  void addMatrix(QGridLayout& grid);
  void decimalsChanged();
  void move(int axis, double position);
  void rotate(int axis, int direction);

  LocalCoordinateFramePtr mFrame;
  std::array<QDoubleSpinBox*, 3> mPosition;
  std::array<std::array<QLabel*, 3>, 3> mRotation; // by row
  const boost::intrusive_ptr<UIntParameter> mDecimals = new UIntParameter(this, "decimals", 2);
};
}
