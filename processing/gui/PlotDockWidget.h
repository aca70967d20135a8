#pragma once

#include <QDockWidget>

class QLabel;
class QPushButton;

namespace lirka::proc::gui
{
/// The floating window of a plot: its own title bar leads back to the element.
class PlotDockWidget : public QDockWidget
{
public:
  PlotDockWidget(const QString& title, QWidget* parent);

  QPushButton* getJumpButton() const { return mJumpButton; }
  QPushButton* getDeleteButton() const { return mDeleteButton; }
  QLabel* getTitleLabel() const { return mTitleLabel; }
  void setTitleLabelText(const QString& text);

protected:
  void paintEvent(QPaintEvent* event) override;

private:
  QLabel* const mTitleLabel;
  QPushButton* const mJumpButton;
  QPushButton* const mDeleteButton;
};
}
