#include "processing/gui/PlotDockWidget.h"

#include "auxiliaries/gui/Viewer.h"
#include "auxiliaries/gui/plainToolTip.h"
#include "devices/gui/KinematicChainWidget.h"
#include "processing/gui/PlotWidget.h"

#include <QCursor>
#include <QGuiApplication>
#include <QHBoxLayout>
#include <QLabel>
#include <QPainter>
#include <QPushButton>
#include <QResizeEvent>
#include <QScreen>

namespace lirka::proc::gui
{
namespace
{
/// Where it has too little room, it shows the end, which names the step. Else steps in groups could have no small
/// plots.
class TitleLabel : public QLabel
{
  QSize minimumSizeHint() const override { return {50, QLabel::minimumSizeHint().height()}; }
  void paintEvent(QPaintEvent*) override
  {
    const QRect area = contentsRect();
    QPainter(this).drawText(area, Qt::AlignLeft | Qt::AlignVCenter,
                            fontMetrics().elidedText(text(), Qt::ElideLeft, area.width()));
  }
};

QPushButton* makeButton(const char* icon, const char* toolTip)
{
  auto* const button = new QPushButton(QIcon(icon), "");
  button->setFixedSize(15, 15);
  button->setIconSize(QSize(15, 15));
  button->setFlat(true);
  button->setToolTip(toolTip);
  return button;
}

/// Window managers keep the mouse to themselves while users drag a window with one of their keys.
bool isDraggedByUser()
{
  return QGuiApplication::mouseButtons() != Qt::NoButton
         || QGuiApplication::queryKeyboardModifiers() & (Qt::AltModifier | Qt::MetaModifier);
}

QRect screenAround(const QRect& window)
{
  const QScreen* const own = QGuiApplication::screenAt(window.center());
  return (own ? own : QGuiApplication::primaryScreen())->availableGeometry();
}
}

PlotDockWidget::PlotDockWidget(const QString& title, QWidget* parent)
  : QDockWidget(title, parent),
    mTitleLabel(new TitleLabel),
    mJumpButton(makeButton(":/lirka/auxiliaries/gui/jump.svg", "jump to the connected step")),
    mDeleteButton(makeButton(":/lirka/auxiliaries/gui/clear.svg", "close this plot"))
{
  QFont font = mTitleLabel->font();
  font.setPointSize(10);
  font.setBold(true);
  mTitleLabel->setFont(font);
  mTitleLabel->setContentsMargins(4, 0, 0, 3);
  setTitleLabelText(title);
  auto* const bar = new QWidget;
  auto* const layout = new QHBoxLayout(bar);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mTitleLabel, 1);
  layout->addWidget(mJumpButton);
  layout->addWidget(mDeleteButton);
  setTitleBarWidget(bar);
  connect(mDeleteButton, &QPushButton::clicked, this, &QWidget::close);
  setFloating(true);
  move(QCursor::pos());
}

void PlotDockWidget::setTitleLabelText(const QString& text)
{
  mTitleLabel->setText(text);
  mTitleLabel->setToolTip(lirka::aux::gui::plainToolTip(text.toStdString()));
}

/// Files may come from somebody with more screens. Later on it stays where users have put it.
/// It moves before its native window exists: from those that move between that and being shown, some window managers
/// leave Qt with a wrong place, and then users cannot drag them.
void PlotDockWidget::setVisible(bool isVisible)
{
  if (isVisible && !std::exchange(mHasBeenShown, true))
  {
    if (!testAttribute(Qt::WA_Resized))
      adjustSize();
    const QRect screen = screenAround(geometry());
    resize(size().boundedTo(screen.size()).expandedTo(minimumSizeHint()));
    moveInto(screen);
  }
  mIsAppearing = isVisible && !this->isVisible();
  QDockWidget::setVisible(isVisible);
}

void PlotDockWidget::moveInto(const QRect& screen)
{
  const QPoint last = screen.bottomRight() - rect().bottomRight();
  move(std::max(screen.left(), std::min(x(), last.x())), std::max(screen.top(), std::min(y(), last.y())));
}

/// It grows when it gains plots, which would lie below the screen. Users may draw it across several screens.
/// Where it fits, it is not moved at all: that would also give it back its least size, which scaled screens round off
/// each time.
void PlotDockWidget::resizeEvent(QResizeEvent* event)
{
  QDockWidget::resizeEvent(event);
  const QRect former(pos(), event->oldSize()), screen = screenAround(former);
  const bool hasOutgrownScreen = screen.contains(former) && !screen.contains(geometry());
  if (isVisible() && QGuiApplication::mouseButtons() == Qt::NoButton && hasOutgrownScreen)
    moveInto(screen);
  tellArranged();
}

/// Until it appears, a slow window manager can tell of a place where it only builds the frame, and no more once that
/// has come to its own. Files would keep the wrong one. Asked to move the window, it tells where that is.
void PlotDockWidget::moveEvent(QMoveEvent* event)
{
  QDockWidget::moveEvent(event);
  if (event->spontaneous() && std::exchange(mIsAppearing, false))
    move(event->oldPos());
  tellArranged();
}

/// The editor asks about an arrangement that would be lost, but not about what programs move.
void PlotDockWidget::tellArranged() const
{
  const bool isInFiles = dynamic_cast<const PlotWidget*>(widget())
                         || dynamic_cast<const lirka::aux::gui::Viewer*>(widget())
                         || dynamic_cast<const dev::gui::KinematicChainWidget*>(widget());
  if (isInFiles && isVisible() && parentWidget() && !parentWidget()->isWindowModified() && isDraggedByUser())
    tellChanged();
}

void PlotDockWidget::tellChanged() const
{
  if (parentWidget())
    parentWidget()->setWindowModified(true);
}

/// A raised frame, since the window has none of its own.
void PlotDockWidget::paintEvent(QPaintEvent* event)
{
  QDockWidget::paintEvent(event);
  mIsAppearing = false;
  const int w = width(), h = height();
  QPainter painter(this);
  painter.setPen(QPen(QColor("#000000"), 3));
  painter.drawLine(w, 0, w, h);
  painter.drawLine(0, h, w, h);
  painter.setPen(QPen(QColor("#a5a5a5"), 2));
  painter.drawLine(w - 2, 0, w - 2, h - 2);
  painter.drawLine(0, h - 2, w - 2, h - 2);
  painter.setPen(QPen(QColor("#ffffff"), 3));
  painter.drawLine(2, 0, w, 0);
  painter.drawLine(2, 0, 2, h - 4);
}
}
