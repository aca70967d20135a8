#include "processing/gui/Relay.h"

#include <QThread>

namespace lirka::proc::gui
{
// The last callback may end on another thread, where the receiver must not be destroyed.
Relay::Relay() : mReceiver(new Receiver, [](Receiver* receiver) { receiver->deleteLater(); }) {}

Relay::~Relay() { mReceiver->hasEnded = true; }

void Relay::Receiver::run(const std::function<void()>& call)
{
  const auto callUnlessEnded = [this, call] {
    if (!hasEnded)
      call();
  };
  if (QThread::currentThread() == thread())
    callUnlessEnded();
  else
    QMetaObject::invokeMethod(this, callUnlessEnded, Qt::QueuedConnection);
}
}
