// What the library offers by name as soon as it is loaded: files and other libraries hold these identifiers.
#include "auxiliaries/ColorGradient.h"
#include "auxiliaries/ImageDatabase.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/ParameterDeclaration.h"
#include "auxiliaries/ParameterLink.h"
#include "auxiliaries/SerializationFormat.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Engine.h"
#include "auxiliaries/convolution/FFTWPlanningStrategy.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/kernel/Kernel.h"
#include "auxiliaries/math/TransferFunction.h"
#include "tests/LogRecorder.h"

#include <QDir>
#include <QIcon>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
using Names = std::vector<std::string>;

// Allocates an object for each name and asks the factory manager for the identifier of the result.
// The round trip fails if a name is unknown or leads to a class registered under another name.
// Types that are registered but not listed go unnoticed.
template<class BasePtr> void expectTypes(const Names& names)
{
  const auto factories = Singleton<FactoryManager<BasePtr>>::getInstance();
  for (const std::string& name : names)
    EXPECT_EQ(name, factories->getTypeId(factories->allocate(name)));
}

/// Each value as its id, its name and, behind a bar, the text for users.
template<class Enumeration> void expectValues(const std::string& className, const Names& values)
{
  Names found;
  // The order of the list is compared too, not just its content. Id 0, name Cyclic and text
  // "cyclic borders" become "0 Cyclic|cyclic borders".
  for (const Enum& value : Enumeration::type().list())
    found.push_back(std::to_string(value.id()) + " " + value.name() + "|" + value.prettyString());
  EXPECT_EQ(values, found);
  // Looking up an unknown name has to yield the undefined value of the enumeration instead of
  // throwing.
  EXPECT_EQ(className + "::UNDEFINED", Enumeration::type().get("no value").name());
}

// An old identifier must still create an object, which then reports the new identifier, so that
// whatever is saved next uses the new one.
template<class BasePtr> void expectOldName(const std::string& oldName, const std::string& name)
{
  // The recorder is local and starts before the allocation, so exactly the one warning about this
  // old name is counted, however often the function is called.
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
  // Both lists are compared as a whole, so a new parameter type in these categories has to be
  // added here at its place in the order. DoubleVectorParameterPtr carries the suffix in its
  // current identifier, whereas for the two UInt types the suffix marks the old one.
  EXPECT_EQ((Names{"lirka.aux.BoolParameter", "lirka.aux.DoubleParameter", "lirka.aux.DoubleVectorParameterPtr",
                   "lirka.aux.UIntParameter", "lirka.aux.UIntVectorParameter"}),
            numeric);
  EXPECT_EQ((Names{"lirka.aux.FileParameter", "lirka.aux.StringParameter"}), others);
  expectTypes<ParameterPtr>(numeric);
  expectTypes<ParameterPtr>(others);
  expectOldName<ParameterPtr>("lirka.aux.UIntParameterPtr", "lirka.aux.UIntParameter");
  expectOldName<ParameterPtr>("lirka.aux.UIntVectorParameterPtr", "lirka.aux.UIntVectorParameter");

  // A parameter made by the factory alone is blank: it has no name, no default and no owner until
  // somebody sets them.
  const ParameterPtr created = Singleton<FactoryManager<ParameterPtr>>::getInstance()->allocate(numeric.front());
  EXPECT_EQ("", created->getName());
  EXPECT_FALSE(created->getHasDefault() || created->getOwner());
}

TEST(Registrations, offerLinksKernelsEnginesAndFunctions)
{
  // The order within these lists does not matter, as each name is looked up by itself.
  expectTypes<ParameterLinkPtr>({"lirka.aux.DirectParameterLink", "lirka.aux.EquationParameterLink"});
  expectTypes<kernel::KernelPtr>({"lirka.aux.kernel.Box", "lirka.aux.kernel.Gauss", "lirka.aux.kernel.RotatedGauss"});
  expectTypes<conv::EnginePtr>({"lirka.aux.conv.FFTW", "lirka.aux.conv.OpenCV"});
  expectTypes<math::TransferFunctionPtr>({"lirka.aux.math.AbsSigmoid", "lirka.aux.math.ExpSigmoid",
                                          "lirka.aux.math.HeavisideSigmoid", "lirka.aux.math.LinearTransferFunction",
                                          "lirka.aux.math.Logarithm", "lirka.aux.math.SemiLinearTransferFunction"});
  expectOldName<math::TransferFunctionPtr>("lirka.aux.math.LinearSigmoid", "lirka.aux.math.LinearTransferFunction");
  expectOldName<math::TransferFunctionPtr>("lirka.aux.math.SemiLinearSigmoid",
                                           "lirka.aux.math.SemiLinearTransferFunction");
}

TEST(Registrations, keepTheValuesOfEnumerations)
{
  // Id 5 is not in use. The ids after the gap must not move up, since a stored 6 has to go on
  // meaning "fake deltaT".
  expectValues<LoopMode>("lirka::aux::LoopMode",
                         {"0 RealTime|real-time", "1 Fixed|fixed time steps",
                          "2 FixedAdaptive|fixed adaptive time steps", "3 Simulated|simulated time",
                          "4 real deltaT|real deltaT", "6 fake deltaT|fake deltaT"});
  expectValues<SerializationFormat>("lirka::aux::SerializationFormat", {"0 CSV|CSV", "1 Compact|Compact"});
  expectValues<ImageDatabase::Type>(
    "lirka::aux::ImageDatabase::Type",
    {"0 ScanFolder|ScanFolder", "1 ETH80CroppedClose|ETH80CroppedClose", "2 COIL100|COIL100"});
  expectValues<ColorGradient::StandardGradients>(
    "lirka::aux::ColorGradient::StandardGradients",
    {"0 PlotDefault|Default Plot Gradient", "1 Gray|Grayscale Gradient", "2 GrayInverse|Inverse grayscale Gradient"});
  expectValues<conv::BorderType>("lirka::aux::conv::BorderType",
                                 {"0 Cyclic|cyclic borders", "1 Zero|zero-filled borders",
                                  "2 Replicate|replicate borders", "3 Reflect|mirror borders"});
  // The ids equal the planner flags of FFTW, such as 64 for FFTW_ESTIMATE and 0 for FFTW_MEASURE.
  // They therefore neither start at 0 nor rise along the list.
  expectValues<conv::FFTWPlanningStrategy>(
    "lirka::aux::conv::FFTWPlanningStrategy",
    {"64 Estimate|Estimate", "0 Measure|Measure", "32 Patient|Patient", "8 Exhaustive|Exhaustive"});
  expectValues<conv::Mode>("lirka::aux::conv::Mode", {"0 Same|same", "1 Full|full", "2 Valid|valid"});
}

// Pixmaps need a running QGuiApplication, which has to exist before this test starts.
TEST(Registrations, bringTheIconsOfSharedWidgets)
{
  const QFileInfoList icons = QDir(":/lirka/auxiliaries/gui").entryInfoList();
  // A resource folder that was not linked in gives an empty list and the loop below would check
  // nothing, so the count is needed. It changes with every icon added or removed.
  EXPECT_EQ(25, icons.size());
  // Rendering at 16 x 16 shows that a file can be decoded by the image plugins at hand, which its
  // mere presence does not.
  for (const QFileInfo& icon : icons)
    EXPECT_FALSE(QIcon(icon.filePath()).pixmap(16, 16).isNull()) << icon.filePath().toStdString();
}
