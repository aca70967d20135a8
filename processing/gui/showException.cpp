#include "processing/gui/showException.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/gui/ExceptionDialog.h"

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
}
