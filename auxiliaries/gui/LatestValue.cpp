#include "auxiliaries/gui/LatestValue.h"

#include <QThreadPool>

namespace lirka::aux::gui::detail
{
namespace
{
class WaitingThreads : public QThreadPool
{
public:
  WaitingThreads() { setMaxThreadCount(1000); } // One slow step must not keep plots from the data of the others.
};
}

void runInBackground(const std::function<void()>& function)
{
  static WaitingThreads threads;
  threads.start(function);
}
}
