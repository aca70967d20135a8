#pragma once

#include "auxiliaries/LazySignal.h"

#include <QReadWriteLock>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <string>
#include <vector>

namespace lirka::aux::gl
{
class ObjectVisualization;
using ObjectVisualizationPtr = boost::shared_ptr<ObjectVisualization>;

/// The objects of a 3-D world. Whoever makes an object shares it with the scene.
class Scene
{
public:
  /// Returns the object's index.
  int addObjectVisualization(const ObjectVisualizationPtr& object);
  /// Removes all objects with this object name.
  void deleteObjectVisualization(const std::string& name);
  void deleteObjectVisualizationPtr(const ObjectVisualizationPtr& object);
  void clear();

  int getNumberOfObjectVisualizations() const;
  ObjectVisualizationPtr getObjectVisualization(int index) const;
  bool isEmpty() const { return getNumberOfObjectVisualizations() == 0; }

  aux::Connection connectToSceneChangedSignal(const aux::Callback<>& slot) { return mSceneChangedSignal.connect(slot); }

private:
  using Objects = std::vector<ObjectVisualizationPtr>;

  aux::LazySignal<void()> mSceneChangedSignal;
  Objects mObjects;
  mutable QReadWriteLock mLock{QReadWriteLock::Recursive}; // Objects that are drawn may ask for others.
};
}
