/*
 * Collects the data of the experiment's group and writes it into a JSON file at each run. run()
 * first makes sure that a file has been chosen and that there is data, and only then creates
 * folders and writes, so a run that ends early leaves the disk as it was. choosePath() settles the
 * name, which by default carries the time so that runs do not replace each other's files.
 */
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/Path.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/lockedValue.h"
#include "processing/Group.h"
#include "processing/experiment/Experiment.h"
#include "processing/experiment/Supervisor.h"
#include "processing/experiment/action/Action.h"

namespace lirka::proc::experiment::action
{
/// Writes what the architecture has learned into a file.
class StoreSerializableData : public Action
{
  void run() override
  {
    const auto log = aux::Singleton<aux::Log>::getInstance();
    constexpr char source[] = "void __cdecl lirka::proc::experiment::action::StoreSerializableData::run(void)";
    // Tested before choosePath(), which would append a time to this bare path.
    if (mFile->getPath(true) == ".")
      return log->error("The data of the architecture cannot be stored, since no file has been chosen.", source);
    const aux::Path path = choosePath();
    aux::ConfigurationNode data;
    // Without an experiment the node stays empty, which leads to the warning below.
    if (const Experiment* experiment = supervisor()->getExperiment())
      experiment->getGroup()->writeData(data);
    const std::string name = "\"" + path.absolute().toString() + "\"";
    if (data.empty())
      return log->warning("The architecture has no data to be stored in " + name + ".", source);
    path.createDirectories(); // An experiment that was copied for another architecture names a folder beside that one.
    aux::writeJsonFile(path, data);
    log->message("Serializable data stored in " + name + ".", source);
  }

  aux::Path choosePath() const
  {
    aux::Path path(mFile->getPath(true));
    // Without the time, each run gets the same path, whether or not the file exists.
    if (!aux::lockedValue(mAppendsTime))
      return path;
    const std::string stem = path.getFileNameWithoutExtension() + "." + aux::Path::getTimestampForFileName();
    const std::string extension = path.hasExtension() ? "." + path.getExtension() : "";
    path.setFileName(stem + extension);
    // The time is taken once and only the counter grows: "net.json" gives "net.", the time and
    // ".json", then the same with "_002" and "_003" before the extension.
    for (int i = 2; path.exists(); ++i) // Short trials end within the same second. Zeros keep the names in their order.
      path.setFileName(stem + "_" + QString::number(i).rightJustified(3, '0').toStdString() + extension);
    return path;
  }

  const boost::intrusive_ptr<aux::FileParameter> mFile =
    new aux::FileParameter(this, "filename", aux::FileParameter::WRITE, "");
  const boost::intrusive_ptr<aux::BoolParameter> mAppendsTime =
    new aux::BoolParameter(this, "append time to filename", true);
};

namespace
{
[[maybe_unused]] const bool isRegistered = registerPart<Action, StoreSerializableData>();
}
}
