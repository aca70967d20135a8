/*
 * Reverses a matrix along chosen dimensions, with one flag for each dimension. The flags follow
 * the dimensionality of the input through adaptTo(), and calculate() hands them to the shared flip
 * function. Reading a configuration also accepts the two separate flags of older files and moves
 * them into the same vector.
 */
#include "auxiliaries/Log.h"
#include "auxiliaries/Singleton.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Reverses the order of a matrix's elements along the dimensions that the user chooses.
class Flip : public MatrixFunction
{
public:
  Flip() : MatrixFunction({{"input", typecheck::Matrix().addAcceptedDimensionalityRange(1, 3)}})
  {
    copyAnnotations();
    triggerOnChangeOf({mFlippedDimensions});
  }

  void readConfiguration(const aux::ConfigurationNode& node) override
  {
    // The former keys are taken out of a copy, so the base class does not meet them, while the
    // untouched node still serves readFormerFlag().
    aux::ConfigurationNode present = node;
    for (const char* key : FORMER_KEYS)
      present.erase(key);
    // Must come before the former flags are read, or values that the base class reads could
    // overwrite them.
    MatrixFunction::readConfiguration(present);
    for (size_t i = 0; i < std::size(FORMER_KEYS); ++i)
      readFormerFlag(node, i);
  }

private:
  /// Files of older versions hold a flag for each of two dimensions.
  static constexpr const char* FORMER_KEYS[] = {"flip first dimension", "flip second dimension"};

  void readFormerFlag(const aux::ConfigurationNode& node, size_t dimension)
  {
    const std::string key = FORMER_KEYS[dimension];
    const auto flag = node.get_child_optional(key);
    if (!flag)
      return;
    aux::Singleton<aux::Log>::getInstance()->warning(
      "Reading legacy parameter (\"" + key + "\") for flip step.",
      "lirka::proc::steps::Flip::readConfiguration(const lirka::aux::ConfigurationNode&)");
    // No input may have set the size yet. A flag for the second dimension, index 1, needs two
    // entries, so a vector of one entry grows to two. A longer vector keeps its size.
    if (mFlippedDimensions->size() <= dimension)
      mFlippedDimensions->resizeWithDefault(dimension + 1);
    mFlippedDimensions->setValue(dimension, flag->get_value<bool>(), true);
  }

  void adaptTo(const cv::Mat& input) override
  {
    const unsigned int dimensionality = aux::math::getDimensionalityOf(input);
    // For any other dimensionality the flags stay as they are, so an input without dimensions does
    // not discard what the user chose.
    if (dimensionality >= 1 && dimensionality <= 3)
      mFlippedDimensions->resizeWithDefault(dimensionality);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    return aux::math::flip(inputs[0], mFlippedDimensions->getValue());
  }

  const boost::intrusive_ptr<aux::VectorParameter<bool>> mFlippedDimensions =
    new aux::VectorParameter<bool>(this, "flipped dimensions", 2, true);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<Flip>(
  {"lirka.processing.Flip", "Arrays", ":/steps/flip.svg",
   "Flips a tensor. You can select which dimensions to flip. Think of this as a more versatile Transpose."});
}
}
