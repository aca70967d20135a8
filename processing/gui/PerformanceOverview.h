#pragma once

#include "processing/gui/classes.h"

#include <QDialog>
#include <vector>

class QCheckBox;
class QTableWidget;

namespace lirka::proc::gui
{
/// Tells how long each step of the architecture takes, and how many of its steps it misses.
class PerformanceOverview : public QDialog
{
public:
  PerformanceOverview(QWidget* parent, const View* view);

protected:
  void timerEvent(QTimerEvent* event) override;

private:
  void refresh();
  void showStep(int row, const proc::Group& root, const ConstStepPtr& step);

  const View* const mView;
  QTableWidget* const mpStepTimeOverview;
  QCheckBox* const mpAutoRefresh;
};
}
