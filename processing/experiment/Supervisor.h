#pragma once

#include "auxiliaries/Singleton.h"

#include <QObject>
#include <QPointer>
#include <string>

namespace lirka::proc::experiment
{
class Experiment;

/// Knows the experiment that was constructed last. Actions and conditions find it here, since they are made without it.
class Supervisor : public QObject
{
  Q_OBJECT

public:
  void setExperiment(Experiment* experiment);
  /// Null when there is none, or none any more.
  Experiment* getExperiment() const;
  /// Logs what has happened in a trial, with the time since the trial began.
  void log(const std::string& kind, const std::string& text) const;

Q_SIGNALS:
  void experimentRunningChanged(bool isRunning);

private:
  friend class aux::Singleton<Supervisor>;
  Supervisor() = default;

  QPointer<QObject> mExperiment;
};

inline boost::shared_ptr<Supervisor> supervisor() { return aux::Singleton<Supervisor>::getInstance(); }
}

extern template class lirka::aux::Singleton<lirka::proc::experiment::Supervisor>;
