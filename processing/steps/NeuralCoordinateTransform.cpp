/*
 * Convolves two fields completely, with zeros around them, and cuts out the middle, which is about
 * as large as the larger field in each dimension. Flipping the kernel first turns the convolution
 * into a correlation. createConvolution() fixes the mode and the border type, and calculate() then
 * runs mirror(), convolve() and middleOf() in that order.
 */
#include "auxiliaries/ParameterTemplate.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/ConvolvingFunction.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::steps
{
namespace
{
/// Reverses the order of all elements, and with it that along each dimension.
cv::Mat mirror(const cv::Mat& kernel)
{
  // The clone is continuous, which lets the next line view its elements as a single row, however
  // many dimensions there are.
  const cv::Mat copy = kernel.clone();
  const cv::Mat elements(1, static_cast<int>(copy.total()), copy.type(), copy.data);
  cv::Mat mirrored(copy.dims, copy.size.p, copy.type());
  // A header on the memory of the result. It already has the size and type that cv::flip needs, so
  // the flip writes straight into mirrored.
  cv::Mat reversed(elements.size(), copy.type(), mirrored.data);
  // Reversing the flat order reverses each dimension: in a 2x3 matrix, the element at row 0,
  // column 1 moves from place 1 to place 4, which is row 1, column 1.
  cv::flip(elements, reversed, 1);
  return mirrored;
}

/// As many entries in the middle as the larger one of matrix and kernel has, or one less if that is odd.
cv::Range middleOf(int convolved, int matrix, int kernel)
{
  // Sizes 50 and 50 convolve to 99: center 49 and half 25 give 24 to 74, 50 entries. Sizes 5 and 3
  // convolve to 7 and give 1 to 5, 4 entries. For sizes 1 and 1 half is 0, and the max() below
  // still leaves one entry.
  const int center = convolved / 2, half = std::max(matrix, kernel) / 2;
  return cv::Range(std::max(center - half, 0), std::min(center + std::max(half, 1), convolved));
}

aux::conv::ConvolutionPtr createConvolution()
{
  const auto convolution = boost::make_shared<aux::conv::Convolution>();
  convolution->setBorderType(aux::conv::BorderType::Zero);
  convolution->setMode(aux::conv::Mode::Full);
  // Hidden from the user, because middleOf() counts on the size of a full convolution.
  for (const char* parameter : {"borderType", "mode", "engine"})
    convolution->getParameter(parameter)->setHidden(true);
  return convolution;
}
}

/// Moves and combines the peaks of one field by those of another one: the middle of their full convolution.
class NeuralCoordinateTransform : public ConvolvingFunction
{
public:
  NeuralCoordinateTransform() : ConvolvingFunction(MANDATORY, createConvolution()) { triggerOnChangeOf({mFlipKernel}); }

  void writeConfigurationXML(aux::ConfigurationNode& node) const override
  {
    ConvolvingFunction::writeConfigurationXML(node);
    node.push_back({"KernelWeights", aux::ConfigurationNode()});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    const cv::Mat& matrix = inputs[0];
    const cv::Mat kernel = mFlipKernel->getValue() ? mirror(inputs[1]) : inputs[1];
    const cv::Mat convolved = convolve(matrix, kernel);
    const unsigned int dimensionalityConvolutionOutput = aux::math::getDimensionalityOf(convolved);
    const unsigned int dimensionalityInputMatrix = aux::math::getDimensionalityOf(matrix);
    const unsigned int dimensionalityKernelMatrx = aux::math::getDimensionalityOf(kernel);
    // The cut below compares the three sizes dimension by dimension, so they must agree in
    // dimensionality.
    LIRKA_ASSERT(dimensionalityConvolutionOutput == dimensionalityInputMatrix
                 && dimensionalityConvolutionOutput == dimensionalityKernelMatrx);
    std::vector<cv::Range> middle;
    for (int i = 0; i < convolved.dims; ++i)
      middle.push_back(middleOf(convolved.size[i], matrix.size[i], kernel.size[i]));
    // Copies the middle, so that the result does not keep the whole convolution in memory.
    return convolved(middle).clone();
  }

  const boost::intrusive_ptr<aux::BoolParameter> mFlipKernel = new aux::BoolParameter(this, "flip kernel", false);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<NeuralCoordinateTransform>(
  {"lirka.processing.steps.NeuralCoordinateTransform", "Programming", ":/steps/neural_coordinate_transform.svg",
   "Implements the neural coordinate transform"});
}
}
