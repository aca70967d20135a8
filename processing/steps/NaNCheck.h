#pragma once

#include "processing/steps/MatrixFunction.h"

#include <atomic>

namespace lirka::proc::steps
{
/// Passes its input on and remembers whether that was ever empty, infinite or not-a-number, for icons that warn of it.
class NaNCheck : public MatrixFunction
{
  Q_OBJECT

public:
  NaNCheck();

  bool getCaughtNaN() const { return mCaughtNaN; }
  bool getCaughtInf() const { return mCaughtInf; }
  bool getCaughtEmpty() const { return mCaughtEmpty; }
  void setCaughtNaN(bool isCaught) { remember(mCaughtNaN, isCaught); }
  void setCaughtInf(bool isCaught) { remember(mCaughtInf, isCaught); }
  void setCaughtEmpty(bool isCaught) { remember(mCaughtEmpty, isCaught); }

Q_SIGNALS:
  /// For all three of them, on the thread that has set one.
  void caughtNaNChangedSignal();

private:
  using Flag = std::atomic<bool>;

  void compute(const Arguments& arguments) override;
  cv::Mat calculate(const Matrices& inputs) override;
  void inputConnectionChanged(const std::string& name) override;
  void reset() override { forgetAll(); }
  void onStart() override { forgetAll(); }
  void forgetAll();
  void remember(Flag& flag, bool isCaught);
  /// Null when nothing is wrong.
  Flag* findFault(const cv::Mat& input);

  const boost::intrusive_ptr<aux::BoolParameter> mChecksForNaN;
  const boost::intrusive_ptr<aux::BoolParameter> mChecksForInf;
  const boost::intrusive_ptr<aux::BoolParameter> mChecksForEmpty;
  const boost::intrusive_ptr<aux::BoolParameter> mForgetsByItself;
  Flag mCaughtNaN{false};
  Flag mCaughtInf{false};
  Flag mCaughtEmpty{false};
};
}
