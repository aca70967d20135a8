/*
 * Checks that plots can be opened on data while a computing step holds its write lock. For each
 * size of data, every plot class on offer is created and given the data while a second thread
 * keeps the lock. A plot that waits for the lock is held up until the thread gives in after five
 * seconds, and the test then fails instead of hanging.
 */
#include "auxiliaries/gui/Glimpse.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/gui/PlotManager.h"

#include <future>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
/// Ends waiting for the data after a while, so that the test can fail.
class SlowStep
{
public:
  explicit SlowStep(const MatDataPtr& data) : mData(data)
  {
    // The constructor returns only after the other thread has the lock, so whatever follows really
    // meets locked data.
    mComputation = std::async(std::launch::async, [this] {
      const QWriteLocker lock(&mData->getLock());
      mBegin.set_value();
      return mEnd.get_future().wait_for(std::chrono::seconds(5)) == std::future_status::ready;
    });
    mBegin.get_future().wait();
  }
  /// Returns whether nobody had to wait for it.
  bool end()
  {
    // The result is false if the five seconds were over before this call, which means that
    // something waited for the lock.
    mEnd.set_value();
    return mComputation.get();
  }

private:
  const MatDataPtr mData;
  std::promise<void> mBegin, mEnd;
  // Declared last and therefore destroyed first. The future of std::async waits for its thread, so
  // the promises and the data that the thread uses are still there until it ends.
  std::future<bool> mComputation;
};
}

TEST(Glimpse, letsPlotsOpenWhileAStepComputes)
{
  for (const std::vector<int>& sizes : std::vector<std::vector<int>>{{1, 1}, {5, 1}, {5, 5}, {5, 5, 5}})
  {
    const auto data = boost::make_shared<MatData>(cv::Mat(sizes, CV_32F, cv::Scalar(1)));
    gui::PlotManager::Declarations declarations;
    Singleton<gui::PlotManager>::getInstance()->getPlotClassesFor(data, declarations);
    // Without this the loop could pass by testing nothing.
    EXPECT_FALSE(declarations.empty());
    for (const auto& declaration : declarations)
    {
      // Made while the lock is still free, and kept until after the plot and the step are gone, as
      // locals are destroyed in reverse order.
      const gui::Glimpse glimpse(data);
      SlowStep step(data);
      const std::unique_ptr<gui::PlotInterface> plot(declaration->createPlot());
      try
      {
        plot->plot(data, "");
        if (auto* const multiPlot = dynamic_cast<gui::MultiPlotInterface*>(plot.get()))
          multiPlot->canAppend(data);
      }
      catch (const gui::InvalidPlotData&) // It is for matrices of other sizes.
      {}
      // A plot that refuses the data is held to this as well, since refusing may not wait for the
      // lock either.
      EXPECT_TRUE(step.end()) << declaration->getClassName() << " of " << sizes.size() << " dimensions";
    }
  }
}
