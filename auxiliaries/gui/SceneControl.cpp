/*
 * Starts with a private scene and no viewer; the first showTab() replaces it with the shared
 * scene. Whoever called getScene() before that still holds the private one.
 */
#include "auxiliaries/gui/SceneControl.h"

#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gui/Viewer.h"

namespace lirka::aux::gui
{
SceneControl::SceneControl(QWidget* parent) : QWidget(parent), mScene(boost::make_shared<gl::Scene>())
{
  setObjectName("SceneControl");
  setFocusPolicy(Qt::StrongFocus);
}

void SceneControl::showTab()
{
  // Later calls must add neither a second viewer nor a second layout.
  if (mpView)
    return;
  mScene = Singleton<gl::GlobalScene>::getInstance();
  mScene->drawFloor(true);
  mpView = new Viewer(mScene, false);
  mpView->setObjectName("mpView");
  auto* const layout = new QHBoxLayout(this);
  layout->setContentsMargins(0, 0, 0, 0);
  layout->addWidget(mpView);
  mpView->show();
  mpView->startRedrawing();
}
}

#include "moc_SceneControl.cpp"
