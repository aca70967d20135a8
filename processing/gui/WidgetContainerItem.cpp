/*
 * Puts a widget on the canvas through a proxy whose container stacks the title bar above the
 * content. Sizes travel both ways: sizeChanged gives the item's rectangle to the proxy, and
 * followContent enlarges the item when the proxy needed more. The exchange ends as soon as both
 * agree.
 */
#include "processing/gui/WidgetContainerItem.h"

#include <QGraphicsProxyWidget>
#include <QHBoxLayout>
#include <QLabel>
#include <QPushButton>
#include <QStyle>

namespace lirka::proc::gui
{
WidgetContainerItem::WidgetContainerItem()
  : GraphicsBase(400, 300, GRAPHICS_GROUP_NONE, GRAPHICS_GROUP_NONE, BASE_SHAPE_RECT),
    mProxy(new QGraphicsProxyWidget(this))
{
  auto* const container = new QWidget;
  auto* const layout = new QVBoxLayout(container);
  layout->setContentsMargins(2, 2, 2, 2);
  layout->addWidget(makeTitleBar());
  mProxy->setWidget(container);
  setZValue(2); // above what the architecture consists of
  setResizeable(true);
  setFlags(flags() | ItemIsMovable | ItemIsSelectable);
  setMinimumSize(QSizeF(400, 300));
  setAcceptDrops(true);
  // Comes before the connection below, so that this first geometry does not reach followContent.
  WidgetContainerItem::sizeChanged();
  connect(mProxy, &QGraphicsWidget::geometryChanged, this, &WidgetContainerItem::followContent);
}

QWidget* WidgetContainerItem::makeTitleBar()
{
  auto* const bar = new QWidget;
  mTitleBar = new QHBoxLayout(bar);
  mTitleBar->setContentsMargins(0, 0, 0, 0);
  mTitleBar->addStretch();
  auto* const close = new QPushButton;
  const QIcon icon = close->style()->standardIcon(QStyle::SP_TitleBarCloseButton);
  close->setIcon(icon);
  close->setFixedSize(icon.availableSizes().value(0, QSize(16, 16)) + QSize(2, 2));
  // The click comes from a button inside this item, so deletion has to wait until its handler has
  // returned; hiding takes effect at once.
  connect(close, &QPushButton::clicked, this, [this] {
    hide();
    deleteLater();
  });
  mTitleBar->addWidget(close);
  return bar;
}

void WidgetContainerItem::setWidget(QWidget* widget)
{
  QLayout* const layout = mProxy->widget()->layout();
  // Deleting the former widget also takes it out of the layout. The new one has to be a different
  // widget.
  delete std::exchange(mWidget, widget);
  layout->addWidget(widget);
}

void WidgetContainerItem::setTitle(const std::string& title)
{
  if (!mTitle)
    mTitleBar->insertWidget(0, mTitle = new QLabel);
  mTitle->setText(QString::fromStdString(title));
}

/// Which may need more space than it got.
void WidgetContainerItem::followContent()
{
  // Only grows: an item of 400 by 300 whose proxy needs 500 by 200 becomes 500 by 300, and its
  // minimum width rises to 500.
  const QSizeF size = mProxy->size().expandedTo(boundingRect().size());
  if (size == boundingRect().size())
    return;
  setMinimumSize(mProxy->size().expandedTo(getMinimumSize()));
  setSize(size.width(), size.height());
}

void WidgetContainerItem::sizeChanged() { mProxy->setGeometry(boundingRect()); }
}

#include "processing/gui/moc_WidgetContainerItem.cpp"
