#pragma once

#include "devices/pointers.h"

#include <QWidget>
#include <string>

namespace lirka::dev::gui
{
class KinematicChainCommandWidget;
class KinematicChainMonitorWidget;

/// The window of a kinematic chain: what its joints do, and what they are to do.
class KinematicChainWidget : public QWidget
{
  Q_OBJECT

public:
  explicit KinematicChainWidget(const KinematicChainPtr& chain, QWidget* parent = nullptr, Qt::WindowFlags = {});

  KinematicChainCommandWidget* getCommandWidget() const { return mCommandWidget; }
  KinematicChainMonitorWidget* getMonitorWidget() const { return mMonitorWidget; }
  /// "<robot>.<slot>", or nothing for a chain that is in no robot (any more).
  std::string getPath() const;

private:
  void init();

  const KinematicChainPtr mChain;
  KinematicChainCommandWidget* const mCommandWidget;
  KinematicChainMonitorWidget* const mMonitorWidget;
};
}
