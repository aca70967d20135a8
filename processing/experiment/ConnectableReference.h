#pragma once

#include "processing/pointers.h"

#include <string>

namespace lirka::proc::experiment
{
/// A step or group that is named by its path in the experiment's architecture. Once found, it is followed: its path is
/// always the present one, until it is deleted.
class ConnectableReference
{
public:
  /// Looks the path up, and returns whether the architecture has such an element.
  bool setPath(const std::string& path);
  std::string getPath() const;
  void set(const ConnectablePtr& connectable) { mConnectable = connectable; }
  ConnectablePtr get() const { return mConnectable.lock(); }
  void clear() { *this = ConnectableReference(); }

  /// Says what is wrong when there is no connectable; the kind is the word for it.
  bool checkValidity(const std::string& kind, std::string& error) const;

private:
  std::string mPath; // as it was set
  ConnectableWeakPtr mConnectable;
};
}
