#pragma once

#include <QWidget>
#include <array>
#include <boost/smart_ptr/shared_ptr.hpp>

class QCheckBox;
class QDoubleSpinBox;
class QLineEdit;

namespace lirka::aux::gl
{
class ObjectVisualization;
}

namespace lirka::aux::gui
{
/// Edits how an object of a 3-D scene is drawn. Without an object it is disabled.
class ObjectVisualizationWidget : public QWidget
{
  Q_OBJECT

public:
  using ObjectVisualizationPtr = boost::shared_ptr<gl::ObjectVisualization>;

  explicit ObjectVisualizationWidget(const ObjectVisualizationPtr& object, QWidget* parent = nullptr);

  /// Call update() next.
  void setObjectVisualization(const ObjectVisualizationPtr& object) { mObject = object; }

public Q_SLOTS:
  void update();
  void setVisibilityState(int state);
  void setWireFrameState(int state);
  void setLcfState(int state);
  /// Does nothing unless the user has edited the length: the field shows it rounded.
  void setAxisLength();
  void setColor(double);

private:
  ObjectVisualizationPtr mObject;
  QCheckBox* mVisible;
  QCheckBox* mWireFrame;
  QCheckBox* mFrame;
  QLineEdit* mAxisLength;
  std::array<QDoubleSpinBox*, 3> mColor;
};
}
