#pragma once

#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QDoubleSpinBox;
class QLabel;
class QPushButton;
class QTreeWidgetItem;

namespace lirka::aux
{
class CallFunctionInThread;
}

namespace lirka::proc::gui
{
class ElementTreeWidget;

/// Lists the looped triggers of the architecture, which users call its threads: how well each keeps its pace, and what
/// starts, stops, adds and deletes them.
class SimulationControl : public QWidget
{
public:
  SimulationControl();
  ~SimulationControl() override;

  void setGroup(const boost::shared_ptr<Group>& group);
  /// Large fonts need more room, or names would be cut off.
  QSize sizeHint() const override { return QSize(65, 19) * fontInfo().pixelSize(); }

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  void buildControls();
  void buildTree();
  void elementAdded(QTreeWidgetItem* item, const ElementPtr& element);
  void startPauseSimulationClicked();
  void createClicked();
  void removeClicked();
  void setRunning(bool isRunning);
  void updateControls();
  /// Calls the function with the label in that column and the trigger of each row that has both.
  void forEachTrigger(int column, const std::function<void(QLabel&, const LoopedTriggerPtr&)>& update) const;
  void updateAllTriggerColors();

  boost::shared_ptr<Group> mGroup;
  bool mSimulationRunning = false;
  // Starting and stopping waits for the threads. One follows the other.
  boost::shared_ptr<lirka::aux::CallFunctionInThread> mCaller;
  QPushButton *mpPlayPauseButton, *mpAddButton, *mpDeleteButton;
  QDoubleSpinBox *mpCPUStepSpinBox, *mpMinimumSleepSpinBox;
  ElementTreeWidget* const mpTree;
  Relay mRelay;
};
}
