#pragma once

#include "auxiliaries/MatData.h"

#include <boost/core/noncopyable.hpp>

namespace lirka::aux::gui
{
/// A look at data of which a plot is about to open. Plots ask many things then, and the window would wait each time
/// until a slow step has computed. While a glimpse lives, its thread asks a copy.
class Glimpse : boost::noncopyable
{
public:
  /// Waits for the data once. Only matrices are copied.
  explicit Glimpse(const ConstDataPtr& data);
  ~Glimpse();

  /// The copy, or the data itself when there is none. Lock it as usual.
  template<class T> static const T& of(const T& data)
  {
    const MatData* const copy = find(&data);
    return copy ? static_cast<const T&>(*copy) : data;
  }

private:
  static const MatData* find(const Data* data);

  const Data* mData = nullptr; // null when somebody else looks at it already
};

/// Whether a look needs no waiting, as for a step that computes the data.
bool isFree(const Data& data);
}
