#include "processing/auxiliaries/gui/parameterSignals.h"

#include "auxiliaries/Parameter.h"

#include <map>
#include <memory>

namespace lirka::proc::aux::gui
{
ParameterSignals& signalsOf(const lirka::aux::Parameter& parameter)
{
  static std::map<const lirka::aux::Parameter*, std::weak_ptr<ParameterSignals>> known;
  std::weak_ptr<ParameterSignals>& entry = known[&parameter];
  if (const auto present = entry.lock()) // else a former parameter had this address
    return *present;
  // Without another receiver, the connections stay until the parameter ends, and keep the signals.
  const auto created = std::make_shared<ParameterSignals>();
  const auto forward = [&](auto announcement, auto signal) {
    QObject::connect(&parameter, announcement, [created, signal] { ((*created).*signal)(); });
  };
  forward(&lirka::aux::Parameter::valueChanged, &ParameterSignals::valueChanged);
  forward(&lirka::aux::Parameter::propertyChanged, &ParameterSignals::propertyChanged);
  forward(&lirka::aux::Parameter::changedFlagChanged, &ParameterSignals::changedFlagChanged);
  entry = created;
  return *created;
}
}
