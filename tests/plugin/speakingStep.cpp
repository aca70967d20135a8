// A plug-in whose step tells on standard output what an architecture does with it.
#include "auxiliaries/PluginDeclarationList.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"

#include <iostream>
#include <unistd.h>

using namespace lirka;

namespace
{
// Each line ends with std::endl, whose flush lets a reader at the other end of a pipe see it at
// once.
class SpeakingStep : public proc::Step
{
public:
  SpeakingStep() : Step(true) {}

private:
  void compute(const proc::Arguments& arguments) override
  {
    // A cast to a reference throws std::bad_cast if the arguments carry no step time.
    std::cout << "stepped by " << dynamic_cast<const proc::StepTime&>(arguments).getStepTime().value() << std::endl;
  }
  void onStart() override
  {
    const auto speak = [] { std::cout << "heard of by the event loop" << std::endl; };
    // Queued, so the line appears only once the event loop of this object's thread runs after the
    // start.
    QMetaObject::invokeMethod(this, speak, Qt::QueuedConnection);
  }
  void onStop() override { std::cout << "stopped" << std::endl; }
};

class HangingStep : public proc::Step
{
public:
  HangingStep() : Step(true) {}

private:
  void compute(const proc::Arguments&) override
  {
    std::cout << "hanging" << std::endl;
    // pause() returns after each handled signal, hence the loop around it.
    for (;;)
      pause();
  }
};
}

// C linkage keeps the name unmangled, so that it can be looked up in the loaded library.
extern "C" void pluginDeclaration(aux::PluginDeclarationListPtr declarations)
{
  declarations->add(proc::describeElement<SpeakingStep>(
    {"test.SpeakingStep", "Tests", ":/steps/noop.svg", "Tells on standard output what happens to it."}));
  declarations->add(proc::describeElement<HangingStep>(
    {"test.HangingStep", "Tests", ":/steps/noop.svg", "Never ends its first step."}));
}
