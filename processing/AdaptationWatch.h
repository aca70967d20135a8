#pragma once

#include <functional>

namespace lirka::proc
{
class Connectable;

/// Hears, while it lives, of each element on this thread that is about to follow a change of its inputs. Steps may
/// adapt their parameters then.
class AdaptationWatch
{
public:
  using Call = std::function<void(const Connectable&)>;

  explicit AdaptationWatch(Call call);
  AdaptationWatch(const AdaptationWatch&) = delete;
  AdaptationWatch& operator=(const AdaptationWatch&) = delete;
  ~AdaptationWatch();

  static void tellAll(const Connectable& element);

private:
  const Call mCall;
  const AdaptationWatch* const mOuter;
};
}
