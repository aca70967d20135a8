#pragma once

#include "processing/gui/Element.h"

#include <QObject>

namespace lirka::aux
{
class CallFunctionInThread;
}

namespace lirka::proc::gui
{
/// The item of a trigger, from which users draw lines to what it triggers. A looped one shows whether it runs, and can
/// be started and stopped: on threads of their own, since that may take long.
class TriggerItem : public QObject, public Element
{
  Q_OBJECT

public:
  explicit TriggerItem(const TriggerPtr& trigger);
  ~TriggerItem() override;

  const TriggerPtr& getTrigger() const { return mTrigger; }
  ConnectValidity canConnectTo(GraphicsBase* target) override;
  Connection* connectTo(GraphicsBase* target);
  bool canDuplicate() const override { return true; }
  void updateToolTip() override;
  /// Users see threads only when they want to, and never those of collapsed groups.
  void updateVisibility();
  void writeConfiguration(lirka::aux::ConfigurationNode& node) const override;
  /// Held by a window, it is neither moved nor selected.
  void isDocked(bool isDocked);

public Q_SLOTS:
  void triggerStateChanging();
  void triggerStarted();
  void triggerStopped();

protected:
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;

private:
  void followLoop();
  void singleStep() const;

  const TriggerPtr mTrigger;
  const LoopedTriggerPtr mLoopedTrigger; // the same, or null
  boost::shared_ptr<lirka::aux::CallFunctionInThread> mStartThread;
  boost::shared_ptr<lirka::aux::CallFunctionInThread> mStopThread;
  bool mIsChanging = false;
};
}
