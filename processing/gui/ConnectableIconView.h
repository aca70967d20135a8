#pragma once

#include "processing/pointers.h"

#include <QGraphicsItem>

namespace lirka::proc::gui
{
/// Draws the icon inside the editor's item of a step or group.
class ConnectableIconView : public QGraphicsItem
{
public:
  virtual void setBounds(const double x, const double y, const double size) = 0;
  virtual void prepareSvgExport() {}
  virtual void unprepareSvgExport() {}

  void setConnectable(ConstConnectablePtr connectable)
  {
    mConnectable = connectable;
    connectableChanged();
  }
  ConstConnectablePtr getConnectable() const { return mConnectable; }

protected:
  virtual void connectableChanged() {}

private:
  ConstConnectablePtr mConnectable;
};
}
