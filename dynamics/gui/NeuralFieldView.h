#pragma once

#include "processing/gui/DefaultConnectableIconView.h"

#include <QObject>

namespace lirka::dyn::gui
{
/// Shows how many dimensions a neural field has, and whether its output is active.
class NeuralFieldView : public QObject, public proc::gui::DefaultConnectableIconView
{
protected:
  void connectableChanged() override;

private:
  void showPresentState();
  void showIcon(bool isActive);
};
}
