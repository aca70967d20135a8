/*
 * Builds a form whose controls write the user's changes into the object through slots. update()
 * goes the other way and fills the controls from the object, with their signals blocked. The slots
 * need an object, so after an exchange update() must run to enable or disable the form.
 */
#include "auxiliaries/gui/ObjectVisualizationWidget.h"

#include "auxiliaries/gl/ObjectVisualization.h"
#include "auxiliaries/gui/DecimalSpinBox.h"

namespace lirka::aux::gui
{
namespace
{
// Returns the control, so that it can be made, placed and kept in one expression. The layout gives
// it to the widget, which then owns it.
template<class Control> Control* addTo(QLayout* row, Control* control)
{
  row->addWidget(control);
  return control;
}

void addLabel(QLayout* row, const QString& text, Qt::Alignment alignment)
{
  addTo(row, new QLabel(text))->setAlignment(alignment);
}

QHBoxLayout* addRow(QVBoxLayout* rows)
{
  auto* const row = new QHBoxLayout;
  rows->addLayout(row);
  return row;
}
}

ObjectVisualizationWidget::ObjectVisualizationWidget(const ObjectVisualizationPtr& object, QWidget* parent)
  : QWidget(parent),
    mObject(object)
{
  setWindowTitle("Object Visualization");
  auto* const rows = new QVBoxLayout(this);

  QHBoxLayout* row = addRow(rows);
  mVisible = addTo(row, new QCheckBox("visible"));
  mWireFrame = addTo(row, new QCheckBox("wire frame"));
  mFrame = addTo(row, new QCheckBox("local coordinate frame"));
  connect(mVisible, &QCheckBox::stateChanged, this, &ObjectVisualizationWidget::setVisibilityState);
  connect(mWireFrame, &QCheckBox::stateChanged, this, &ObjectVisualizationWidget::setWireFrameState);
  connect(mFrame, &QCheckBox::stateChanged, this, &ObjectVisualizationWidget::setLcfState);

  row = addRow(rows);
  addLabel(row, "coordinate frame axes length:", Qt::AlignCenter);
  mAxisLength = addTo(row, new QLineEdit);
  connect(mAxisLength, &QLineEdit::editingFinished, this, &ObjectVisualizationWidget::setAxisLength);

  row = addRow(rows);
  for (size_t i = 0; i < mColor.size(); ++i)
  {
    addLabel(row, QString("RGB").mid(static_cast<int>(i), 1) + ":", Qt::AlignRight | Qt::AlignVCenter);
    mColor[i] = addTo(row, new DecimalSpinBox);
    mColor[i]->setMaximum(1);
    mColor[i]->setSingleStep(.05);
    // setColor() reads all three boxes, so none may report a change before the last one exists.
    // The maximum is therefore set before connecting.
    connect(mColor[i], qOverload<double>(&QDoubleSpinBox::valueChanged), this, &ObjectVisualizationWidget::setColor);
  }
  // Comes last because it uses all the controls. It is the slot of this class, not the repainting
  // one of QWidget.
  update();
}

void ObjectVisualizationWidget::update()
{
  setEnabled(mObject != nullptr);
  if (!mObject)
    return;
  // Otherwise setting the red box would call setColor() with the old green and blue, and overwrite
  // those of the object before they are read. The length needs no blocker, as setText() does not
  // emit editingFinished().
  const QSignalBlocker blockers[]{QSignalBlocker(mVisible),  QSignalBlocker(mWireFrame), QSignalBlocker(mFrame),
                                  QSignalBlocker(mColor[0]), QSignalBlocker(mColor[1]),  QSignalBlocker(mColor[2])};
  mVisible->setChecked(mObject->isVisible());
  mWireFrame->setChecked(mObject->isDrawnAsWireFrame());
  mFrame->setChecked(mObject->isDrawingLocalCoordinateFrame());
  // One significant digit: 0.123 appears as 0.1. setText() also marks the field as not modified,
  // so that setAxisLength() does not write the rounded number back.
  mAxisLength->setText(QString::number(mObject->getAxisLength(), 'g', 1));
  mColor[0]->setValue(mObject->getColorR());
  mColor[1]->setValue(mObject->getColorG());
  mColor[2]->setValue(mObject->getColorB());
}

void ObjectVisualizationWidget::setVisibilityState(int state) { mObject->setVisibility(state != Qt::Unchecked); }
void ObjectVisualizationWidget::setWireFrameState(int state) { mObject->setDrawAsWireFrame(state != Qt::Unchecked); }
void ObjectVisualizationWidget::setLcfState(int state) { mObject->setDrawLocalCoordinateFrame(state != Qt::Unchecked); }

void ObjectVisualizationWidget::setAxisLength()
{
  // editingFinished() also comes when the field merely loses the focus.
  if (!mAxisLength->isModified())
    return;
  mObject->setAxisLength(mAxisLength->text().toDouble());
  mAxisLength->setModified(false);
}

void ObjectVisualizationWidget::setColor(double)
{
  // The object takes its colour as a whole, so the value that the signal carries is ignored and
  // all three boxes are read.
  mObject->setColor(mColor[0]->value(), mColor[1]->value(), mColor[2]->value());
}
}

#include "moc_ObjectVisualizationWidget.cpp"
