#pragma once

#include "auxiliaries/Exceptions.h"

namespace lirka::dev
{
// clang-format off
class ChannelConfigurationNotFoundException : public aux::ExceptionBase {};
class ChannelNotInstantiatedException : public aux::ExceptionBase {};
class InvalidComponentPathException : public aux::ExceptionBase {};
class JointIndexOutOfRangeException : public aux::ExceptionBase {};
class JointNumberMismatchException : public aux::ExceptionBase {};
class NoComponentSelectedException : public aux::ExceptionBase {};
class NoTemplateConfigurationLoadedException : public aux::ExceptionBase {};
class NoTemplateLoadedException : public aux::ExceptionBase {};
class ResourceNotAvailableException : public aux::ExceptionBase {};
class TemplateNotFoundException : public aux::ExceptionBase {};
class UnknownOperatingSystemException : public aux::ExceptionBase {};

/// A failed exchange with a device. A component counts it, goes on, and tries again in its next cycle.
class CommunicationException : public aux::ExceptionBase {};
/// For hooks that have nothing to send: the cycle counts as a success.
class IgnoreCommunicationException : public CommunicationException {};
class SerialCommunicationException : public CommunicationException {};
class TimeoutException : public CommunicationException {};
class UnresponsiveRobotException : public CommunicationException {};
// clang-format on
}
