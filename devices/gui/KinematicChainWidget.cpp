/*
 * Puts the monitor and the command panel of one chain side by side in a window with a button to
 * close it. Both panels work on the same chain by themselves; this class arranges them and tells
 * where in a robot the chain sits.
 */
#include "devices/gui/KinematicChainWidget.h"

#include "devices/ComponentSlot.h"
#include "devices/KinematicChain.h"
#include "devices/RobotManager.h"
#include "devices/gui/KinematicChainCommandWidget.h"
#include "devices/gui/KinematicChainMonitorWidget.h"

#include <QGridLayout>
#include <QGroupBox>
#include <QPushButton>

namespace lirka::dev::gui
{
KinematicChainWidget::KinematicChainWidget(const KinematicChainPtr& chain, QWidget* parent, Qt::WindowFlags)
  : QWidget(parent),
    mChain(chain),
    mCommandWidget(new KinematicChainCommandWidget(chain)),
    mMonitorWidget(new KinematicChainMonitorWidget(chain, this))
{
  init();
}

void KinematicChainWidget::init()
{
  setWindowTitle(QString::fromStdString(mChain->copyOfName()));
  auto* const close = new QPushButton("close");
  close->setMaximumWidth(75);
  // Closes the whole window, even when this widget is embedded in a larger one.
  connect(close, &QPushButton::pressed, this, [this] { window()->close(); });
  auto* const layout = new QGridLayout(this);
  layout->addWidget(new QGroupBox, 0, 0);
  layout->addWidget(mMonitorWidget, 0, 0);
  layout->addWidget(new QGroupBox, 0, 1);
  layout->addWidget(mCommandWidget, 0, 1);
  layout->addWidget(close, 1, 1, Qt::AlignRight);
  // At least 375, and more when many joints need it.
  setFixedHeight(std::max(375, sizeHint().height()));
}

std::string KinematicChainWidget::getPath() const
{
  const ComponentSlotPtr slot = mChain->getSlot().lock();
  const std::string* const robot =
    slot ? aux::Singleton<RobotManager>::getInstance()->findRobotName(slot->getRobot()) : nullptr;
  // For a slot "arm" of a robot "left" this gives "left.arm". It is empty when the chain has no
  // slot or the manager finds no name for the robot.
  return robot ? *robot + "." + slot->getName() : "";
}
}

#include "devices/gui/moc_KinematicChainWidget.cpp"
