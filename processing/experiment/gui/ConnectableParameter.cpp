/*
 * Ties an editable box to the parameter that holds the path of a step or group. Each change of the
 * text is stored at once, even while it names nothing yet.
 */
#include "processing/experiment/ConnectableParameter.h"

#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/experiment/gui/nameBox.h"

#include <QComboBox>

namespace lirka::proc::experiment::gui
{
/// Offers all steps and groups of the experiment's architecture.
class ConnectableParameter : public aux::gui::Parameter
{
public:
  ConnectableParameter() : mBox(aux::gui::addControl(this, makeNameBox(this)))
  {
    connect(mBox, &QComboBox::editTextChanged, this,
            [this](const QString& path) { edit().setConnectablePath(path.toStdString()); });
  }

private:
  experiment::ConnectableParameter& edit() const
  {
    return static_cast<experiment::ConnectableParameter&>(*getParameter());
  }
  void parameterChanged() override
  {
    // The path is read after the look-up, so the box shows what the parameter holds by then.
    // Filling the box sends no signal and stores nothing.
    edit().lookUp();
    offerConnectables(*mBox, edit().getConnectablePath());
  }

  QComboBox* const mBox;
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  aux::gui::registerEditor<experiment::ConnectableParameter, ConnectableParameter>();
}
}
