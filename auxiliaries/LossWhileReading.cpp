/*
 * Links the living objects of one thread into a stack and lets report() mark the newest.
 */
#include "auxiliaries/LossWhileReading.h"

namespace lirka::aux
{
namespace
{
thread_local LossWhileReading* current = nullptr;
}

LossWhileReading::LossWhileReading() : mPrevious(current) { current = this; }

LossWhileReading::~LossWhileReading() { current = mPrevious; }

void LossWhileReading::report()
{
  if (current)
    current->mHasOccurred = true;
}
}
