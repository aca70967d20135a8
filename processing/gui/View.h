#pragma once

#include "processing/gui/Scene.h"

#include <QGraphicsView>
#include <QTimer>

class QLabel;
class QMimeData;
class QSlider;
class QTabWidget;

namespace lirka::proc::gui
{
/// Shows the scene of an architecture, which it owns: zooming with Ctrl and the wheel or the bar below, moving with the
/// middle button, and scrolling when something is dragged to an edge.
class View : public QGraphicsView
{
  Q_OBJECT

public:
  explicit View(QWidget* parent = nullptr);
  ~View() override;

  /// Small windows squeeze the zoom bar rather than the panes beside the scene, which would stay narrow.
  QSize minimumSizeHint() const override { return {200, 100}; }
  Scene* getScene() const { return mScene; }
  void setMainWindow(QMainWindow* window);
  /// Puts an empty scene in the place of the present one.
  void resetViewport();

  /// The tab is hidden until somebody has code to show, and again when nothing or several items are selected.
  void setCodeWidget(CodeWidget* widget, QTabWidget* tabs);
  CodeWidget* getCodeWidget() const { return mCodeWidget; }
  void showCodeWidget();
  void hideCodeWidget();

  void setMode(Scene::MODE mode, const QString& text);
  void startScrollTimer();
  void stopScrollTimer() { mScrollTimer.stop(); }
  void showTriggerConnections() { mScene->setTriggerDisplayMode(Scene::TRIGGER_CONNECTIONS_SHOWN); }
  void hideTriggerConnections() { mScene->setTriggerDisplayMode(Scene::TRIGGER_CONNECTIONS_HIDDEN); }
  /// The name of a group and the place in it.
  void setCoordinatesDisplay(const QStringList& texts);
  /// 1 shows everything at its own size.
  double getZoomLevel() const { return mZoomLevel; }

public Q_SLOTS:
  void setZoomLevel(int percent);
  void resetZoomLevel() { setZoomLevel(100); }
  void increaseZoomLevel();
  void decreaseZoomLevel();
  void fitZoomToArchitecture();
  /// Like that, but makes nothing larger than it is.
  void showAll();
  /// Moves there when all are out of sight.
  void showItems();

Q_SIGNALS:
  void zoomLevelChanged(double newZoomLevel);
  /// For the main window, which asks about unsaved changes before it opens another architecture.
  void fileDropped(const QString& fileName);

protected:
  void mousePressEvent(QMouseEvent* event) override;
  void mouseReleaseEvent(QMouseEvent* event) override;
  void mouseMoveEvent(QMouseEvent* event) override;
  void wheelEvent(QWheelEvent* event) override;
  void resizeEvent(QResizeEvent* event) override;
  void scrollContentsBy(int dx, int dy) override;
  void dragEnterEvent(QDragEnterEvent* event) override;
  void dragMoveEvent(QDragMoveEvent* event) override;
  void dropEvent(QDropEvent* event) override;

private:
  void buildZoomBar();
  /// Around the scene, so that users can put things beside what there is. A scene that fits would be centred, and
  /// everything would move below the mouse whenever it grows.
  void leaveRoom() { leaveRoomFor(transform().m11()); }
  void leaveRoomFor(double zoom);
  /// Not beyond the last item, and what users drag is one: else all others would slide away below the mouse.
  void scrollAtEdge();
  /// The anchor stays where it is in the view.
  void zoomTo(double level, ViewportAnchor anchor);
  /// Empty unless a file is dragged.
  static QString draggedFile(const QMimeData& data);

  Scene* mScene = nullptr;
  QMainWindow* mMainWindow = nullptr;
  CodeWidget* mCodeWidget = nullptr;
  QTabWidget* mCodeTabs = nullptr; // which hold it
  QSlider* mZoomSlider;
  QLabel* mZoomLabel;
  std::vector<QLabel*> mCoordinates;
  double mZoomLevel = 1;
  QTimer mScrollTimer{this};
  QPoint mScrollDirection;
};
}
