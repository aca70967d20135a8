#pragma once

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/math/Limits.h"
#include "processing/pointers.h"

#include <boost/bimap.hpp>
#include <boost/property_tree/ptree_fwd.hpp>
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

  /// Failures of single steps and connections are collected.
  void read(GroupPtr group, const aux::ConfigurationNode& node, Errors& errors);
  /// Every step of the group must be exportable. Nested groups are left out with a warning.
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
  /// Whether a step that the document shows as a connection has no other such step beside it, which it could not name.
  static bool joinsComponents(const Connectable& connection, std::string& reason);

private:
  class Reader;
  class Writer;

  /// The list's name is told when there is none.
  static DataSlotPtr firstSlot(ConstConnectablePtr connectable, unsigned int role, const std::string& listName);
};
}
