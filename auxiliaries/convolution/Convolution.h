#pragma once

#include "auxiliaries/ObjectParameterTemplate.h"
#include "auxiliaries/convolution/Engine.h"

#include <set>

namespace lirka::aux
{
class EnumParameter;
class MatData;
}

namespace lirka::aux::conv
{
/// Convolves matrices with the kernels of its list, or with given ones. Users choose the engine, the border type and
/// the mode; only what the engine supports is offered. Any thread may convolve while others change the settings.
class Convolution : public QObject, public Configurable
{
  Q_OBJECT

public:
  Convolution();
  ~Convolution() override;

  /// With the kernels of the list.
  cv::Mat convolve(const cv::Mat& matrix) const;
  cv::Mat convolve(const cv::Mat& matrix, kernel::ConstKernelPtr kernel) const;
  cv::Mat convolve(const cv::Mat& matrix, ConstKernelListPtr kernels) const;
  /// The anchor holds for each dimension its distance from the kernel's centre, and may be empty.
  cv::Mat convolve(const cv::Mat& matrix, const cv::Mat& kernel, const std::vector<int>& anchor) const;
  cv::Mat convolveSeparable(const cv::Mat& matrix, boost::shared_ptr<const kernel::Separable> kernel) const;
  cv::Mat operator()(const cv::Mat& matrix, boost::shared_ptr<const kernel::Separable> kernel) const
  {
    return convolveSeparable(matrix, kernel);
  }
  template<class... Arguments> cv::Mat operator()(const cv::Mat& matrix, const Arguments&... arguments) const
  {
    return convolve(matrix, arguments...);
  }
  bool canConvolve(const cv::Mat& matrix, const cv::Mat& kernel) const;
  /// Takes another engine if the present one cannot convolve matrices of so many dimensions. Who uses the list gives its
  /// kernels as many.
  void supportDimensionality(unsigned int dimensionality);

  unsigned int getBorderType() const;
  void setBorderType(unsigned int id);
  unsigned int getMode() const;
  void setMode(unsigned int id);
  /// Narrows the modes that can be chosen; an empty set allows all that the engine supports.
  void setAllowedModes(const std::set<unsigned int>& modes);
  bool getAlternateEvenKernelCenter() const { return mAlternateEvenKernelCenter->getValue(); }
  void setEngine(const EnginePtr& engine) { mSelectedEngine->setValue(engine); }
  boost::shared_ptr<const Engine> getEngine() const { return getSetup().engine; }

  /// Stays the same object, whatever happens to the engine.
  KernelListPtr getKernelList() { return mKernelList; }
  ConstKernelListPtr getKernelList() const { return mKernelList; }
  /// The sum of the listed kernels, for display. It is exchanged under its write lock whenever a kernel changes: steps
  /// that show it copy it into data of their own.
  boost::shared_ptr<MatData> getCombinedKernel() const { return mCombinedKernel; }

Q_SIGNALS:
  void configurationChanged();
  void combinedKernelUpdated();

private:
  // What convolving threads use; the parameters belong to those who edit them.
  struct Setup
  {
    EnginePtr engine;
    unsigned int borderType;
    unsigned int mode;
    bool alternateEvenCenter;
  };

  Setup getSetup() const;
  void useSettings();
  void selectedEngineChanged();
  void updateEngineCapabilities();
  void updateCombinedKernel();

  const boost::shared_ptr<MatData> mCombinedKernel;
  const KernelListPtr mKernelList;
  std::set<unsigned int> mAllowedModes;
  const boost::intrusive_ptr<ObjectParameterTemplate<Engine>> mSelectedEngine;
  const boost::intrusive_ptr<EnumParameter> mBorderType;
  const boost::intrusive_ptr<EnumParameter> mMode;
  const boost::intrusive_ptr<BoolParameter> mAlternateEvenKernelCenter;
  mutable std::mutex mMutex;
  Setup mSetup;
};
using ConvolutionPtr = boost::shared_ptr<Convolution>;
}
