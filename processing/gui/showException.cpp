#include "processing/gui/showException.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/gui/ExceptionDialog.h"
#include "devices/sensors/visual/exceptions.h"

#include <boost/filesystem/exception.hpp>
#include <boost/property_tree/json_parser.hpp>

namespace lirka::proc::gui
{
void showCurrentException(const std::string& remark)
{
  lirka::aux::gui::ExceptionDialog dialog;
  dialog.setAdditionalString(remark);
  try
  {
    throw;
  }
  catch (const lirka::aux::ExceptionBase& error)
  {
    dialog.displayLirkaException(error);
  }
  catch (const std::exception& error)
  {
    dialog.displayStdException(error);
  }
  catch (...)
  {
    dialog.displayUnknownException();
  }
  dialog.exec();
}

namespace
{
std::string remarkOnCurrentException()
{
  const std::string file = "Check the path, your rights there, and the space on the disk.";
  try
  {
    throw;
  }
  catch (const boost::property_tree::file_parser_error&)
  {
    return file;
  }
  catch (const boost::filesystem::filesystem_error&)
  {
    return file;
  }
  catch (const lirka::aux::InvalidPathException&)
  {
    return file;
  }
  catch (const lirka::aux::ParameterLinkingException&)
  {
    return "They hold different kinds of values, which this kind of link cannot pass on.";
  }
  catch (const lirka::aux::PluginException&)
  {
    return "Build the plug-in anew for this Lirka, then restart the application.";
  }
  catch (const lirka::aux::PluginNotFoundException&)
  {
    return "None of them is the plug-in.";
  }
  catch (const lirka::aux::UnknownTypeException&)
  {
    return "The plug-in that brings it may not be loaded: see \"Tools\" > \"Manage plugins...\".";
  }
  catch (const lirka::aux::MalformedConfigurationTreeException&)
  {
    return ""; // It says what the file lacks, such as one with an architecture that is opened as an experiment.
  }
  catch (const lirka::aux::RangeException&)
  {
    return ""; // It says what is too large, such as a field of three dimensions whose sizes users have raised.
  }
  catch (const lirka::aux::NotFoundException&)
  {
    return ""; // It says what is missing, such as recordings for the tool that shows them.
  }
  catch (const lirka::aux::ParseException&)
  {
    return ""; // It says what is wrong in the user's file.
  }
  catch (const lirka::aux::UnknownUnitSuffixException&)
  {
    return "Files need a point in numbers, and a known unit, as in 1.5 s.";
  }
  catch (const lirka::dev::sensors::visual::GrabberSnapshotException&)
  {
    return ""; // It names the file that cannot be written.
  }
  catch (...)
  {
    return "This exception was caught by the lirka::proc::gui::IdeApplication. This is most likely a bug, please "
           "report it. You should probably also save your current work under a different name and restart the "
           "application.";
  }
}
}

void showUncaughtException() { showCurrentException(remarkOnCurrentException()); }
}
