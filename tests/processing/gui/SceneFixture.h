/*
 * Builds a shown view whose root group holds a source at (0, 0) and a sum at (200, 100), and turns
 * the actions of a user into Qt events. Tests name places in scene coordinates; the helpers map
 * them to the viewport and send the events at once, so an edit is done when the helper returns.
 * Edits that can be taken back end up in the one undo stack held here.
 */
#pragma once

#include "processing/Group.h"
#include "processing/gui/DataSlotItem.h"
#include "processing/gui/Group.h"
#include "processing/gui/View.h"
#include "processing/undoRedo/UndoStack.h"
#include "tests/LogRecorder.h"

#include <QApplication>
#include <QContextMenuEvent>
#include <QMenu>
#include <QMouseEvent>
#include <QTimer>
#include <gtest/gtest.h>

namespace lirka::proc
{
/// A view with the scene of an empty architecture, and the history of what its users do.
class SceneFixture : public testing::Test
{
protected:
  SceneFixture()
  {
    view.resize(1000, 700);
    view.show();
    rootItem->getGroup()->setName("root");
    scene()->setGroup(rootItem);
    root()->create("lirka.processing.sources.GaussInput", "source");
    root()->create("lirka.processing.steps.Sum", "sum");
    item("source")->setPos(0, 0);
    item("sum")->setPos(200, 100);
  }

  gui::Scene* scene() const { return view.getScene(); }
  GroupPtr root() const { return rootItem->getGroup(); }
  // Null both when nothing has that path and when it is an element of another kind, such as a
  // thread, which tests fetch by getElementByFullPath() instead.
  gui::Connectable* item(const std::string& path) const
  {
    return dynamic_cast<gui::Connectable*>(scene()->getElementByFullPath(path));
  }
  gui::DataSlotItem* output() const { return item("source")->getSlotItem(DataRole::OUTPUT, "Gauss input"); }
  gui::DataSlotItem* input() const { return item("sum")->getSlotItems(DataRole::INPUT).begin()->second; }

  void mouse(QEvent::Type type, const QPointF& scenePosition, Qt::MouseButtons buttons, gui::View* shown = nullptr)
  {
    const gui::View& canvas = shown ? *shown : view;
    const QPoint place = canvas.mapFromScene(scenePosition);
    // The changed button is derived from the held ones: none for a move, the right one if it is
    // held, else the left one. A release, for which callers pass no buttons, therefore counts as
    // one of the left button.
    QMouseEvent event(type, place, canvas.viewport()->mapToGlobal(place),
                      type == QEvent::MouseMove   ? Qt::NoButton
                      : buttons & Qt::RightButton ? Qt::RightButton
                                                  : Qt::LeftButton,
                      buttons, heldKeys);
    QApplication::sendEvent(canvas.viewport(), &event);
  }
  void drag(const QPointF& from, const QPointF& to, gui::View* shown = nullptr)
  {
    // Two moves, to half the way and to the end, show the scene a movement rather than a jump.
    // With equal ends this is a click.
    mouse(QEvent::MouseButtonPress, from, Qt::LeftButton, shown);
    mouse(QEvent::MouseMove, (from + to) / 2, Qt::LeftButton, shown);
    mouse(QEvent::MouseMove, to, Qt::LeftButton, shown);
    mouse(QEvent::MouseButtonRelease, to, Qt::NoButton, shown);
  }

  /// Uses the menu of what lies there as soon as it opens, and closes it.
  void openMenu(const QPointF& scenePosition, const std::function<void(const QMenu&)>& use) const
  {
    // The menu runs its own event loop inside the event sent below, so the timer fires there until
    // a popup is active. If none opens, the timer ends with this function and the callback is not
    // called.
    QTimer timer;
    QObject::connect(&timer, &QTimer::timeout, [&] {
      if (auto* const menu = qobject_cast<QMenu*>(QApplication::activePopupWidget()))
      {
        timer.stop(); // else the menu would be used again while a dialog is open
        use(*menu);
        menu->close();
      }
    });
    timer.start(0);
    const QPoint place = view.mapFromScene(scenePosition);
    QContextMenuEvent click(QContextMenuEvent::Mouse, place, view.viewport()->mapToGlobal(place));
    QApplication::sendEvent(view.viewport(), &click);
  }

  const LogRecorder log;
  undoRedo::UndoStack stack{nullptr};
  Qt::KeyboardModifiers heldKeys = Qt::NoModifier; // while the mouse is used
  gui::View view;
  // Declared after the view because it needs the scene of the view, and so also destroyed before
  // it.
  const boost::shared_ptr<gui::Group> rootItem =
    boost::make_shared<gui::Group>(nullptr, view.getScene(), 250, 250, GroupPtr());
};
}
