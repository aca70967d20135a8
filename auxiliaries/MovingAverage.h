#pragma once

#include "auxiliaries/Exceptions.h"

#include <deque>

namespace lirka::aux
{
/// The average of the newest values. Test size() first: an empty average has none. It takes no lock.
template<class T> class MovingAverage
{
public:
  explicit MovingAverage(size_t maximumSize) : mMaximumSize(maximumSize) {}

  void append(const T& value)
  {
    while (mValues.size() >= mMaximumSize)
    {
      mSum -= mValues.front();
      mValues.pop_front();
    }
    mSum += value;
    mValues.push_back(value);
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
    return mValues.back();
  }

private:
  std::deque<T> mValues;
  size_t mMaximumSize;
  T mSum{};
};
}
