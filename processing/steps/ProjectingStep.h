#pragma once

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "processing/ProjectionMappingParameter.h"
#include "processing/Step.h"

namespace lirka::proc::steps
{
/// Base of steps whose output is the projection of another matrix: the settings of the projection, and what follows
/// from them for the step's state and output.
class ProjectingStep : public Step
{
protected:
  /// The explanation tells users that the mapping does not fit.
  ProjectingStep(const std::string& output, const std::string& explanation);

  /// The ids of the compression types are operations of cv::reduce; 0 is the default.
  void createProjectionParameters(aux::Configurable* owner, const boost::shared_ptr<aux::EnumBase>& compressionTypes);

  /// Called for every change that concerns the projection. Prepares it and recomputes.
  virtual void reconfigure(bool triggerSubsequent) = 0;
  /// Sets the state and shows the output's sizes. The mapping has an entry for each dimension of the matrix, whose
  /// pixels are not looked at.
  void prepareProjection(const cv::Mat& matrix);
  /// Gives the output its shape before anything is computed.
  void reshapeOutput(const cv::Mat& matrix);
  void computeUnlessInFault(bool triggerSubsequent);
  /// For compute().
  void project(const cv::Mat& matrix);

  const aux::MatDataPtr mOutput;
  ProjectionMappingParameterPtr mMapping;
  boost::intrusive_ptr<aux::UIntParameter> mOutputDimensionality;
  boost::intrusive_ptr<aux::UIntVectorParameter> mOutputSizes;
  boost::intrusive_ptr<aux::EnumParameter> mCompressionType;

private:
  void followProjectionParameters();
  void outputDimensionalityChanged();
  void showSizes(const cv::Mat& matrix, const ProjectionMapping& mapping);
  std::vector<unsigned int> getFreeSizes() const;
  unsigned int clampSize(unsigned int size) const;

  const std::string mExplanation;
  std::atomic<bool> mIsShowingSizes{false};
};
}
