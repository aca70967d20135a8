/*
 * Gives failures in processing types of their own, so that callers can catch one kind and let
 * others pass. The empty classes add nothing to the base but their type. The two that report
 * several problems at once instead build their message from a list in the constructor.
 */
#pragma once

#include "auxiliaries/Exceptions.h"
#include "processing/pointers.h"

#include <set>

namespace lirka::proc
{
// clang-format off
class ConnectionMemberDeletedException : public aux::ExceptionBase {};
class ConnectionNotFoundException : public aux::ExceptionBase {};
class DataNotFoundException : public aux::ExceptionBase {};
class DeadlockException : public aux::ExceptionBase {};
class DuplicateConnectionException : public aux::ExceptionBase {};
class DuplicateNameException : public aux::ExceptionBase {};
class InvalidArgumentsException : public aux::ExceptionBase {};
class InvalidCategoryException : public aux::ExceptionBase {};
class InvalidObjectException : public aux::ExceptionBase {};
class InvalidRoleException : public aux::ExceptionBase {};
class InvalidTriggerConnectionException : public aux::ExceptionBase {};
class LoopStateException : public aux::ExceptionBase {};
class MissingConnectionException : public aux::ExceptionBase {};
class MissingDeclarationException : public aux::ExceptionBase {};
class NoCheckException : public aux::ExceptionBase {};
class NoMappingException : public aux::ExceptionBase {};
class NoMeasurementException : public aux::ExceptionBase {};
class PluginException : public aux::ExceptionBase {};
// clang-format on

/// Everything that could not be read while the rest of an architecture was.
class ArchitectureLoadingException : public aux::ExceptionBase
{
public:
  // The messages are both joined into the text of the exception and kept one by one, for whoever
  // wants to show them separately.
  explicit ArchitectureLoadingException(const std::vector<std::string>& messages);
  // The reference is valid only as long as the exception lives, so copy the list to use it after
  // the handler.
  const std::vector<std::string>& getMessages() const { return mMessages; }

private:
  // A copy, since the caller's list is usually gone once the exception has left its scope.
  std::vector<std::string> mMessages;
};

class TriggerCycleException : public aux::ExceptionBase
{
public:
  // Each set holds the members of one cycle. Only their names go into the message; the pointers
  // are not kept.
  explicit TriggerCycleException(const std::vector<std::set<TriggerablePtr>>& cycles);
};

namespace gui
{
class InvalidModeException : public aux::ExceptionBase
{};
}
}
