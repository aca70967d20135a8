/*
 * Keeps a combo box in step with the objects of a scene and lets the user edit the chosen one.
 * Changes of the scene lead to updateObjectSelectionComboBox(), which fetches the object list
 * again and ends in setActiveVisualization(); a choice by the user leads there directly. That sets
 * mActiveObject and passes it to the size boxes and both editors, while an edited size goes from
 * its box straight to the active shape. The combo box and mObjects must hold the same objects in
 * the same order, as only the index links them.
 */
#include "auxiliaries/gui/SceneWidget.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/Scene.h"
#include "auxiliaries/gl/Shape.h"
#include "auxiliaries/gui/DecimalSpinBox.h"
#include "auxiliaries/gui/LocalCoordinateFrameWidget.h"
#include "auxiliaries/gui/ObjectVisualizationWidget.h"
#include "auxiliaries/gui/boxAround.h"

namespace lirka::aux::gui
{
namespace
{
/// Prisms keep their sizes, and so do the shapes that others define.
bool hasEditableSizes(const gl::ObjectVisualization& object)
{
  // The names must match getObjectVisualizationType() exactly; for a type that is not listed, the
  // size boxes stay disabled.
  static const std::set<std::string> TYPES{"Block",   "Chessboard", "Cone",   "Cylinder",
                                           "Ellipse", "Pyramid",    "Sphere", "Torus"};
  return TYPES.count(object.getObjectVisualizationType()) > 0;
}

QString nameOf(const gl::ObjectVisualization& object)
{
  const std::string name = object.getLocalCoordinateFrame()->copyOfName();
  return QString::fromStdString(name.empty() ? object.getObjectVisualizationType() : name);
}
}

SceneWidget::SceneWidget(const boost::shared_ptr<gl::Scene>& scene, QWidget* parent)
  : BaseWidget("", parent),
    mScene(scene),
    mObjectEditor(new ObjectVisualizationWidget(nullptr)),
    mFrameEditor(new LocalCoordinateFrameWidget(nullptr))
{
  setWindowTitle("object scene widget");
  setFocusPolicy(Qt::StrongFocus);
  auto* const layout = new QVBoxLayout(this);
  layout->addWidget(boxAround("Object Settings", makeSettings()));
  layout->addWidget(boxAround("Object visualization", mObjectEditor));
  layout->addWidget(boxAround("Local Coordinate Frame", mFrameEditor));
  layout->addStretch();

  // Another thread may still be announcing a change when this widget ends.
  mSceneConnection = mScene->connectToSceneChangedSignal([widget = QPointer<SceneWidget>(this)] {
    // A change announced by the GUI thread is handled at once, one from another thread later in
    // the event loop. Either way, the pointer is tested in the GUI thread, where widgets are
    // destroyed.
    QMetaObject::invokeMethod(qApp, [widget] {
      if (widget)
        widget->updateObjectSelectionComboBox();
    });
  });
  // The signal tells only of later changes. Connecting first leaves no gap in which one could be
  // missed.
  updateObjectSelectionComboBox();
}

QWidget* SceneWidget::makeSettings()
{
  auto* const settings = new QWidget;
  auto* const grid = new QGridLayout(settings);
  grid->setContentsMargins(0, 0, 0, 0);
  mpComboBoxName = new QComboBox;
  connect(mpComboBoxName, qOverload<int>(&QComboBox::currentIndexChanged), this, &SceneWidget::setActiveVisualization);
  grid->addWidget(new QLabel("Name"), 0, 0);
  grid->addWidget(mpComboBoxName, 0, 1, 1, 5);
  addSize(*grid, 1, 0, "length", &gl::HasLength::length, &gl::HasLength::setLength);
  addSize(*grid, 1, 2, "width", &gl::HasWidth::width, &gl::HasWidth::setWidth);
  addSize(*grid, 1, 4, "height", &gl::HasHeight::height, &gl::HasHeight::setHeight);
  addSize(*grid, 2, 0, "radius", &gl::HasRadius::radius, &gl::HasRadius::setRadius);
  addSize(*grid, 2, 2, "thickness", &gl::HasThickness::thickness, &gl::HasThickness::setThickness, 100);
  mpDeleteObjectPushButton = new QPushButton("Delete Object");
  connect(mpDeleteObjectPushButton, &QPushButton::clicked, this, &SceneWidget::deleteObject);
  grid->addWidget(mpDeleteObjectPushButton, 3, 0, 1, 6);
  return settings;
}

template<class Size>
void SceneWidget::addSize(QGridLayout& grid, int row, int column, const QString& name, double (Size::*get)() const,
                          void (Size::*set)(double), double maximum)
{
  auto* const box = new DecimalSpinBox;
  box->setObjectName(name);
  box->setRange(.1, maximum);
  box->setSingleStep(.1);
  grid.addWidget(new QLabel(name), row, column);
  grid.addWidget(box, row, column + 1);
  // The shape is looked up at each edit, so one box serves whichever object is active.
  connect(box, qOverload<double>(&QDoubleSpinBox::valueChanged), this, [this, set](double value) {
    if (Size* const size = findSize<Size>())
      (size->*set)(value);
  });
  mSizeUpdates.emplace_back([this, box, get] {
    // Else setValue() would write the number, perhaps rounded or held within the range, back into
    // the shape.
    const QSignalBlocker blocker(box);
    const Size* const size = findSize<Size>();
    // A disabled box goes on showing the number of an earlier object.
    box->setEnabled(size);
    if (size)
      box->setValue((size->*get)());
  });
}

template<class Size> Size* SceneWidget::findSize() const
{
  return mActiveObject && hasEditableSizes(*mActiveObject) ? dynamic_cast<Size*>(mActiveObject.get()) : nullptr;
}

void SceneWidget::updateObjectSelectionComboBox()
{
  mObjects = mScene->getObjectVisualizations();
  {
    // clear() sets the index to -1, for which at() in setActiveVisualization() would throw.
    const QSignalBlocker blocker(mpComboBoxName);
    mpComboBoxName->clear();
    for (const ObjectVisualizationPtr& object : mObjects)
      mpComboBoxName->addItem(nameOf(*object));
    // What the user edits stays selected while other objects come and go.
    const auto active = std::find(mObjects.begin(), mObjects.end(), mActiveObject);
    // With C active among A, B and C, the removal of A moves it from index 2 to 1. If the active
    // object itself is gone, the first item stays selected, as addItem() made it current.
    if (active != mObjects.end())
      mpComboBoxName->setCurrentIndex(static_cast<int>(active - mObjects.begin()));
  }
  mpComboBoxName->setEnabled(!mObjects.empty());
  mpDeleteObjectPushButton->setEnabled(!mObjects.empty());
  setActiveVisualization();
}

void SceneWidget::setActiveVisualization()
{
  // An empty combo box has the index -1, so this case is tested first.
  mActiveObject = mObjects.empty() ? nullptr : mObjects.at(static_cast<size_t>(mpComboBoxName->currentIndex()));
  for (const auto& updateSize : mSizeUpdates)
    updateSize();
  mObjectEditor->setObjectVisualization(mActiveObject);
  mObjectEditor->update();
  mFrameEditor->setLocalCoordinateFrame(mActiveObject ? mActiveObject->getLocalCoordinateFrame() : nullptr);
  mFrameEditor->update();
}

void SceneWidget::deleteObject() { mScene->deleteObjectVisualizationPtr(mActiveObject); }
}

#include "moc_SceneWidget.cpp"
