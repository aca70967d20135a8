#pragma once

#include <QWidget>
#include <boost/smart_ptr/shared_ptr.hpp>

namespace lirka::aux::gl
{
class Scene;
}

namespace lirka::aux::gui
{
class Viewer;

/// The page that shows the scene which all share. It is empty until it is first looked at.
class SceneControl : public QWidget
{
  Q_OBJECT

public:
  explicit SceneControl(QWidget* parent = nullptr);

  /// Call this whenever the page comes to the front.
  void showTab();
  /// A scene of its own at first, the shared one later.
  boost::shared_ptr<gl::Scene> getScene() const { return mScene; }

private:
  boost::shared_ptr<gl::Scene> mScene;
  Viewer* mpView = nullptr;
};
}
