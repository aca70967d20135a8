/*
 * Holds the kernel list to two duties: adding its kernels up into one combined matrix, and telling
 * listeners what happens to its entries. The tests append boxes of known widths and compare the
 * sum with figures worked out by hand. Some then change a parameter of a box that is already in
 * the list and expect the sum to follow by itself.
 */
#include "auxiliaries/convolution/KernelList.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/kernel/Box.h"

#include <gtest/gtest.h>
#include <opencv2/core.hpp>

using namespace lirka::aux;
using namespace lirka::aux::conv;

namespace
{
// The expected sums count covered elements, so they rely on a box starting with an amplitude of 1.
boost::shared_ptr<kernel::Box> makeBox(const std::vector<unsigned int>& widths)
{
  const auto box = boost::make_shared<kernel::Box>();
  box->setDimensionality(widths.size());
  box->getParameterAs<UIntVectorParameter>("widths")->setValue(widths);
  return box;
}

class Empty : public kernel::Kernel
{
  void calculate(kernel::Snapshot&) const override {}
};

// Reads begin and end of one dimension after the other, so the number of bounds must be even: {1,
// 4, 0, 3} gives rows 1 to 3 and columns 0 to 2.
std::vector<cv::Range> ranges(const std::vector<int>& bounds)
{
  std::vector<cv::Range> result;
  for (size_t i = 0; i < bounds.size(); i += 2)
    result.emplace_back(bounds[i], bounds[i + 1]);
  return result;
}
}

TEST(KernelList, combinesKernelsAroundTheirCentres)
{
  // For each kernel the half-open ranges that it covers of the sum
  const struct
  {
    std::vector<std::vector<unsigned int>> kernels;
    // In planes and vectors an even width is raised to the next odd one, 4 to 5, and the surplus
    // elements stay zero. In three dimensions 4 stays 4.
    std::vector<int> sizes;
    // The element at size / 2 of a kernel lies on the element at size / 2 of the sum. For widths 4
    // and 6 the sum has 7 elements with its centre at 3, so the smaller box covers 3 - 2 = 1 up
    // to, but not including, 5.
    std::vector<std::vector<int>> covered;
  } cases[] = {
    {{{3, 3}}, {3, 3}, {{0, 3, 0, 3}}},
    {{{4, 4}}, {5, 5}, {{0, 4, 0, 4}}},
    {{{5, 5}, {3, 3}}, {5, 5}, {{0, 5, 0, 5}, {1, 4, 1, 4}}},
    {{{4, 4}, {6, 6}}, {7, 7}, {{1, 5, 1, 5}, {0, 6, 0, 6}}},
    {{{1, 7}}, {1, 7}, {{0, 1, 0, 7}}},
    {{{4}}, {5, 1}, {{0, 4, 0, 1}}},
    {{{3, 3, 3}, {5, 5, 1}}, {5, 5, 3}, {{1, 4, 1, 4, 0, 3}, {0, 5, 0, 5, 1, 2}}},
    {{{3, 3, 3}, {4, 4, 4}}, {4, 4, 4}, {{1, 4, 1, 4, 1, 4}, {0, 4, 0, 4, 0, 4}}},
  };
  for (const auto& [kernels, sizes, covered] : cases)
  {
    KernelList list;
    cv::Mat expected(sizes, CV_32F, cv::Scalar(0));
    for (size_t i = 0; i < kernels.size(); ++i)
    {
      list.append(makeBox(kernels[i]));
      // This is a view that shares its elements with expected, so the addition below writes into
      // the whole matrix.
      cv::Mat part = expected(ranges(covered[i]));
      cv::add(part, 1, part);
    }
    const cv::Mat combined = list.getCombinedKernel();
    ASSERT_EQ(expected.size, combined.size);
    EXPECT_EQ(0, cv::norm(expected, combined, cv::NORM_INF));
  }
}

TEST(KernelList, followsItsKernelsOnce)
{
  KernelList list;
  EXPECT_FALSE(list.checkForSameKernelSize());
  const auto box = makeBox({1, 1});
  list.append(box);
  // The same box is now in the list twice. One change of it must still cause a single update,
  // which already holds both entries: 3 + 3 = 6.
  list.append(box);
  int updates = 0;
  QObject::connect(&list, &KernelList::combinedKernelUpdated, [&] { ++updates; });
  box->getParameterAs<DoubleParameter>("amplitude")->setValue(3);
  EXPECT_EQ(1, updates);
  EXPECT_EQ(6, list.getCombinedKernel().at<float>(0));
  // The other entry of the same box must go on being followed, so removing one may not cut the
  // connection of both.
  list.remove(0);
  box->getParameterAs<DoubleParameter>("amplitude")->setValue(4);
  EXPECT_EQ(4, list.getCombinedKernel().at<float>(0));
  list.clear();
  updates = 0;
  box->getParameterAs<DoubleParameter>("amplitude")->setValue(5);
  EXPECT_EQ(0, updates);
}

TEST(KernelList, keepsItsSumWhileDimensionalitiesDiffer)
{
  KernelList list;
  list.append(makeBox({3}));
  EXPECT_TRUE(list.checkForSameKernelSize());
  list.append(makeBox({3, 1}));
  EXPECT_FALSE(list.checkForSameKernelSize());
  // The sum still holds the three ones of the first box, as the second has two dimensions and
  // cannot be added to it.
  EXPECT_EQ(3, cv::sum(list.getCombinedKernel())[0]);
}

TEST(KernelList, announcesWhatHappens)
{
  KernelList list;
  std::vector<std::string> events;
  const auto note = [&](const std::string& event) {
    // The text is captured by value because the string that it refers to is gone once the
    // connecting statement ends. The size is read when the signal arrives, which shows whether the
    // list had already changed by then.
    return [&, event](size_t index) {
      events.push_back(event + std::to_string(index) + " of " + std::to_string(list.size()));
    };
  };
  list.connectToKernelAddedSignal(note("added "));
  list.connectToKernelChangedSignal(note("changed "));
  list.connectToKernelRemovedSignal(note("removed "));
  for (int i = 0; i < 3; ++i)
    list.append(makeBox({1, 1}));
  const kernel::KernelPtr last = list.getKernel(2);
  list.remove(1);
  EXPECT_EQ(last, list.getKernel(1));
  EXPECT_THROW(list.remove(2), FailedAssertionException);
  EXPECT_THROW(list.setKernel(2, last), std::out_of_range);
  EXPECT_THROW(list.getKernel(2), std::out_of_range);
  list.setKernel(0, last);
  // Clearing reports the entries from last to first while the list still has its old size, hence
  // "of 2" both times.
  list.clear();
  EXPECT_EQ((std::vector<std::string>{"added 0 of 1", "added 1 of 2", "added 2 of 3", "removed 1 of 2",
                                      "changed 0 of 2", "removed 1 of 2", "removed 0 of 2"}),
            events);
}

TEST(KernelList, leavesEmptyKernelsOut)
{
  KernelList list;
  list.append(boost::make_shared<Empty>());
  EXPECT_EQ(cv::Size(1, 1), list.getCombinedKernel().size());
  // Adds an entry without a kernel, which the sum has to skip just like the kernel that calculates
  // nothing.
  list.resize(2);
  list.append(makeBox({3, 3}));
  EXPECT_EQ(9, cv::sum(list.getCombinedKernel())[0]);
}
