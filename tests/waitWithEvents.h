#pragma once

#include "tests/waitFor.h"

#include <QCoreApplication>

/// Like waitFor(), while windows, timers and messages from other threads go on.
inline bool waitWithEvents(const std::function<bool()>& condition)
{
  return waitFor([&] {
    QCoreApplication::processEvents();
    return condition();
  });
}
