#include "auxiliaries/gl/Scene.h"

#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gl/ObjectVisualization.h"

template class lirka::aux::Singleton<lirka::aux::gl::GlobalScene>;

namespace lirka::aux::gl
{
int Scene::addObjectVisualization(const ObjectVisualizationPtr& object)
{
  int index;
  {
    const QWriteLocker locker(&mLock);
    index = static_cast<int>(mObjects.size());
    mObjects.push_back(object);
  }
  mSceneChangedSignal();
  return index;
}

void Scene::deleteObjectVisualization(const std::string& name)
{
  Objects removed; // They end without the lock.
  {
    const QWriteLocker locker(&mLock);
    const auto isKept = [wanted = QString::fromStdString(name)](const ObjectVisualizationPtr& object) {
      return object->objectName() != wanted;
    };
    const auto firstRemoved = std::stable_partition(mObjects.begin(), mObjects.end(), isKept);
    removed.assign(firstRemoved, mObjects.end());
    mObjects.erase(firstRemoved, mObjects.end());
  }
  for (size_t i = 0; i < removed.size(); ++i)
    mSceneChangedSignal();
}

void Scene::deleteObjectVisualizationPtr(const ObjectVisualizationPtr& object)
{
  const ObjectVisualizationPtr kept = object; // The reference may be the scene's own.
  {
    const QWriteLocker locker(&mLock);
    const auto found = std::find(mObjects.begin(), mObjects.end(), kept);
    if (found != mObjects.end())
      mObjects.erase(found);
  }
  mSceneChangedSignal();
}

void Scene::clear()
{
  Objects removed;
  {
    const QWriteLocker locker(&mLock);
    removed.swap(mObjects);
  }
  mSceneChangedSignal();
}

int Scene::getNumberOfObjectVisualizations() const
{
  const QReadLocker locker(&mLock);
  return static_cast<int>(mObjects.size());
}

ObjectVisualizationPtr Scene::getObjectVisualization(int index) const
{
  const QReadLocker locker(&mLock);
  return mObjects.at(index);
}

}
