#pragma once

#include "processing/pointers.h"

#include <string>

namespace lirka::proc::experiment
{
/// A step or group that is named by its path in the experiment's architecture. Once found, it is followed: its path is
/// always the present one, until it is deleted or another architecture comes. What was renamed in one that is not the
/// experiment's own has its former path then.
class ConnectableReference
{
public:
  /// Looks the path up, and returns whether the architecture has such an element.
  bool setPath(const std::string& path);
  /// The same for the path that it has, since the architecture may have changed or be another one.
  bool lookUp();
  std::string getPath() const;
  void set(const ConnectablePtr& connectable);
  ConnectablePtr get() const { return mConnectable.lock(); }
  void clear() { *this = ConnectableReference(); }

  /// Says what is wrong when there is no connectable; the kind is the word for it.
  bool checkValidity(const std::string& kind, std::string& error) const;

private:
  std::string mPath; // for other architectures
  ConnectableWeakPtr mConnectable;
};
}
