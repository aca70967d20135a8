#pragma once

#include "processing/pointers.h"

#include <functional>
#include <map>
#include <opencv2/core/mat.hpp>
#include <string>

namespace lirka::proc::undoRedo
{
/// What steps had learned until an edit replaced it.
class ForgottenMemory
{
public:
  /// Makes the edit, or takes it back. What steps had learned before and after it takes turns.
  void exchange(const GroupPtr& root, const std::function<void()>& edit);
  bool isEmpty() const { return mMatrices.empty(); }
  void complete(const ForgottenMemory& newer);

private:
  std::map<std::string, cv::Mat> mMatrices; // by data path, when the edit was last made or undone
};
}
