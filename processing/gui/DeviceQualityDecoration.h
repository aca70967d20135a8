#pragma once

#include "processing/gui/Decoration.h"

#include <QObject>

namespace lirka::dev
{
class Component;
}

namespace lirka::proc::steps
{
class Component;
}

namespace lirka::proc::gui
{
/// The badge of a step that works with a robot: whether its component communicates, and how well.
class DeviceQualityDecoration : public QObject, public Decoration
{
public:
  DeviceQualityDecoration(QGraphicsItem* parent, const boost::shared_ptr<steps::Component>& step);

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  void showConnectionState(bool isConnected);
  static QString describeQuality(const lirka::dev::Component& component);

  const boost::shared_ptr<steps::Component> mStep;
  bool mIsConnected = false;
};
}
