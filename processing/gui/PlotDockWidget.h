#pragma once

#include <QDockWidget>

class QLabel;
class QPushButton;

namespace lirka::proc::gui
{
/// The floating window of a plot: its own title bar leads back to the element. It opens where the mouse is, unless it
/// is put elsewhere before, and wholly on a screen.
class PlotDockWidget : public QDockWidget
{
public:
  PlotDockWidget(const QString& title, QWidget* parent);

  QPushButton* getJumpButton() const { return mJumpButton; }
  QPushButton* getDeleteButton() const { return mDeleteButton; }
  QLabel* getTitleLabel() const { return mTitleLabel; }
  void setTitleLabelText(const QString& text);
  void setVisible(bool isVisible) override;
  /// The editor asks before it closes without what users have changed here.
  void tellChanged() const;

protected:
  void paintEvent(QPaintEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void moveEvent(QMoveEvent* event) override;

private:
  void moveInto(const QRect& screen);
  void tellArranged() const;

  QLabel* const mTitleLabel;
  QPushButton* const mJumpButton;
  QPushButton* const mDeleteButton;
  bool mHasBeenShown = false;
  bool mIsAppearing = false;
};
}
