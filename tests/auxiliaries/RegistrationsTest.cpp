// What the library offers by name as soon as it is loaded: files and other libraries hold these identifiers.
#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/convolution/Engine.h"
#include "auxiliaries/kernel/Kernel.h"
#include "auxiliaries/math/TransferFunction.h"
#include "tests/LogRecorder.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
using Names = std::vector<std::string>;

template<class BasePtr> void expectTypes(const Names& names)
{
  const auto factories = Singleton<FactoryManager<BasePtr>>::getInstance();
  for (const std::string& name : names)
    EXPECT_EQ(name, factories->getTypeId(factories->allocate(name)));
}

template<class BasePtr> void expectOldName(const std::string& oldName, const std::string& name)
{
  const LogRecorder log;
  const auto factories = Singleton<FactoryManager<BasePtr>>::getInstance();
  EXPECT_EQ(name, factories->getTypeId(factories->allocate(oldName)));
  EXPECT_EQ(1u, log.warnings().size());
}
}

TEST(Registrations, offerParametersInTheOrderForUsers)
{
  const auto declarations = Singleton<DeclarationManagerTemplate<ParameterPtr>>::getInstance();
  Names numeric, others;
  for (const auto& declaration : declarations->getCategoryEntries("numeric"))
    numeric.push_back(declaration->getClassName());
  for (const auto& declaration : declarations->getCategoryEntries("string"))
    others.push_back(declaration->getClassName());
  EXPECT_EQ((Names{"lirka.aux.BoolParameter", "lirka.aux.DoubleParameter", "lirka.aux.DoubleVectorParameterPtr",
                   "lirka.aux.UIntParameter", "lirka.aux.UIntVectorParameter"}),
            numeric);
  EXPECT_EQ((Names{"lirka.aux.FileParameter", "lirka.aux.StringParameter"}), others);
  expectTypes<ParameterPtr>(numeric);
  expectTypes<ParameterPtr>(others);
  expectOldName<ParameterPtr>("lirka.aux.UIntParameterPtr", "lirka.aux.UIntParameter");
  expectOldName<ParameterPtr>("lirka.aux.UIntVectorParameterPtr", "lirka.aux.UIntVectorParameter");

  const ParameterPtr created = Singleton<FactoryManager<ParameterPtr>>::getInstance()->allocate(numeric.front());
  EXPECT_EQ("", created->getName());
  EXPECT_FALSE(created->getHasDefault() || created->getOwner());
}

TEST(Registrations, offerLinksKernelsEnginesAndFunctions)
{
  expectTypes<ParameterLinkPtr>({"lirka.aux.DirectParameterLink", "lirka.aux.EquationParameterLink"});
  expectTypes<kernel::KernelPtr>({"lirka.aux.kernel.Box", "lirka.aux.kernel.Gauss", "lirka.aux.kernel.RotatedGauss"});
  expectTypes<conv::EnginePtr>({"lirka.aux.conv.OpenCV"});
  expectTypes<math::TransferFunctionPtr>({"lirka.aux.math.AbsSigmoid", "lirka.aux.math.ExpSigmoid",
                                          "lirka.aux.math.HeavisideSigmoid", "lirka.aux.math.LinearTransferFunction",
                                          "lirka.aux.math.Logarithm", "lirka.aux.math.SemiLinearTransferFunction"});
  expectOldName<math::TransferFunctionPtr>("lirka.aux.math.LinearSigmoid", "lirka.aux.math.LinearTransferFunction");
  expectOldName<math::TransferFunctionPtr>("lirka.aux.math.SemiLinearSigmoid",
                                           "lirka.aux.math.SemiLinearTransferFunction");
}
