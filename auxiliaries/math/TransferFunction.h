#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/NumericParameter.h"

namespace cv
{
class Mat;
}

namespace lirka::aux::math
{
/// Maps numbers to numbers, and matrices element by element: the output nonlinearity of fields and steps.
/// Classes are registered in FactoryManager<boost::shared_ptr<TransferFunction>>. Computing takes no locks.
class TransferFunction : public Configurable
{
public:
  /// A new matrix of the same size and type, for matrices of floats or doubles with any number of dimensions.
  virtual cv::Mat compute(const cv::Mat& matrix) const;
  virtual float compute(float x) const { return static_cast<float>(compute(static_cast<double>(x))); }
  virtual double compute(double x) const = 0;
};
using TransferFunctionPtr = boost::shared_ptr<TransferFunction>;

/// Rises from 0 to 1 around a threshold.
class Sigmoid : public TransferFunction
{
public:
  explicit Sigmoid(double threshold = 0);

  double getThreshold() const { return mThreshold->getValue(); }
  void setThreshold(double threshold, bool lock = false) { mThreshold->setValue(threshold, lock); }

protected:
  const boost::intrusive_ptr<DoubleParameter> mThreshold;
};

/// A sigmoid without exponentials; see sigmoidAbs(). Its matrix form takes elements of every type.
class AbsSigmoid : public Sigmoid
{
public:
  explicit AbsSigmoid(double threshold = 0, double beta = 100);

  using Sigmoid::compute;
  cv::Mat compute(const cv::Mat& matrix) const override;
  double compute(double x) const override;
  double getBeta() const { return mBeta->getValue(); }
  void setBeta(double beta) { mBeta->setValue(beta); }

private:
  const boost::intrusive_ptr<DoubleParameter> mBeta;
};

/// The logistic function; see sigmoidExp().
class ExpSigmoid : public Sigmoid
{
public:
  explicit ExpSigmoid(double threshold = 0, double beta = 100);

  using Sigmoid::compute;
  cv::Mat compute(const cv::Mat& matrix) const override;
  double compute(double x) const override;

private:
  const boost::intrusive_ptr<DoubleParameter> mBeta;
};

/// A step from 0 to 1; the threshold itself still gives 0.
class HeavisideSigmoid : public Sigmoid
{
public:
  explicit HeavisideSigmoid(double threshold = 0);

  using Sigmoid::compute;
  cv::Mat compute(const cv::Mat& matrix) const override;
  double compute(double x) const override;
};

/// factor x + offset
class LinearTransferFunction : public TransferFunction
{
public:
  LinearTransferFunction();

  using TransferFunction::compute;
  cv::Mat compute(const cv::Mat& matrix) const override;
  double compute(double x) const override { return getFactor() * x + getOffset(); }
  double getFactor() const { return mFactor->getValue(); }
  double getOffset() const { return mOffset->getValue(); }

private:
  const boost::intrusive_ptr<DoubleParameter> mFactor;
  const boost::intrusive_ptr<DoubleParameter> mOffset;
};

/// The natural logarithm.
class Logarithm : public TransferFunction
{
public:
  using TransferFunction::compute;
  cv::Mat compute(const cv::Mat& matrix) const override;
  double compute(double x) const override;
};

/// Constant up to the threshold, then a line.
class SemiLinearTransferFunction : public TransferFunction
{
public:
  explicit SemiLinearTransferFunction(double threshold = 0, double beta = 1);

  using TransferFunction::compute;
  /// For elements of every type. Above a threshold other than 0 it gives other values than the form for numbers:
  /// beta x + threshold. Stored architectures compute with it.
  cv::Mat compute(const cv::Mat& matrix) const override;
  double compute(double x) const override;
  double getThreshold() const { return mThreshold->getValue(); }
  double getBeta() const { return mBeta->getValue(); }

private:
  const boost::intrusive_ptr<DoubleParameter> mThreshold;
  const boost::intrusive_ptr<DoubleParameter> mBeta;
};
}
