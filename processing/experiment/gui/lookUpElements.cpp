/*
 * Finds the editors by the type of their parameter, since their own classes are local to their
 * sources, and sets the same parameter again to start a new look-up. An editor without a parameter
 * fails both casts and is skipped.
 */
#include "processing/experiment/gui/lookUpElements.h"

#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/experiment/ConnectableParameter.h"
#include "processing/experiment/StepPropertyParameter.h"

namespace lirka::proc::experiment::gui
{
void lookUpElements(const QWidget& parent)
{
  for (auto* const editor : parent.findChildren<aux::gui::Parameter*>())
  {
    const auto* const parameter = editor->getParameter().get();
    if (dynamic_cast<const experiment::StepPropertyParameter*>(parameter)
        || dynamic_cast<const experiment::ConnectableParameter*>(parameter))
      editor->setParameter(editor->getParameter());
  }
}
}
