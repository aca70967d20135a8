#pragma once

#include "auxiliaries/ObjectParameterTemplate.h"
#include "auxiliaries/ParameterTemplate.h"
#include "processing/experiment/ActionSequence.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/action/Action.h"
#include "processing/experiment/condition/Condition.h"
#include "tests/processing/groups.h"

#include <QTemporaryDir>
#include <fstream>

namespace lirka::test
{
/// What tests let an experiment do.
class Call : public proc::experiment::action::Action
{
public:
  explicit Call(const std::function<void()>& function) : mFunction(function) {}
  void run() override { mFunction(); }

private:
  const std::function<void()> mFunction;
};

/// An experiment whose file lies in a folder of its own.
class ExperimentTester
{
public:
  explicit ExperimentTester(const proc::GroupPtr& group)
    : mExperiment(boost::make_shared<proc::experiment::Experiment>(group))
  {
    mExperiment->postConstructor();
    mExperiment->setName("run");
    mExperiment->setFileName(file("run.json"));
  }
  /// As the editor does: the experiment's thread must not be the one that lets go of it last.
  ~ExperimentTester() { mExperiment->stopExperiment(); }
  ExperimentTester(const ExperimentTester&) = delete;
  ExperimentTester& operator=(const ExperimentTester&) = delete;

  proc::experiment::Experiment* operator->() const { return mExperiment.get(); }
  std::string file(const std::string& name) const { return mFolder.filePath(name.c_str()).toStdString(); }

  /// Adds a sequence. The texts are what a file holds in place of its condition and its actions, without the "lirka..."
  /// before the names of their classes.
  ExperimentTester& sequence(const std::string& condition, const std::string& actions)
  {
    const auto sequence = boost::make_shared<proc::experiment::ActionSequence>(mExperiment);
    sequence->postConstructor();
    const std::string text = R"({"Condition": {)" + condition + R"(}, "ActionSet": {)" + actions + "}}";
    const std::string typed = aux::replaceAll(text, R"("type": ")", R"("type": "lirka.proc.experiment.condition.)");
    sequence->readConfiguration(parse(aux::replaceAll(typed, "action.", "lirka.proc.experiment.action.")));
    mExperiment->addActionSequence(sequence);
    return *this;
  }
  ExperimentTester& sequence(const std::string& condition, const std::function<void()>& function)
  {
    sequence(condition, "");
    mExperiment->getActionSequences().back()->addAction(boost::make_shared<Call>(function));
    return *this;
  }

private:
  const QTemporaryDir mFolder;
  const proc::experiment::ExperimentPtr mExperiment;
};

inline std::string textOf(const std::string& fileName)
{
  std::ifstream stream(fileName);
  return {std::istreambuf_iterator<char>(stream), {}};
}
}
