#pragma once

#include "devices/pointers.h"

#include <QWidget>
#include <array>
#include <vector>

class QLabel;

namespace lirka::dev::gui
{
/// Shows where the joints of a chain are and how they move.
class KinematicChainMonitorWidget : public QWidget
{
  Q_OBJECT

public:
  explicit KinematicChainMonitorWidget(const KinematicChainPtr& chain, QWidget* parent = nullptr,
                                       Qt::WindowFlags flags = {});

  /// How many significant digits are shown.
  void setDecimals(unsigned int digits) { mDigits = digits; }

protected:
  void timerEvent(QTimerEvent*) override { update(); }

private Q_SLOTS:
  void update();

private:
  static constexpr int mUpdateInterval = 100; // milliseconds

  void initWindow();

  const KinematicChainPtr mChain;
  std::vector<std::array<QLabel*, 3>> mValues; // by joint and quantity
  unsigned int mDigits = 6;
};
}
