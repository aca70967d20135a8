/*
 * Reads the widgets' settings when the singleton is made and hands them over for writing when it
 * ends, unless writing is disabled. load() and save() turn parser errors into log entries; the
 * constructor also catches what else load() throws, so that unreadable settings do not keep the
 * singleton from being made.
 */
#include "auxiliaries/gui/Settings.h"

#include "auxiliaries/DirectoryParameter.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/lockedValue.h"

#include <boost/filesystem/operations.hpp>
#include <boost/property_tree/json_parser.hpp>

namespace lirka::aux
{
// The header declares this instance extern, so that files which include it use this one instead of
// making their own.
template class Singleton<gui::Settings>;
}

namespace lirka::aux::gui
{
using boost::property_tree::json_parser_error;

Settings::Settings()
  : mMaximalNumberOfLogEntries(new UIntParameter(this, "maximal number of log entries", 200)),
    mDefault2dMatDataPlot(new StringParameter(this, "default 2d mat data plot", "lirka::aux::gui::ImagePlot")),
    mLastPluginLoadDialogLocation(new DirectoryParameter(this, "last plugin load dialog location", ""))
{
  Singleton<Log>::getInstance(); // The destructor reports to it.
  try
  {
    load();
  }
  catch (const std::exception& error)
  {
    Singleton<Log>::getInstance()->error("The settings of the user interface could only be read in part: "
                                           + std::string(error.what()),
                                         __PRETTY_FUNCTION__);
  }
  // Comes after load(), even a failed one, so that the noted state includes what was read.
  mFile.noteState(*this);
}

Settings::~Settings()
{
  // Only the flag's value at this moment counts: writing that was disabled and then enabled again
  // does take place.
  if (!mIsWritingDisabled)
    mFile.writeAtExit(*this);
}

void Settings::load()
{
  try
  {
    // Other exceptions than parser errors pass through to the caller.
    mFile.read(*this);
  }
  catch (const json_parser_error& error)
  {
    if (boost::filesystem::exists(mFile.path())) // else there is none yet
      Singleton<Log>::getInstance()->warning(
        "Could not read the settings of the user interface: " + std::string(error.what()), __PRETTY_FUNCTION__);
  }
}

void Settings::save()
{
  if (mIsWritingDisabled)
    return;
  try
  {
    mFile.write(*this);
  }
  catch (const json_parser_error& error)
  {
    Singleton<Log>::getInstance()->error(
      "Could not save the settings of the user interface: " + std::string(error.what()), __PRETTY_FUNCTION__);
  }
}

std::string Settings::getDefault2dMatDataPlot() const { return lockedValue(mDefault2dMatDataPlot); }

void Settings::setDefault2dMatDataPlot(const std::string& className)
{
  mDefault2dMatDataPlot->setValue(className, true);
}

boost::intrusive_ptr<DirectoryParameter> Settings::lastPluginLoadDialogLocation() const
{
  return mLastPluginLoadDialogLocation;
}

void Settings::setLastPluginDialogLocation(const std::string& directory)
{
  mLastPluginLoadDialogLocation->setValue(directory, false);
}
}
