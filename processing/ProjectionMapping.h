#pragma once

#include <map>
#include <vector>

namespace lirka::proc
{
/// Tells for each dimension of one matrix onto which dimension of another it goes, or that it is dropped.
class ProjectionMapping
{
public:
  enum VALIDITY
  {
    VALIDITY_VALID = 0,
    VALIDITY_WARNING = 1,
    VALIDITY_ERROR = 2
  };

  /// Brings back the mapping last used for this input dimensionality; a new one drops every dimension.
  void initialize(unsigned int inputDimensionality);
  /// Drops what went onto dimensions that no longer exist.
  void setOutputDimensionality(unsigned int outputDimensionality);
  /// Both throw aux::IndexOutOfRangeException.
  void changeMapping(unsigned int input, unsigned int output);
  void drop(unsigned int input);

  /// Throws NoMappingException for an input dimension that is dropped or does not exist.
  unsigned int lookUp(unsigned int input) const;
  bool isDropped(unsigned int input) const { return mappingExists(input) && mTargets[input] == msDropIndex; }
  bool mappingExists(unsigned int input) const { return input < mTargets.size(); }
  /// The input dimensionality.
  unsigned int getNumberOfMappings() const { return static_cast<unsigned int>(mTargets.size()); }
  unsigned int getOutputDimensionality() const { return mOutputDimensionality; }
  /// Valid if no output dimension gets two input dimensions, and no more are dropped than the output lacks.
  VALIDITY getValidity() const { return mValidity; }

private:
  friend class ProjectionMappingParameter;
  using Targets = std::vector<unsigned int>; // by input dimension

  static constexpr unsigned int msDropIndex = 0xFFFFFFFF; // also in files

  bool mapsAny() const;
  void addMapping(unsigned int input, unsigned int output);
  void dropMissingTargets();
  void updateValidity();

  Targets mTargets;
  std::map<unsigned int, Targets> mRemembered; // by input dimensionality
  unsigned int mLastDimensionality = 0;        // of the inputs, best of those of which any was mapped
  unsigned int mOutputDimensionality = 0;
  VALIDITY mValidity = VALIDITY_VALID;
};
}
