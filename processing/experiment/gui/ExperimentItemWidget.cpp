/*
 * Builds one column for each parameter of an object, and nests another widget of the same class
 * below a parameter that holds an object itself. The nesting thus goes as deep as the objects do.
 * When such a parameter changes, only the widget below it is replaced.
 */
#include "processing/experiment/gui/ExperimentItemWidget.h"

#include "auxiliaries/Configurable.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/experiment/gui/clear.h"
#include "processing/experiment/gui/followInTabOrder.h"

#include <QBoxLayout>
#include <QLabel>

namespace lirka::proc::experiment::gui
{
ExperimentItemWidget::ExperimentItemWidget(QWidget* parent) : QWidget(parent)
{
  (new QHBoxLayout(this))->setContentsMargins(0, 0, 0, 0);
}

void ExperimentItemWidget::display(const aux::ConfigurablePtr& object)
{
  // Lets the widget display another object later. Deleting the former columns also ends the
  // connections made for them.
  clear(*layout());
  for (const aux::ParameterPtr& parameter : object->getParameters())
    addColumnFor(parameter);
}

void ExperimentItemWidget::addColumnFor(const aux::ParameterPtr& parameter)
{
  auto* const column = new QVBoxLayout;
  static_cast<QHBoxLayout*>(layout())->addLayout(column);
  QWidget* const editor = aux::gui::makeEditorFor(parameter, false, this);
  if (parameter->hasSingleConfigurableChild())
  {
    column->setAlignment(Qt::AlignTop);
    column->addWidget(editor);
    return followObjectOf(parameter, column);
  }
  column->setAlignment(Qt::AlignCenter);
  column->addWidget(new QLabel(QString::fromStdString(parameter->getName()), this), 0, Qt::AlignHCenter);
  column->addWidget(editor);
}

void ExperimentItemWidget::followObjectOf(const aux::ParameterPtr& parameter, QVBoxLayout* column)
{
  const auto showObject = [this, holder = parameter.get(), column] {
    // The column has just the editor at 0 on the first call, so nothing is taken then. Later calls
    // find the former object's widget at 1.
    if (const std::unique_ptr<QLayoutItem> former{column->takeAt(1)})
      removeLater(former->widget());
    auto* const widget = new ExperimentItemWidget(this);
    widget->display(holder->getSingleConfigurableChild());
    column->addWidget(widget);
    followInTabOrder(*column->itemAt(0)->widget(), *widget);
  };
  showObject();
  // With the column as the receiver, the connection ends when the column is deleted, and the
  // function never uses a column that is gone.
  connect(parameter.get(), &aux::Parameter::valueChanged, column, showObject);
}
}

#include "processing/experiment/gui/moc_ExperimentItemWidget.cpp"
