/*
 * Computes the projection I - J⁺J onto the nullspace of the jacobian J, with J⁺ from
 * pseudoInverseOf(). calculate() returns this matrix as the main result and, on the way, fills two
 * further outputs with the projected vector and what is left of the vector.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Finds the movements of joints that leave the end of an arm where it is, and splits a vector into one of these and
/// the rest.
class Nullspace : public MatrixFunction
{
public:
  Nullspace()
    : MatrixFunction({{"jacobian", typecheck::Matrix().addAcceptedDimensionalityRange(0, 2)}, {"vector", {}, OPTIONAL}},
                     "nullspace")
  {
    tellOfMisfits("Both must hold floats of the same type, and the vector a number for each column of the jacobian.");
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat &jacobian = inputs[0], &vector = inputs[1];
    // The jacobian (1 0) has the pseudoinverse (1 0) as a column, so the result is diagonal with 0
    // and 1. The vector (3, 4) then splits into (0, 4) and (3, 0).
    const cv::Mat nullspace =
      cv::Mat::eye(jacobian.cols, jacobian.cols, jacobian.type()) - pseudoInverseOf(jacobian) * jacobian;
    const cv::Mat projected = vector.empty() ? cv::Mat() : cv::Mat(nullspace * vector);
    // Without a vector both extra outputs become empty, so no earlier result lingers there.
    mProjected->setData(projected);
    mOrthogonal->setData(vector.empty() ? cv::Mat() : cv::Mat(vector - projected));
    return nullspace;
  }

  const aux::MatDataPtr mProjected = declareMatrixOutput("projected vector");
  const aux::MatDataPtr mOrthogonal = declareMatrixOutput("orthogonal vector");
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Nullspace>(
  {"lirka.processing.Nullspace", "Robotics", ":/steps/nullspace.svg",
   "Calculates the (kinematic) Nullspace matrix from a Jacobian. Optionally also applies a vector to that nullspace "
   "matrix and calculates its orthogonal vector."});
}
}
