#pragma once

#include "auxiliaries/gui/BaseWidget.h"

#include <boost/signals2/connection.hpp>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <functional>
#include <vector>

class QComboBox;
class QGridLayout;
class QPushButton;

namespace lirka::aux::gl
{
class ObjectVisualization;
class Scene;
}

namespace lirka::aux::gui
{
class LocalCoordinateFrameWidget;
class ObjectVisualizationWidget;

/// Edits the objects of a 3-D scene, one at a time. Other threads may change the scene meanwhile.
class SceneWidget : public BaseWidget
{
  Q_OBJECT

public:
  explicit SceneWidget(const boost::shared_ptr<gl::Scene>& scene, QWidget* parent = nullptr);

private:
  using ObjectVisualizationPtr = boost::shared_ptr<gl::ObjectVisualization>;

  QWidget* makeSettings();
  /// Adds a number for a size that some shapes have.
  template<class Size>
  void addSize(QGridLayout& grid, int row, int column, const QString& name, double (Size::*get)() const,
               void (Size::*set)(double), double maximum = 500);
  /// Null when the active object has no such size.
  template<class Size> Size* findSize() const;

  void updateObjectSelectionComboBox();
  void setActiveVisualization();
  void deleteObject();

  const boost::shared_ptr<gl::Scene> mScene;
  std::vector<ObjectVisualizationPtr> mObjects; // in the order of the combo box
  ObjectVisualizationPtr mActiveObject;         // null while the scene is empty

  QComboBox* mpComboBoxName;
  QPushButton* mpDeleteObjectPushButton;
  std::vector<std::function<void()>> mSizeUpdates;
  ObjectVisualizationWidget* mObjectEditor;
  LocalCoordinateFrameWidget* mFrameEditor;
  boost::signals2::scoped_connection mSceneConnection; // ends first
};
}
