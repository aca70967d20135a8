#pragma once

#include <iosfwd>
#include <string>
#include <vector>

namespace lirka::dev
{
class Component;
}

/// How the components of K-Team robots talk over their serial line: "D,10,-10" is answered by "d", "Q" by "q,120,80".
/// What goes wrong is a SerialCommunicationException, which a component's loop outlives.
namespace lirka::dev::kteam
{
/// An answer begins with the command in lower case, or with the expected text if there is one.
void verifyAnswerPrefix(const std::string& answer, const std::string& command, const std::string& expectedAnswer);
void verifyAnswerStream(std::istringstream& answer, bool mayEnd);

/// Sends a command with its arguments over the component's line, and returns the answer.
std::string ask(const Component& component, const std::string& command, const std::string& arguments = "",
                const std::string& expectedAnswer = "");
/// The numbers that follow the beginning of an answer, each after a separator.
std::vector<double> readNumbers(const std::string& answer, size_t lengthOfBeginning, size_t count);
/// For answers with one whole number.
unsigned int askForNumber(const Component& component, const std::string& command,
                          const std::string& expectedAnswer = "");
}
