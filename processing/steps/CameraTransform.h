#pragma once

#include "auxiliaries/VectorParameter.h"
#include "processing/steps/MatrixFunction.h"

#include <functional>

namespace lirka::proc::steps
{
/// Base of steps that carry points between the image of a camera on a moving head and the space around it. They find
/// out where each element of the input lands in the output. Of several points at one place the nearest is seen.
///
/// The axes of the camera are its viewing direction, the direction of the image's columns, and up.
class CameraTransform : public MatrixFunction
{
protected:
  using IntVectorParameter = aux::NumericVectorParameter<int>;

  struct Pose
  {
    float roll, tilt, pan; // in radians
    cv::Matx33f axes;      // of the camera, each a column
  };
  struct Landing
  {
    int cell;    // of the output, in the order of its elements, or NOWHERE
    float value; // what is seen there
  };
  static constexpr int NOWHERE = -1;
  /// Gets the index and the value of an element. It is called on several threads at once.
  using Projection = std::function<Landing(const cv::Vec3i&, float)>;

  /// Images have two dimensions, rows and columns, and grids three.
  CameraTransform(const char* input, unsigned int dimensionality, const char* output);

  /// For constructors: the output has the sizes that the parameter tells.
  void followSizes(const boost::intrusive_ptr<IntVectorParameter>& sizes, size_t dimensionality);
  const std::vector<int>& getOutputSizes() const { return mOutputSizes; }
  /// NOWHERE for an index outside the output and one that is not a number.
  int cellAt(const cv::Vec3d& index) const;

private:
  virtual Projection prepare(const cv::Mat& input, const Pose& pose) const = 0;

  cv::Mat calculate(const Matrices& inputs) final;

  std::vector<int> mOutputSizes;
  std::vector<Landing> mLandings; // kept for the next computation, since making it takes long
};

double toRadians(double degrees);
}
