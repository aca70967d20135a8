#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/SettingsFile.h"
#include "auxiliaries/Singleton.h"

namespace lirka::aux
{
class DirectoryParameter;
}

namespace lirka::aux::gui
{
/// The settings of lirkaaux's widgets, kept in a file beside that of the global settings. For the GUI thread.
/// Reached through Singleton<gui::Settings>::getInstance(). Problems with the file go to the log only.
class Settings : public Configurable
{
public:
  ~Settings() override;

  void load();
  void save();
  /// Keeps save() and the end of the process from writing the file.
  void disableWriting(bool disable) { mIsWritingDisabled = disable; }

  /// Tables of the log widget drop their oldest rows beyond this number.
  unsigned int getMaximumNumberOfLogEntries() const { return mMaximalNumberOfLogEntries->getValue(); }
  boost::intrusive_ptr<UIntParameter> getMaximalNumberOfLogEntriesParameter() const
  {
    return mMaximalNumberOfLogEntries;
  }
  /// The class of the plot that shows two-dimensional matrices.
  std::string getDefault2dMatDataPlot() const;
  void setDefault2dMatDataPlot(const std::string& className);
  boost::intrusive_ptr<DirectoryParameter> lastPluginLoadDialogLocation() const;
  void setLastPluginDialogLocation(const std::string& directory);

private:
  friend class Singleton<Settings>;
  Settings();

  bool mIsWritingDisabled = false;
  SettingsFile mFile{"auxiliaries_gui"};
  boost::intrusive_ptr<UIntParameter> mMaximalNumberOfLogEntries;
  boost::intrusive_ptr<StringParameter> mDefault2dMatDataPlot;
  boost::intrusive_ptr<DirectoryParameter> mLastPluginLoadDialogLocation;
};
}

namespace lirka::aux
{
extern template class Singleton<gui::Settings>;
}
