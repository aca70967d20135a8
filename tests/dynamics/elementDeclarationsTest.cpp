/*
 * Checks the registry of element declarations against the elements and icons it leads to. Two
 * tests work through the shared singletons below: one looks up a fixed list of identifiers, the
 * other allocates an element for each declaration and compares what both say about themselves. The
 * third walks through resource folders directly, so it can also reach icons that no declaration
 * names.
 */
#include "auxiliaries/stringFunctions.h"
#include "processing/Element.h"
#include "processing/ElementDeclaration.h"
#include "tests/LogRecorder.h"

#include <QDirIterator>
#include <QSvgRenderer>
#include <gtest/gtest.h>

using namespace lirka;

namespace
{
const auto elements = aux::Singleton<proc::ElementDeclarationManager>::getInstance();
const auto factory = aux::Singleton<proc::ElementFactory>::getInstance();

// What architecture files name: an identifier that goes missing makes them unreadable.
const std::vector<std::string> identifiers = {
  "lirka.dynamics.CSVToPhoneme",          "lirka.dynamics.HarmonicOscillator", "lirka.dynamics.HebbianConnection",
  "lirka.dynamics.LogTimeInterval",       "lirka.dynamics.NeuralField",        "lirka.dynamics.Preshape",
  "lirka.dynamics.RateMatrixToSpaceCode", "lirka.dynamics.RateToSpaceCode",    "lirka.dynamics.SerialOrder",
  "lirka.dynamics.SpaceCodeToRateMatrix", "lirka.dynamics.SpaceToRateCode",    "lirka.dynamics.ViewportCamera",
  "lirka.dynamics.ViewportSlice",         "lirka.dynamics.steps.TwoStepInput", "lirka.processing.Group",
  "lirka.processing.LoopedTrigger",       "lirka.processing.Projection",       "lirka.processing.StaticGain",
  "lirka.processing.SynapticConnection",  "lirka.processing.sinks.GroupSink",  "lirka.processing.sources.GaussInput",
  "lirka.processing.sources.GroupSource", "lirka.processing.steps.Sum",
};
}

TEST(elementDeclarationsTest, holdAllElementsOfTheLibraries)
{
  // The binary search relies on listTypes() returning its names in ascending order; in an unsorted
  // list, an identifier that is present could seem to be missing. Further registered types do not
  // fail the test.
  const std::vector<std::string> registered = factory->listTypes();
  for (const std::string& identifier : identifiers)
    EXPECT_TRUE(std::binary_search(registered.begin(), registered.end(), identifier)) << identifier;
}

TEST(elementDeclarationsTest, leadToElementsWithADescriptionAndAnIcon)
{
  const LogRecorder log;
  for (const auto& declaration : elements->getDeclarations())
  {
    const std::string identifier = declaration->getClassName();
    const proc::ElementPtr element = factory->allocate(identifier);
    // The way from class name to factory and back has to end at the same identifier, because files
    // store this name and editors find the declaration by it.
    EXPECT_EQ(identifier, proc::getElementTypeId(element));
    // The editor shows the class above the parameters.
    EXPECT_EQ(std::string::npos, aux::objectTypeToString(*element).find('<')) << identifier;
    EXPECT_NE("", declaration->getDescription()) << identifier;
    // An element may do without an icon, but must not name one that is not there.
    const std::string icon = declaration->getIconPath();
    EXPECT_TRUE(icon.empty() || icon == declaration->determinedIconPath().toStdString()) << identifier << ": " << icon;
  }
}

TEST(elementDeclarationsTest, comeWithIconsThatCanBeDrawn)
{
  // Counted over the three folders together, in the header of the inner loop.
  int icons = 0;
  for (const char* folder : {":/steps", ":/triggers", ":/lirka/dynamics/gui"})
    for (QDirIterator files(folder, QDir::Files, QDirIterator::Subdirectories); files.hasNext(); ++icons)
    {
      const QString file = files.next();
      EXPECT_TRUE(QSvgRenderer(file).isValid()) << file.toStdString();
    }
  // A missing resource folder yields no files and thus no failure above, so the total has to show
  // that there was something to draw.
  EXPECT_GT(icons, 100);
}
