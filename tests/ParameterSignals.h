/*
 * Connects three signals of a parameter to public counters, which tests read and may reset.
 */
#pragma once

#include "auxiliaries/Parameter.h"

/// Counts what a parameter announces from now on.
class ParameterSignals
{
public:
  explicit ParameterSignals(const lirka::aux::ParameterPtr& parameter)
  {
    using lirka::aux::Parameter;
    QObject::connect(parameter.get(), &Parameter::valueChanged, &mReceiver, [this] { ++values; });
    QObject::connect(parameter.get(), &Parameter::propertyChanged, &mReceiver, [this] { ++properties; });
    QObject::connect(parameter.get(), &Parameter::changedFlagChanged, &mReceiver, [this] { ++flags; });
  }

  int values = 0;
  int properties = 0;
  int flags = 0;

private:
  // Its destruction ends the connections, so a parameter that lives longer never calls a lambda
  // whose counters are gone.
  QObject mReceiver;
};
