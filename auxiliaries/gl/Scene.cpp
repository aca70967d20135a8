#include <GL/glew.h> // before all that brings OpenGL along

#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gl/ObjectVisualization.h"
#include "auxiliaries/gl/Scene.h"
#include "auxiliaries/gl/drawingFunctions.h"
#include "auxiliaries/gui/Viewer.h"

#include <iostream>

template class lirka::aux::Singleton<lirka::aux::gl::GlobalScene>;

namespace lirka::aux::gl
{
namespace
{
/// Makes the functions of newer versions of OpenGL known.
void initializeGlew()
{
  const GLenum result = glewInit();
  // Contexts that come without an X server have all functions nevertheless.
  if (result != GLEW_OK && result != GLEW_ERROR_NO_GLX_DISPLAY)
    std::cerr << "Error: " << glewGetErrorString(result) << std::endl;
}

void switchOnLight()
{
  const float ambient[]{.2f, .2f, .2f, 1}, diffuse[]{.8f, .8f, .8f, 1}, specular[]{.5f, .5f, .5f, 1};
  const float position[]{.5f, 1, 1, 1};
  glEnable(GL_LIGHTING);
  glEnable(GL_LIGHT0);
  glLightfv(GL_LIGHT0, GL_AMBIENT, ambient);
  glLightfv(GL_LIGHT0, GL_DIFFUSE, diffuse);
  glLightfv(GL_LIGHT0, GL_SPECULAR, specular);
  glLightfv(GL_LIGHT0, GL_POSITION, position);
}
}

int Scene::addObjectVisualization(const ObjectVisualizationPtr& object)
{
  int index;
  {
    const QWriteLocker locker(&mLock);
    index = static_cast<int>(mObjects.size());
    mObjects.push_back(object);
  }
  {
    const QReadLocker locker(&mLock); // so that no viewer ends meanwhile
    for (gui::Viewer* viewer : mViewers)
      viewer->initGl(object);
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

Scene::Objects Scene::getObjectVisualizations() const
{
  const QReadLocker locker(&mLock);
  return mObjects;
}

int Scene::addViewer(gui::Viewer* viewer)
{
  const QWriteLocker locker(&mLock);
  mViewers.push_back(viewer);
  return static_cast<int>(mViewers.size()) - 1;
}

int Scene::removeViewer(gui::Viewer* viewer)
{
  const QWriteLocker locker(&mLock);
  const auto found = std::find(mViewers.begin(), mViewers.end(), viewer);
  if (found == mViewers.end())
    return 0;
  return static_cast<int>(mViewers.erase(found) - mViewers.begin());
}

void Scene::initGl()
{
  initializeGlew();
  glEnable(GL_DEPTH_TEST);
  glEnable(GL_MAP2_VERTEX_3); // for drawEllipse()
  glEnable(GL_AUTO_NORMAL);
  switchOnLight();
  const QReadLocker locker(&mLock);
  for (const ObjectVisualizationPtr& object : mObjects)
    object->initializeGl();
}

void Scene::draw()
{
  const QReadLocker locker(&mLock);
  glPushMatrix();
  for (const ObjectVisualizationPtr& object : mObjects)
  {
    object->draw();
    // Some objects leave other modes behind.
    glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
    glEnable(GL_COLOR_MATERIAL);
  }
  glPopMatrix();
  if (mDrawFloor)
    drawTiles();
}

void Scene::drawTiles() const
{
  // The floor would shine in specks through plates that lie in its plane, as under the feet of arms. All its faces
  // yield by as much: with a share of their slopes, the sides of far tiles would show.
  glEnable(GL_POLYGON_OFFSET_FILL);
  glPolygonOffset(0, 16);
  const int first = static_cast<int>(-mSceneLimit);
  for (int i = first; i < mSceneLimit; ++i)
    for (int j = first; j < mSceneLimit; ++j)
    {
      const float grey = (i + j) % 2 == 0 ? .333f : .666f;
      setColor(grey, grey, grey);
      glPushMatrix();
      glTranslated(i - first - mSceneLimit, j - first - mSceneLimit, 0);
      drawBlock(1, 1, .01f, false);
      glPopMatrix();
    }
  glDisable(GL_POLYGON_OFFSET_FILL);
}
}
