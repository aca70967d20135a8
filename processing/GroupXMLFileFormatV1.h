#pragma once

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/Limits.h"
#include "processing/pointers.h"

#include <boost/property_tree/ptree_fwd.hpp>

#include <boost/bimap.hpp>
#include <string>
#include <vector>

namespace lirka::aux
{
template<class T> class ObjectListParameterTemplate;
template<class T> class ObjectParameterTemplate;
namespace kernel
{
class Kernel;
}
namespace math
{
class TransferFunction;
}
}

namespace lirka::proc
{
class ProjectionMappingParameter;

/// Exports an architecture as a flat network of fields and weighted connections, and imports one.
/// Steps encode their own parameters with the static operations.
class GroupXMLFileFormatV1
{
public:
  using Errors = std::vector<std::string>;
  using NameTable = boost::bimap<std::string, std::string>; // class identifier and XML name
  using Ranges = std::vector<aux::math::Limits<double>>;
  using DimensionalityPtr = boost::intrusive_ptr<aux::UIntParameter>;
  using SizesPtr = boost::intrusive_ptr<aux::UIntVectorParameter>;

  virtual ~GroupXMLFileFormatV1() = default;

  void read(GroupPtr group, const aux::ConfigurationNode& node, Errors& errors);
  void write(ConstGroupPtr group, aux::ConfigurationNode& node);

  static const NameTable& stepNameLookupTableXML();
  static const NameTable& transferFunctionNameLookupTableXML();
  /// A name without a row comes back unchanged.
  static std::string bimapNameLookupXML(const NameTable& table, std::string name, bool toXML);

  static void readActivationFunctionParameter(aux::ObjectParameterTemplate<aux::math::TransferFunction>* parameter,
                                              const aux::ConfigurationNode& node, const std::string& name);
  static void
  writeActivationFunctionParameter(const aux::ObjectParameterTemplate<aux::math::TransferFunction>* parameter,
                                   aux::ConfigurationNode& node, const std::string& name);
  static void readDimensionsParameter(DimensionalityPtr dimensionality, SizesPtr sizes, Ranges& sizesRange,
                                      const aux::ConfigurationNode& node, const std::string& name);
  static void writeDimensionsParameter(DimensionalityPtr dimensionality, SizesPtr sizes, Ranges sizesRange,
                                       aux::ConfigurationNode& node, const std::string& name);
  static void readKernelListParameter(aux::ObjectListParameterTemplate<aux::kernel::Kernel>* kernels,
                                      const aux::ConfigurationNode& node);
  static void writeKernelListParameter(const aux::ObjectListParameterTemplate<aux::kernel::Kernel>* kernels,
                                       aux::ConfigurationNode& node);
  static void readProjectionMappingsParameter(const boost::intrusive_ptr<ProjectionMappingParameter>& parameter,
                                              const aux::ConfigurationNode& node);
  /// Whether a chain of gains, convolutions, projections and sums that the step belongs to can become one connection.
  static bool isSynapticConnectionChainExportable(ConstConnectablePtr connectable, std::string& reason);

private:
  std::vector<std::string> mBlacklistedStepPaths; // left out of the current write
};
}
