#pragma once

#include "auxiliaries/Parameter.h"
#include "processing/gui/classes.h"

#include <QWidget>

class QVBoxLayout;

namespace lirka::proc::experiment::gui
{
/// Shows the parameters of a condition or action side by side, and below a parameter that holds an object those of the
/// object.
class ExperimentItemWidget : public QWidget
{
  Q_OBJECT

public:
  explicit ExperimentItemWidget(QWidget* parent = nullptr);

  void display(const aux::ConfigurablePtr& object);

private:
  void addColumnFor(const aux::ParameterPtr& parameter);
  void followObjectOf(const aux::ParameterPtr& parameter, QVBoxLayout* column);
};
}
