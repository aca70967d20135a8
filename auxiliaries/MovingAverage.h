#pragma once

#include "auxiliaries/Exceptions.h"

#include <utility>
#include <vector>

namespace lirka::aux
{
/// The average of the newest values. Test size() first: an empty average has none. It takes no lock.
template<class T> class MovingAverage
{
public:
  explicit MovingAverage(size_t maximumSize) : mMaximumSize(maximumSize) {}

  void append(const T& value)
  {
    mNewest = mNewest + 1 < mMaximumSize ? mNewest + 1 : 0;
    if (mValues.size() < mMaximumSize)
      mValues.push_back(value);
    else
      mSum -= std::exchange(mValues[mNewest], value);
    mSum += value;
  }

  size_t size() const { return mValues.size(); }

  T getAverage() const
  {
    LIRKA_ASSERT(this->size() > 0);
    return mSum / static_cast<double>(mValues.size());
  }

  const T& getNewest() const
  {
    LIRKA_ASSERT(this->size() > 0);
    return mValues[mNewest];
  }

private:
  std::vector<T> mValues; // a ring once it is full
  size_t mMaximumSize;
  size_t mNewest = mMaximumSize - 1;
  T mSum{};
};
}
