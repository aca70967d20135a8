#pragma once

#include "processing/pointers.h"

#include <map>
#include <opencv2/core/mat.hpp>
#include <set>
#include <string>
#include <vector>

namespace lirka::processingCL
{
/// Finds out what keeps the steps of an architecture from computing, in inner groups as well; a line for each reason.
/// Inputs that may still get what they need, since it comes from another program or the like, are passed over.
class IdleSteps
{
public:
  /// For a group that has not run yet. It must outlive this.
  explicit IdleSteps(const proc::Group& group);

  std::vector<std::string> find();
  /// For an architecture that runs: what was there the last time as well and has not been told yet. A step may just be
  /// adapting to a new matrix.
  std::vector<std::string> findLasting();

private:
  using Visited = std::set<const proc::Connectable*>;

  void rememberSourcesOf(const proc::Group& group);
  void describeAll(const proc::Group& group, std::vector<std::string>& problems) const;
  void describe(proc::Step& step, std::vector<std::string>& problems) const;
  std::string findProblem(proc::Step& step, const proc::DataSlot& input) const;
  bool awaitsMatrices(const proc::DataSlot& input, Visited& visited) const;
  bool showsFirstMatrix(const aux::DataPtr& data) const;

  const proc::Group& mGroup;
  std::set<std::string> mLast, mTold;
  std::map<const aux::Data*, cv::Mat> mFirstMatrices; // by the outputs that show them
};
}
