/*
 * Exchanges one command and one answer with a K-Team robot and reads numbers out of the answer.
 * ask() builds the line, sends it through the component's SerialChannel and checks how the answer
 * begins; askForNumber() then lets readNumbers() skip that beginning and parse what follows.
 */
#include "devices/kteam/protocol.h"

#include "devices/Component.h"
#include "devices/exceptions.h"
#include "devices/kteam/SerialChannel.h"

#include <boost/algorithm/string/case_conv.hpp>
#include <boost/algorithm/string/predicate.hpp>

namespace lirka::dev::kteam
{
namespace
{
std::string beginningOfAnswer(const std::string& command, const std::string& expectedAnswer)
{
  // "T,1,F" gives "t,1,f". The classic locale keeps the user's language from changing the letters.
  return expectedAnswer.empty() ? boost::to_lower_copy(command, std::locale::classic()) : expectedAnswer;
}
}

void verifyAnswerPrefix(const std::string& answer, const std::string& command, const std::string& expectedAnswer)
{
  const std::string expected = beginningOfAnswer(command, expectedAnswer);
  // Every text starts with an empty one, so an empty answer needs a test of its own.
  if (answer.empty() || !boost::starts_with(answer, expected))
    LIRKA_THROW(SerialCommunicationException,
                "Unexpected answer during serial communication: " + answer + " Expecting: " + expected);
}

void verifyAnswerStream(std::istringstream& answer, bool mayEnd)
{
  // Parsing a number at the very end of the text sets eof without a failure. That is fine after
  // the last number; earlier it means that numbers are missing.
  if (answer.fail() || (answer.eof() && !mayEnd))
    LIRKA_THROW(SerialCommunicationException,
                "Error while parsing answer received from robot. Unexpected structure of answer. (Answer: "
                  + answer.str() + "\")");
}

std::string ask(const Component& component, const std::string& command, const std::string& arguments,
                const std::string& expectedAnswer)
try
{
  const auto line = boost::dynamic_pointer_cast<SerialChannel>(component.getChannel());
  // The cast gives null for a missing channel as well as for one of another kind.
  if (!line)
    LIRKA_THROW(SerialCommunicationException, component.prettifyName() + " has no serial line to a K-Team robot.");
  // Empty arguments add no comma: "Q" stays "Q", but "D" with "10,-10" becomes "D,10,-10".
  const std::string answer = line->writeAndReadLocked(arguments.empty() ? command : command + "," + arguments,
                                                      beginningOfAnswer(command, expectedAnswer));
  verifyAnswerPrefix(answer, command, expectedAnswer);
  return answer;
}
catch (const CommunicationException&)
{
  // Has to come before the more general handler, which would replace the exception with a new one
  // and lose its type.
  throw;
}
catch (const aux::ExceptionBase& error) // such as those of a line that another component has closed
{
  LIRKA_THROW(SerialCommunicationException, error.getMessage());
}

std::vector<double> readNumbers(const std::string& answer, size_t lengthOfBeginning, size_t count)
{
  std::istringstream stream(answer);
  // In another locale a comma could belong to a number instead of ending it.
  stream.imbue(std::locale::classic());
  // For "q,120,80" with a beginning of 1 this drops "q". The loop then skips a comma and reads
  // 120, skips the next and reads 80. Whatever follows the last number is ignored.
  stream.ignore(lengthOfBeginning);
  std::vector<double> numbers(count);
  for (double& number : numbers)
  {
    stream.ignore(1); // the separator
    verifyAnswerStream(stream, false);
    stream >> number;
    verifyAnswerStream(stream, &number == &numbers.back());
  }
  return numbers;
}

unsigned int askForNumber(const Component& component, const std::string& command, const std::string& expectedAnswer)
{
  const std::string answer = ask(component, command, "", expectedAnswer);
  // Has to match the text that ask() has verified. Lower case does not change the length of a
  // command.
  const size_t lengthOfBeginning = expectedAnswer.empty() ? command.size() : expectedAnswer.size();
  const double number = readNumbers(answer, lengthOfBeginning, 1).front();
  // Tested before the conversion, which is undefined for a double outside the range of the
  // integer. A fraction is cut off: 12.7 becomes 12.
  if (number < 0 || number > std::numeric_limits<unsigned int>::max())
    LIRKA_THROW(SerialCommunicationException, "The robot's answer " + answer + " holds no number from 0 on.");
  return number;
}
}
