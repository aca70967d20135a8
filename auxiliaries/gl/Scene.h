#pragma once

#include "auxiliaries/LazySignal.h"

#include <QReadWriteLock>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <string>
#include <vector>

namespace lirka::aux::gui
{
class Viewer;
}

namespace lirka::aux::gl
{
class ObjectVisualization;
using ObjectVisualizationPtr = boost::shared_ptr<ObjectVisualization>;

/// The objects of a 3-D world. Whoever makes an object shares it with the scene. Objects may come and go on any thread,
/// which waits while a viewer draws; all else is for the main thread.
class Scene
{
public:
  using Objects = std::vector<ObjectVisualizationPtr>;

  /// Returns the object's index.
  int addObjectVisualization(const ObjectVisualizationPtr& object);
  /// Removes all objects with this object name.
  void deleteObjectVisualization(const std::string& name);
  void deleteObjectVisualizationPtr(const ObjectVisualizationPtr& object);
  void clear();

  int getNumberOfObjectVisualizations() const;
  ObjectVisualizationPtr getObjectVisualization(int index) const;
  Objects getObjectVisualizations() const;
  bool isEmpty() const { return getNumberOfObjectVisualizations() == 0; }

  /// Viewers add and remove themselves, and live no longer than that. Both return the viewer's index; it is 0 for one
  /// that was not there.
  int addViewer(gui::Viewer* viewer);
  int removeViewer(gui::Viewer* viewer);

  /// Prepares the current OpenGL context and all objects.
  void initGl();
  void draw();
  /// Says whether draw() shows the floor.
  void drawFloor(bool draw) { mDrawFloor = draw; }
  /// Half the side of the floor, and how far viewers look.
  double getSceneLimit() const { return mSceneLimit; }
  void setSceneLimit(double limit) { mSceneLimit = limit; }

  /// The callback runs on the thread that has changed the scene.
  aux::Connection connectToSceneChangedSignal(const aux::Callback<>& slot) { return mSceneChangedSignal.connect(slot); }

private:
  void drawTiles() const;

  aux::LazySignal<void()> mSceneChangedSignal;
  bool mDrawFloor = true;
  double mSceneLimit = 10;
  Objects mObjects;
  std::vector<gui::Viewer*> mViewers;
  /// Guards objects and viewers. Objects that are drawn may ask for others.
  mutable QReadWriteLock mLock{QReadWriteLock::Recursive};
};
}
