#include "processing/experiment/action/Action.h"

template class lirka::aux::FactoryManager<lirka::proc::experiment::action::ActionPtr>;
