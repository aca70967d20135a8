#pragma once

#include "auxiliaries/LazySignal.h"

#include <QObject>
#include <functional>
#include <memory>
#include <tuple>
#include <vector>

namespace lirka::proc::gui
{
/// Brings the model's signals to the GUI thread. Declare it as the last member of an item or widget, and connect to
/// signals of the model through it only:
///
///   mRelay.keep(step->connectToStateChanged(mRelay.latest([this] { updateState(); })));
///
/// On the GUI thread calls arrive at once, from other threads queued. None arrives after the relay has ended, though a
/// thread may still be in the middle of one.
class Relay
{
public:
  Relay();
  Relay(const Relay&) = delete;
  Relay& operator=(const Relay&) = delete;
  ~Relay();

  /// Every call arrives, with its arguments: for what names or changes a part of the structure.
  template<class Handler> auto each(Handler handler) const
  {
    return [receiver = mReceiver, handler](const auto&... arguments) {
      receiver->run([handler, copies = std::make_tuple(arguments...)] { std::apply(handler, copies); });
    };
  }
  /// Calls that come before the first has arrived are one call, and its handler looks for itself: for states and
  /// values, which may change thousands of times a second.
  template<class Handler> auto latest(Handler handler) const
  {
    return [receiver = mReceiver, handler = std::function<void()>([handler] { handler(); }),
            isPending = std::make_shared<std::atomic<bool>>(false)](const auto&...) {
      if (!isPending->exchange(true))
        receiver->run([handler, isPending] {
          *isPending = false;
          handler();
        });
    };
  }
  /// Ends the connection with the relay.
  void keep(const boost::signals2::connection& connection) { mConnections.emplace_back(connection); }
  void dropConnections() { mConnections.clear(); }

private:
  /// Shared with the callbacks, so that one that still runs on another thread finds it.
  class Receiver : public QObject
  {
  public:
    void run(const std::function<void()>& call);
    bool hasEnded = false; // used on the GUI thread only
  };

  const std::shared_ptr<Receiver> mReceiver;
  std::vector<boost::signals2::scoped_connection> mConnections;
};
}
