/*
 * Shows position, velocity and acceleration of each joint of a chain in a table of labels. The
 * constructor builds one row per joint and starts a timer, whose events call update() to read the
 * chain again and rewrite the texts.
 */
#include "devices/gui/KinematicChainMonitorWidget.h"

#include "devices/KinematicChain.h"
#include "devices/gui/jointValue.h"

#include <QGridLayout>
#include <QLabel>

namespace lirka::dev::gui
{
// The rows are counted once, here. Their labels are null until initWindow() has made them, so it
// must run before update().
KinematicChainMonitorWidget::KinematicChainMonitorWidget(const KinematicChainPtr& chain, QWidget* parent,
                                                         Qt::WindowFlags flags)
  : QWidget(parent, flags),
    mChain(chain),
    mValues(chain->getNumberOfJoints())
{
  initWindow();
  startTimer(mUpdateInterval, Qt::CoarseTimer);
}

void KinematicChainMonitorWidget::initWindow()
{
  setWindowTitle("Monitor");
  auto* const layout = new QGridLayout(this);
  layout->addWidget(new QLabel("<b>Monitor</b>"), 0, 0);
  const std::array<const char*, 3> captions = {"pos", "vel", "acc"};
  layout->setColumnStretch(0, 1);
  // A sample with sign, six digits and a long exponent, which matches the initial value of
  // mDigits.
  const int widthOfValues = fontMetrics().horizontalAdvance("-0.00000e-000");
  for (int quantity = 0; quantity < 3; ++quantity)
  {
    layout->setColumnStretch(quantity + 1, 2);
    layout->setColumnMinimumWidth(quantity + 1, widthOfValues); // The window keeps its size while they change.
    layout->addWidget(new QLabel(captions[quantity]), 1, quantity + 1, Qt::AlignRight);
  }
  for (int joint = 0; joint < static_cast<int>(mValues.size()); ++joint)
  {
    layout->addWidget(new QLabel("Joint " + QString::number(joint)), joint + 2, 0);
    for (int quantity = 0; quantity < 3; ++quantity)
      layout->addWidget(mValues[joint][quantity] = new QLabel("0.0"), joint + 2, quantity + 1, Qt::AlignRight);
  }
}

void KinematicChainMonitorWidget::update()
{
  // The quantity is both the column and what jointValue() is asked for. With six digits 0.1234567
  // appears as 0.123457, and 0.0000123456 as 1.23456e-05.
  for (unsigned int joint = 0; joint < mValues.size(); ++joint)
    for (int quantity = 0; quantity < 3; ++quantity)
      mValues[joint][quantity]->setText(
        QString::number(jointValue(*mChain, quantity, joint), 'g', static_cast<int>(mDigits)));
}
}

#include "devices/gui/moc_KinematicChainMonitorWidget.cpp"
