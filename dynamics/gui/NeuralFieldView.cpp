#include "dynamics/gui/NeuralFieldView.h"

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/lockedValue.h"
#include "dynamics/fields/NeuralField.h"

namespace lirka::dyn::gui
{
void NeuralFieldView::connectableChanged()
{
  DefaultConnectableIconView::connectableChanged();
  connect(getConnectable()->getParameter("dimensionality").get(), &aux::Parameter::valueChanged, this,
          [this] { showIcon(false); });
  if (const auto field = boost::dynamic_pointer_cast<const NeuralField>(getConnectable()))
    connect(field.get(), &proc::Step::outPutValueChanged, this, &NeuralFieldView::showPresentState);
  showPresentState(); // Running fields get new views, as when users move them into a group.
}

/// A reset and a running field tell it on threads of their own, and the earlier news may arrive last.
void NeuralFieldView::showPresentState()
{
  const auto field = boost::dynamic_pointer_cast<const NeuralField>(getConnectable());
  showIcon(field && field->isActive());
}

void NeuralFieldView::showIcon(bool isActive)
{
  const auto dimensionality =
    boost::dynamic_pointer_cast<const aux::UIntParameter>(getConnectable()->getParameter("dimensionality"));
  if (!dimensionality)
    return;
  const unsigned int number = aux::lockedValue(dimensionality);
  const QString kind = number > 3 ? QString("n") : QString::number(number);
  setIconPath(":/lirka/dynamics/gui/steps/field_" + kind + (isActive ? "d_active.svg" : "d.svg"));
}
}
