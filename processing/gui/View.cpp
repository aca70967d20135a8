/*
 * Shows the scene, which it owns and replaces in resetViewport(), and lets users zoom, move and
 * drop files. Buttons, slider, wheel and fitting all lead to zoomTo(), which keeps the
 * transformation, mZoomLevel, slider and label in agreement. Mouse moves only note at which edge
 * the mouse is; a timer does the scrolling. The room around the scene depends on the zoom and the
 * size of the viewport, so it is computed anew when either changes, or when the scene grows.
 */
#include "processing/gui/View.h"

#include "processing/gui/CodeWidget.h"

#include <QFileInfo>
#include <QHBoxLayout>
#include <QLabel>
#include <QMimeData>
#include <QMouseEvent>
#include <QPixmapCache>
#include <QPushButton>
#include <QScrollBar>
#include <QSlider>
#include <QTabWidget>
#include <QUrl>
#include <algorithm>
#include <cmath>
#include <iostream>

namespace lirka::proc::gui
{
namespace
{
constexpr double LEAST_ZOOM = 0.05;
constexpr double MOST_ZOOM = 5;
constexpr int EDGE = 40;

QPushButton* addButton(QBoxLayout* layout, const QString& text, int width)
{
  auto* const button = new QPushButton(text);
  // The width asked for is a minimum for the limit: a longer text raises it and is not cut off.
  const int textWidth = button->fontMetrics().horizontalAdvance(text) + 10; // on desktops with large fonts
  button->setMaximumSize(std::max(width, textWidth), 20);
  layout->addWidget(button);
  return button;
}
}

View::View(QWidget* parent) : QGraphicsView(parent)
{
  setDragMode(RubberBandDrag);
  setRenderHints(QPainter::Antialiasing | QPainter::SmoothPixmapTransform);
  setViewportUpdateMode(MinimalViewportUpdate);
  constexpr int PICTURES = 256 * 1024; // KiB; the icons of some thousand steps at several sizes
  // A limit that is already higher stays.
  QPixmapCache::setCacheLimit(std::max(QPixmapCache::cacheLimit(), PICTURES));
  setResizeAnchor(AnchorViewCenter);
  setAcceptDrops(true);
  viewport()->setMouseTracking(true); // which the toolkit does only once there are items
  buildZoomBar();
  mScrollTimer.setInterval(100);
  connect(&mScrollTimer, &QTimer::timeout, this, &View::scrollAtEdge);
  connect(this, &View::rubberBandChanged, this, [this](const QRect& band) {
    if (band.isNull()) // It has ended.
      mScene->deselectLinesBetweenOthers();
  });
  // Comes last, since the zoom bar and the timer do not need a scene to be built. The other
  // methods rely on there being one from here on.
  resetViewport();
}

// QGraphicsView does not own the scene it shows.
View::~View() { delete mScene; }

void View::resetViewport()
{
  // The display modes outlive the scene. The first call, from the constructor, finds none and
  // takes the defaults.
  const auto triggers = mScene ? mScene->getTriggerDisplayMode() : Scene::TRIGGER_CONNECTIONS_SHOWN;
  const bool positionsSlots = mScene && mScene->getDataSlotPositioningEnabled();
  const Scene* const former = mScene;
  mScene = new Scene(this, nullptr, mMainWindow);
  setScene(mScene);
  mScene->setTriggerDisplayMode(triggers);
  mScene->setDataSlotPositioningEnabled(positionsSlots);
  connect(mScene, &QGraphicsScene::sceneRectChanged, this, &View::leaveRoom);
  leaveRoom();
  centerOn(0, 0); // or the view would jump to the middle of the former architecture when it is shown or resized
  // Deleted only now that the view shows the new scene and the modes have been read from the old
  // one.
  delete former;
}

void View::setMainWindow(QMainWindow* window)
{
  mMainWindow = window;
  mScene->setMainWindow(window);
}

void View::setCodeWidget(CodeWidget* widget, QTabWidget* tabs)
{
  mCodeWidget = widget;
  mCodeTabs = tabs;
  // The tab stays hidden until showCodeWidget() is called.
  hideCodeWidget();
}

void View::showCodeWidget()
{
  if (!mCodeWidget)
  {
    std::cout << "There is no CodeWidget to show" << std::endl;
    return;
  }
  mCodeTabs->setTabVisible(mCodeTabs->indexOf(mCodeWidget), true);
  mCodeTabs->setCurrentWidget(mCodeWidget);
}

void View::hideCodeWidget()
{
  if (mCodeWidget)
    mCodeTabs->setTabVisible(mCodeTabs->indexOf(mCodeWidget), false);
}

void View::setMode(Scene::MODE mode, const QString& text)
{
  // While lines are drawn, a press must not open a rubber band. The scroll timer runs in this mode
  // and during drags, so leaving the mode in the middle of a drag does not stop it.
  setDragMode(mode == Scene::MODE_CONNECT ? NoDrag : RubberBandDrag);
  if (mode == Scene::MODE_CONNECT)
    startScrollTimer();
  else if (!mScene->isDragging())
    stopScrollTimer();
  mScene->setMode(mode, text);
}

void View::startScrollTimer()
{
  mScrollDirection = {}; // Where the mouse was before the press does not count.
  mScrollTimer.start();
}

void View::scrollAtEdge()
{
  // The mouse is not near an edge, or has not moved since the timer was started.
  if (mScrollDirection.isNull())
    return;
  constexpr int HANDLES = 10; // and frames, which stand out from an item that is selected
  const QRect items = mapFromScene(mScene->getVisibleBounds()).boundingRect();
  const QRect shown = viewport()->rect().adjusted(-HANDLES, -HANDLES, HANDLES, HANDLES);
  // The last two arguments tell how far items reach beyond either edge of the view, and scrolling
  // goes no further. With a step of 20 and items 12 pixels beyond the right edge, the bar moves by
  // 12; if they end before the edge, it does not move.
  const auto scroll = [](QScrollBar& bar, int direction, int before, int behind) {
    const int steps = bar.singleStep() * direction;
    bar.setValue(bar.value() + std::clamp(steps, -std::max(before, 0), std::max(behind, 0)));
  };
  scroll(*horizontalScrollBar(), mScrollDirection.x(), shown.left() - items.left(), items.right() - shown.right());
  scroll(*verticalScrollBar(), mScrollDirection.y(), shown.top() - items.top(), items.bottom() - shown.bottom());
}

void View::leaveRoomFor(double zoom)
{
  // Adds one viewport on each side, in units of the scene: 800 pixels at a zoom of 0.5 are 1600
  // units. This sets the rectangle of the view only; that of the scene stays.
  const QSizeF size = QSizeF(viewport()->size()) / zoom;
  const QRectF taken = mScene->sceneRect();
  setSceneRect(taken.adjusted(-size.width(), -size.height(), size.width(), size.height()));
}

void View::resizeEvent(QResizeEvent* event)
{
  constexpr int WITH_COORDINATES = 600; // A narrower view, as in most containers, would write them over each other.
  for (QLabel* const label : mCoordinates)
    label->setVisible(width() >= WITH_COORDINATES);
  leaveRoom();
  QGraphicsView::resizeEvent(event);
}

/// Qt draws only what comes into view, and forgets where the rest is: parts of it stayed when an edit moved it.
void View::scrollContentsBy(int dx, int dy)
{
  QGraphicsView::scrollContentsBy(dx, dy);
  viewport()->update();
}

void View::showItems()
{
  const QRectF items = mScene->getVisibleBounds();
  // Moves only if no part of the items' bounds is in view, so that users otherwise keep their
  // place.
  if (!mapToScene(viewport()->rect()).boundingRect().intersects(items))
    centerOn(items.center());
}

// Zooming

void View::buildZoomBar()
{
  auto* const bar = new QWidget;
  auto* const layout = new QHBoxLayout(bar);
  layout->setContentsMargins(0, 0, 0, 0);
  QPushButton* const smaller = addButton(layout, "-", 20);
  layout->addWidget(mZoomSlider = new QSlider(Qt::Horizontal));
  QPushButton* const larger = addButton(layout, "+", 20);
  layout->addWidget(mZoomLabel = new QLabel("100%"));
  mZoomLabel->setFixedWidth(mZoomLabel->sizeHint().width()); // or the buttons would move away from repeated clicks
  connect(addButton(layout, "100%", 50), &QPushButton::clicked, this, &View::resetZoomLevel);
  QPushButton* const full = addButton(layout, "Full", 50);
  full->setToolTip("Shows the full architecture by adapting the zoom level accordingly.");
  connect(full, &QPushButton::clicked, this, &View::fitZoomToArchitecture);
  // The slider counts in percent, from 5 to 500. Range and value are set before valueChanged is
  // connected, because zoomTo() needs the scene, which does not exist yet at this point.
  mZoomSlider->setRange(static_cast<int>(LEAST_ZOOM * 100), static_cast<int>(MOST_ZOOM * 100));
  mZoomSlider->setPageStep(5);
  mZoomSlider->setValue(100);
  connect(mZoomSlider, &QSlider::valueChanged, this, &View::setZoomLevel);
  for (const auto& [button, change] :
       {std::pair(smaller, &View::decreaseZoomLevel), std::pair(larger, &View::increaseZoomLevel)})
  {
    // Holding a button down goes on zooming.
    button->setAutoRepeat(true);
    connect(button, &QPushButton::clicked, this, change);
  }
  for (QWidget* const control : bar->findChildren<QWidget*>())
    control->setFocusPolicy(Qt::NoFocus); // What is selected can be deleted also after zooming.
  for (const int width : {50, 40, 40})
  {
    layout->addWidget(mCoordinates.emplace_back(new QLabel));
    mCoordinates.back()->setMinimumWidth(width);
  }
  addScrollBarWidget(bar, Qt::AlignRight);
  // Gives the scroll bar the room that the controls leave. If the toolkit arranges them in another
  // kind of layout, this is left out.
  if (auto* const below = dynamic_cast<QBoxLayout*>(horizontalScrollBar()->parentWidget()->layout()))
    below->setStretchFactor(horizontalScrollBar(), 1);
  // The zoom bar stands beside the horizontal scroll bar and would vanish with it.
  setHorizontalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
  setVerticalScrollBarPolicy(Qt::ScrollBarAlwaysOn);
}

void View::setCoordinatesDisplay(const QStringList& texts)
{
  constexpr int WIDEST = 100;
  for (size_t i = 0; i < mCoordinates.size(); ++i)
  {
    QLabel& label = *mCoordinates[i];
    // value() returns an empty text where the list is too short, so labels without a text are
    // cleared.
    label.setText(label.fontMetrics().elidedText(texts.value(static_cast<int>(i)), Qt::ElideRight, WIDEST));
    // Never less again, or the buttons beside it would move.
    label.setMinimumWidth(std::max(label.minimumWidth(), label.sizeHint().width()));
  }
}

void View::zoomTo(double level, ViewportAnchor anchor)
{
  setTransformationAnchor(anchor);
  level = std::clamp(level, LEAST_ZOOM, MOST_ZOOM);
  // The smaller of both zooms shows more of the scene and so needs more room. Once the new level
  // is set, leaveRoom() corrects it.
  leaveRoomFor(std::min(level, mZoomLevel)); // or the toolkit could not keep the anchor in place
  // scale() multiplies what is there, so only the ratio is passed: from 1.5 to 0.75 it is 0.5.
  scale(level / mZoomLevel, level / mZoomLevel);
  mZoomLevel = level;
  leaveRoom();
  setTransformationAnchor(AnchorViewCenter); // The toolkit also uses it when it shows the view again.
  const int percent = static_cast<int>(std::lround(level * 100));
  // Otherwise the slider would call setZoomLevel() and zoom again, to a level rounded to percent
  // and with another anchor.
  const QSignalBlocker blocker(mZoomSlider);
  mZoomSlider->setValue(percent);
  mZoomLabel->setText(QString("%1%").arg(percent));
  Q_EMIT zoomLevelChanged(level);
}

/// The mouse is at the slider or a button, not at what users look at.
void View::setZoomLevel(int percent) { zoomTo(percent / 100.0, AnchorViewCenter); }
// Goes through the slider, which keeps to its range: at 500 percent nothing changes and no signal
// is sent. A level of 1.234 counts as 123 there, so one step leads to 128 percent.
void View::increaseZoomLevel() { mZoomSlider->setValue(mZoomSlider->value() + mZoomSlider->pageStep()); }
void View::decreaseZoomLevel() { mZoomSlider->setValue(mZoomSlider->value() - mZoomSlider->pageStep()); }

void View::fitZoomToArchitecture()
{
  const QRectF bounds = mScene->getVisibleBounds();
  // There is nothing to fit, and the zoom stays.
  if (bounds.isEmpty())
    return;
  // fitInView() changes the transformation behind the back of mZoomLevel, so the ratio of the
  // scales is carried over. If that makes the level 8, zoomTo() brings it back to 5 by scaling
  // with 5 / 8. Without this the two would drift apart.
  const double before = transform().m22();
  fitInView(bounds, Qt::KeepAspectRatio);
  mZoomLevel *= transform().m22() / before;
  zoomTo(mZoomLevel, AnchorViewCenter);
  centerOn(bounds.center());
}

void View::showAll()
{
  fitZoomToArchitecture();
  // A small architecture is not enlarged beyond its normal size. It has to be centred again, since
  // the zoom has changed after fitting.
  if (mZoomLevel <= 1)
    return;
  resetZoomLevel();
  centerOn(mScene->getVisibleBounds().center());
}

void View::wheelEvent(QWheelEvent* event)
{
  // A wheel notch of 120 adds 0.02, which is two percent of the normal size whatever the present
  // level is.
  constexpr double ZOOM_PER_STEP = 1 / 6000.; // Touchpads send less than a percent at a time.
  if (event->modifiers() & Qt::ControlModifier)
    zoomTo(mZoomLevel + event->angleDelta().y() * ZOOM_PER_STEP, AnchorUnderMouse);
  else
    QGraphicsView::wheelEvent(event);
}

// Moving. Qt moves with the left button, so the middle one stands in for it.

void View::mousePressEvent(QMouseEvent* event)
{
  if (event->button() != Qt::MiddleButton)
    return QGraphicsView::mousePressEvent(event);
  // Mode and interactivity are set before the press is passed on, because the base class decides
  // by them whether it starts to move the view.
  setDragMode(ScrollHandDrag);
  setInteractive(false); // An item under the mouse would take the press.
  QMouseEvent left(event->type(), event->localPos(), Qt::LeftButton, event->buttons() | Qt::LeftButton,
                   event->modifiers());
  QGraphicsView::mousePressEvent(&left);
}

void View::mouseReleaseEvent(QMouseEvent* event)
{
  if (event->button() != Qt::MiddleButton)
    return QGraphicsView::mouseReleaseEvent(event);
  // The base class ends the movement only when the button that it believes pressed is released.
  // Mode and interactivity change back after that.
  QMouseEvent left(event->type(), event->localPos(), Qt::LeftButton, event->buttons() & ~Qt::LeftButton,
                   event->modifiers());
  QGraphicsView::mouseReleaseEvent(&left);
  setInteractive(true);
  setDragMode(RubberBandDrag);
}

void View::mouseMoveEvent(QMouseEvent* event)
{
  const auto direction = [](int place, int size) { return place < EDGE ? -1 : place > size - EDGE ? 1 : 0; };
  // Within 40 pixels of an edge the direction is -1 or 1: in a view 800 wide, 20 gives -1, 400
  // gives 0 and 770 gives 1. scrollAtEdge() reads it at each tick, so scrolling goes on while the
  // mouse rests there.
  mScrollDirection = QPoint(direction(event->x(), width()), direction(event->y(), height()));
  QGraphicsView::mouseMoveEvent(event);
}

// Files

QString View::draggedFile(const QMimeData& data)
{
  // Of several files only the first counts. Some sources send a path or a file URL as plain text,
  // which is tried when there are no URLs.
  const QString text = data.hasUrls() ? data.urls().first().toLocalFile() : data.text().simplified();
  const QString name = text.startsWith("file://") ? QUrl(text).toLocalFile() : text;
  // Empty for folders, for files that do not exist and for addresses that are not local. The three
  // drag handlers take this as the sign to leave the event to the base class.
  return QFileInfo(name).isFile() ? name : "";
}

void View::dragEnterEvent(QDragEnterEvent* event)
{
  if (draggedFile(*event->mimeData()).isEmpty())
    QGraphicsView::dragEnterEvent(event);
  else
    event->acceptProposedAction();
}

void View::dragMoveEvent(QDragMoveEvent* event)
{
  // Each move is answered like the entering. The base class would ask the items of the scene,
  // which need not accept a file.
  if (draggedFile(*event->mimeData()).isEmpty())
    QGraphicsView::dragMoveEvent(event);
  else
    event->acceptProposedAction();
}

void View::dropEvent(QDropEvent* event)
{
  const QString file = draggedFile(*event->mimeData());
  if (file.isEmpty())
    return QGraphicsView::dropEvent(event);
  // The view only reports the file; opening it is up to whoever listens.
  event->acceptProposedAction();
  Q_EMIT fileDropped(file);
}
}

#include "processing/gui/moc_View.cpp"
