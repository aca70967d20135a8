/*
 * Two buttons drive a script and mirror its state. Start calls the script directly, Stop goes
 * through a lambda, and the script's own started and stopped signals, not the clicks, decide
 * through showState() when Start becomes available again.
 */
#include "processing/gui/ScriptControlWidget.h"

#include "processing/CppScript.h"

#include <QHBoxLayout>
#include <QPushButton>

namespace lirka::proc::gui
{
ScriptControlWidget::ScriptControlWidget(const CppScriptPtr& script)
  : mScript(script),
    mpStartButton(new QPushButton(QIcon(":/lirka/auxiliaries/gui/start.svg"), "")),
    mpStopButton(new QPushButton(QIcon(":/lirka/auxiliaries/gui/stop.svg"), ""))
{
  auto* const layout = new QHBoxLayout(this);
  layout->setContentsMargins(1, 1, 1, 1);
  layout->addStretch();
  layout->addWidget(mpStartButton);
  layout->addWidget(mpStopButton);
  layout->addStretch();
  connect(mpStartButton, &QPushButton::clicked, script.get(), &CppScript::callRun);
  connect(mpStopButton, &QPushButton::clicked, this, [this] {
    mpStopButton->setEnabled(false); // until the script has stopped
    mScript->requestStop();
  });
  connect(script.get(), &CppScript::scriptStarted, this, [this] { showState(true); });
  connect(script.get(), &CppScript::scriptStopped, this, [this] { showState(false); });
  // The signals report changes only, and the script may already be running when the widget is
  // built.
  showState(script->isRunning());
}

void ScriptControlWidget::showState(bool isRunning)
{
  mpStartButton->setEnabled(!isRunning);
  mpStopButton->setEnabled(isRunning);
}
}
