/*
 * Keeps track of the current experiment, passes its running signal on to listeners of the
 * supervisor, and writes log lines with the time of the global clock.
 */
#include "processing/experiment/Supervisor.h"

#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/experiment/Experiment.h"

template class lirka::aux::Singleton<lirka::proc::experiment::Supervisor>;

namespace lirka::proc::experiment
{
void Supervisor::setExperiment(Experiment* experiment)
{
  // A former experiment that still exists would otherwise go on reporting through the supervisor.
  if (const Experiment* former = getExperiment())
    disconnect(former, &Experiment::experimentRunning, this, &Supervisor::experimentRunningChanged);
  mExperiment = experiment;
  connect(experiment, &Experiment::experimentRunning, this, &Supervisor::experimentRunningChanged);
}

// The QPointer turns null when the experiment is destroyed, and the cast passes that null on.
Experiment* Supervisor::getExperiment() const { return qobject_cast<Experiment*>(mExperiment.data()); }

void Supervisor::log(const std::string& kind, const std::string& text) const
{
  const std::string time = aux::formatDuration(aux::globalClock()->getTime());
  aux::Singleton<aux::Log>::getInstance()->message(time + "\t[" + kind + "]\t" + text, "experiment supervisor");
}
}

#include "moc_Supervisor.cpp"
