/*
 * Gives each kind of grabber failure its own type, so that callers can catch one alone or all
 * through aux::ExceptionBase.
 */
#pragma once

#include "auxiliaries/Exceptions.h"

namespace lirka::dev::sensors::visual
{
// clang-format off
class CreateGrabberException : public aux::ExceptionBase {};
class GrabberGrabException : public aux::ExceptionBase {};
class GrabberRecordingException : public aux::ExceptionBase {};
class GrabberSnapshotException : public aux::ExceptionBase {};
class InvalidParameterException : public aux::ExceptionBase {};
// clang-format on
}
