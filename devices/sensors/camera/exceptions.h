/*
 * Defines the exceptions for cameras that do not open and properties that refuse.
 */
#pragma once

#include "auxiliaries/Exceptions.h"

namespace lirka::dev::sensors::camera
{
// clang-format off
class CreateBackendException : public aux::ExceptionBase {};
class PropertyNotSetException : public aux::ExceptionBase {};
// clang-format on
}
