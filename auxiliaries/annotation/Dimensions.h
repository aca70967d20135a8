#pragma once

#include "auxiliaries/annotation/Annotation.h"

#include <vector>

namespace lirka::aux::annotation
{
/// What the dimensions of a matrix are called and where along them its entries lie.
class Dimensions : public Annotation, public Cloneable<Dimensions, Annotation>
{
public:
  explicit Dimensions(unsigned int dimensionality);
  /// Takes over the number of dimensions alone: the data that receives the copy may have another shape.
  Dimensions(const Dimensions& other);
  Dimensions& operator=(const Dimensions& other) = default;

  size_t getDimensionality() const { return mDimensions.size(); }
  void setLabel(unsigned int dimension, const std::string& label);
  const std::string& getLabel(unsigned int dimension) const;

  /// Positions may be given for dimensions beyond the labelled ones.
  void setSamplingPositions(unsigned int dimension, const std::vector<double>& positions);
  bool hasSamplingPositions(unsigned int dimension) const;
  const std::vector<double>& getSamplingPositions(unsigned int dimension) const;

  std::string getDescription() const override;

private:
  std::vector<std::string> mDimensions;
  std::vector<std::vector<double>> mSamplingPositions;
};
}
