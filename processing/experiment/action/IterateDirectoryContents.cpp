/*
 * Hands a file parameter of a step the path of one file from a chosen directory, picked by the
 * number of the current trial. The files are listed whenever the directory or the filter changes
 * and once more before the experiment; run() only reads that list. Its order therefore decides
 * which trial gets which file. Keeping and giving back the step's own value is inherited from
 * SetParameterValue, while run() is replaced: the path goes straight into the target instead of
 * coming from a chosen copy.
 */
#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/describeCurrentException.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/action/SetParameterValue.h"

#include <algorithm>
#include <boost/algorithm/string/predicate.hpp>
#include <boost/regex.hpp>

namespace lirka::proc::experiment::action
{
namespace
{
void warn(const std::string& message, const std::string& function)
{
  aux::Singleton<aux::Log>::getInstance()->warning(
    message, "void __cdecl lirka::proc::experiment::action::IterateDirectoryContents::" + function + "(void)");
}

/// In the order of their names, whatever their case. Hidden ones, which file managers leave behind, are no trials.
std::vector<aux::Path> listFiles(const aux::Path& directory, const std::string& expression)
{
  std::vector<aux::Path> files = directory.listFiles();
  // A malformed expression throws here; updateDirectoryContents() catches that and turns it into a
  // warning.
  const boost::regex pattern(expression);
  const auto isUnwanted = [&](const aux::Path& file) {
    // The expression is searched in the whole path and may match any part of it, so "png" also
    // accepts each file in a folder named "png".
    return file.getFileNameOnly().front() == '.' || !boost::regex_search(file.toString(), pattern);
  };
  files.erase(std::remove_if(files.begin(), files.end(), isUnwanted), files.end());
  // Names are compared character by character: "10.png" comes before "2.png", so numbers need
  // leading zeros to follow the trials.
  std::stable_sort(files.begin(), files.end(), [](const aux::Path& one, const aux::Path& other) {
    return boost::algorithm::ilexicographical_compare(one.getFileNameOnly(), other.getFileNameOnly());
  });
  return files;
}
}

/// Gives a step another file of a directory in each trial.
class IterateDirectoryContents : public QObject, public SetParameterValue
{
public:
  IterateDirectoryContents()
  {
    getStepParameter()->setType(StepPropertyParameter::PARAMETER);
    getStepParameter()->allowType("lirka.aux.FileParameter");
    for (const aux::ParameterPtr& parameter : {aux::ParameterPtr(mDirectory), aux::ParameterPtr(mFilter)})
      connect(parameter.get(), &aux::Parameter::valueChanged, this, &IterateDirectoryContents::updateDirectoryContents);
  }

  /// Where users have renamed the folder, all trials would have the same file.
  bool checkValidity(Messages& errors, Messages& warnings) const override
  {
    // A missing folder is only a warning. The result comes from the check of the step parameter
    // alone.
    if (const aux::Path directory = findDirectory(); !directory.isDirectory())
      warnings.push_back("There is no folder \"" + directory.toString() + "\" whose files the trials could have.");
    return SetParameterValue::checkValidity(errors, warnings);
  }

  void preExperiment() override
  {
    SetParameterValue::preExperiment();
    updateDirectoryContents(); // Files may have come and gone since the directory was chosen.
    const Experiment* experiment = supervisor()->getExperiment();
    const size_t trials = experiment ? experiment->getTrialCount() : 0;
    if (trials != mFiles.size())
      warn("Number of files in directory (" + std::to_string(mFiles.size())
             + ") in IterateDirectoryContents action differs from the number of trials (" + std::to_string(trials)
             + "). Not all files/trials will be handled correctly.",
           "preExperiment");
  }

  void run() override
  {
    const auto target = boost::dynamic_pointer_cast<aux::FileParameter>(getStepParameter()->getParameter());
    if (!target)
      return warn("Could not set parameter in IterateDirectoryContents action. Parameter type not handled.", "run");
    // This has to come before the index is limited below: with no files, size() - 1 would wrap
    // around to a huge number.
    if (mFiles.empty())
      return warn("There is no file for this trial in \"" + mDirectory->getAbsolutePath() + "\".", "run");
    const Experiment* running = supervisor()->getExperiment();
    const size_t trial = running ? running->getCurrentTrial() : 0;
    // Trials beyond the last file get that one again: with 3 files, trials 0, 1 and 2 have their
    // own, and trial 3 gets the file of trial 2.
    const std::string file = mFiles[std::min(trial, mFiles.size() - 1)].toString();
    target->setValue(file, true);
    // SetParameterValue can append this info to a text, so such an action has to run after this
    // one to name the present file.
    if (const ExperimentPtr experiment = getExperiment())
      experiment->setExperimentInfo(file);
  }

private:
  void updateDirectoryContents()
  try
  {
    // Emptied first, so that a missing folder or an exception leaves no files of the former one
    // behind for run().
    mFiles.clear();
    const aux::Path directory = findDirectory();
    if (!directory.isDirectory())
      return warn("There is no folder \"" + directory.toString() + "\".", "updateDirectoryContents");
    mFiles = listFiles(directory, aux::lockedValue(mFilter));
  }
  catch (...)
  {
    // Nothing may be thrown further, since this is also called as a slot and Qt does not let
    // exceptions pass through its signals.
    warn("The files of \"" + mDirectory->getAbsolutePath() + "\" cannot be listed: " + aux::describeCurrentException(),
         "updateDirectoryContents");
  }

  /// A relative one began at the architecture that was open when the experiment was read, which may be another.
  aux::Path findDirectory() const
  {
    const aux::Path named = mDirectory->getAbsolutePath();
    // A folder that exists under the given path wins; the search beside the architecture is only
    // for those that do not.
    return named.isDirectory() ? named : aux::findFileOfArchitecture(named);
  }

  std::vector<aux::Path> mFiles; // changed only while no experiment runs
  const boost::intrusive_ptr<aux::StringParameter> mFilter = new aux::StringParameter(this, "file filter regex", "");
  const boost::intrusive_ptr<aux::DirectoryParameter> mDirectory = new aux::DirectoryParameter(this, "directory", "");
};

namespace
{
// Nobody reads this constant: initialising it is what registers the action when the program
// starts.
[[maybe_unused]] const bool isRegistered = registerPart<Action, IterateDirectoryContents>();
}
}
