#pragma once

#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QGridLayout;

namespace lirka::proc::gui
{
/// Lets users choose which data of the selected element is recorded, and how often. The recorder keeps the choice.
class RecorderWidget : public QWidget
{
  Q_OBJECT

public:
  explicit RecorderWidget(QWidget* parent = nullptr);

  /// Null shows nothing.
  void setConnectable(const ConnectablePtr& connectable);
  void clear() { setConnectable(ConnectablePtr()); }

Q_SIGNALS:
  void stepRegisteredinRecorder();
  void settingsChanged();

private:
  void showData();
  void addSlots(unsigned int role);
  void addSlot(const DataSlotPtr& slot);
  /// Nobody else may have changed what the recorder holds under the path.
  void registerRecordData(const DataSlotPtr& slot, bool isRecorded, int milliseconds);

  ConnectablePtr mConnectable;
  QWidget* mPage = nullptr; // what is shown of the present element
  QGridLayout* mRows = nullptr;
  Relay mRelay;
};
}
