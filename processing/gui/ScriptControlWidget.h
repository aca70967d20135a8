/*
 * Declares a two-button widget that holds on to its script and shows whether that script is
 * running.
 */
#pragma once

#include "processing/pointers.h"

#include <QWidget>

class QPushButton;

namespace lirka::proc::gui
{
/// Starts and stops a script.
class ScriptControlWidget : public QWidget
{
public:
  explicit ScriptControlWidget(const CppScriptPtr& script);

private:
  void showState(bool isRunning);

  const CppScriptPtr mScript;
  QPushButton *mpStartButton, *mpStopButton;
};
}
