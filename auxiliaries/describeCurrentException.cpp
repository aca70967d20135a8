/*
 * Rethrows the exception being handled to sort it by type; without one, the bare throw ends the
 * process.
 */
#include "auxiliaries/describeCurrentException.h"

#include "auxiliaries/Exceptions.h"

namespace lirka::aux
{
std::string describeCurrentException()
{
  try
  {
    throw;
  }
  catch (const ExceptionBase& error)
  {
    return error.exceptionInfo();
  }
  catch (const std::exception& error)
  {
    return error.what();
  }
  catch (...)
  {
    return "An exception of unknown type occurred.";
  }
}
}
