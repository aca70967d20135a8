// The kinds of parameters that can be created by name, as custom parameters of a group are. Users choose from them in
// this order within each category.
#include "auxiliaries/FileParameter.h"
#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/VectorParameter.h"

namespace lirka::aux
{
namespace
{
bool declareKinds()
{
  declareParameter<BoolParameter>("lirka.aux.BoolParameter", "numeric");
  declareParameter<DoubleParameter>("lirka.aux.DoubleParameter", "numeric");
  declareParameter<DoubleVectorParameter>("lirka.aux.DoubleVectorParameterPtr",
                                          "numeric"); // Files hold the odd ending.
  declareParameter<FileParameter>("lirka.aux.FileParameter", "string");
  declareParameter<StringParameter>("lirka.aux.StringParameter", "string");
  declareParameter<UIntParameter>("lirka.aux.UIntParameter", "numeric", {"lirka.aux.UIntParameterPtr"});
  declareParameter<UIntVectorParameter>("lirka.aux.UIntVectorParameter", "numeric",
                                        {"lirka.aux.UIntVectorParameterPtr"});
  return true;
}

[[maybe_unused]] const bool areDeclared = declareKinds();
}
}
