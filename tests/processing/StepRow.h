#pragma once

#include "tests/processing/groups.h"

namespace lirka::test
{
/// What an architecture file says of a step, what its inputs get in their order, and what its first output shows then.
struct StepRow
{
  const char* name;
  const char* settings; // in JSON
  std::vector<cv::Mat> inputs;
  cv::Mat expected;
  double tolerance = 0;
};

inline void expectRows(const std::string& classId, const std::vector<StepRow>& rows)
{
  for (const StepRow& row : rows)
  {
    SCOPED_TRACE(row.name);
    StepTester step(classId);
    step->readConfiguration(parse(row.settings));
    for (size_t i = 0; i < row.inputs.size(); ++i)
      step.input(step->getOrderedDataSlots(proc::DataRole::INPUT)[i]->getName(), row.inputs[i]);
    step.trigger();
    EXPECT_EQ("", step->getStateAnnotation());
    const std::string output = step->getOrderedDataSlots(proc::DataRole::OUTPUT)[0]->getName();
    EXPECT_TRUE(equalMatrices(row.expected, step.output(output), row.tolerance));
  }
}

/// 0, 1, 2 and so on.
inline cv::Mat numbered(const std::vector<int>& sizes, int type = CV_32F)
{
  cv::Mat matrix(sizes, CV_32F);
  for (size_t i = 0; i < matrix.total(); ++i)
    matrix.ptr<float>()[i] = static_cast<float>(i);
  matrix.convertTo(matrix, type);
  return matrix;
}
inline cv::Mat column(const std::vector<float>& entries) { return cv::Mat(entries, true); }
inline cv::Mat row(const std::vector<float>& entries) { return column(entries).t(); }
}
