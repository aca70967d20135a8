/*
 * Declares two empty plots for a small family of data types and asks the PlotManager singleton
 * which plots it offers and prefers for them. The declarations run during static initialization
 * and the chosen default stays in the singleton, so the tests share both. The last test checks
 * TypeHierarchyMap on its own, with a local map.
 */
#include "auxiliaries/gui/PlotManager.h"

#include "auxiliaries/DoubleData.h"
#include "auxiliaries/UnitDataTemplate.h"
#include "auxiliaries/gui/MultiPlotInterface.h"
#include "auxiliaries/gui/PlotDeclarationTemplate.h"

#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace lirka::aux::gui;

namespace
{
class Base : public Data
{};
class Derived : public Base
{};
class MoreDerived : public Derived
{};
class Unplotted : public Data
{};

// The number just makes distinct classes of one template.
template<int> class TestPlot : public PlotInterface
{
  void plot(ConstDataPtr, const std::string&) override {}
};
using Plain = TestPlot<0>;
using Preferred = TestPlot<1>;

// Evaluated from left to right, so Base gets Plain before Preferred, and Plain is its default
// until setDefault() is called.
const bool areDeclared = declarePlot<Derived, Plain>() && declarePlot<Base, Plain>() && declarePlot<Base, Preferred>();

PlotManager& manager() { return *Singleton<PlotManager>::getInstance(); }
template<class Plot> std::string nameOf() { return unmangleName(typeid(Plot)); }
template<class D> std::string defaultFor()
{
  return manager().getDefaultDeclarationFor(boost::make_shared<D>())->getClassName();
}
template<class D> size_t countPlotsFor()
{
  PlotManager::Declarations declarations;
  manager().getPlotClassesFor(boost::make_shared<D>(), declarations);
  return declarations.size();
}
}

TEST(PlotManagerTest, prefersThePlotOfTheClosestType)
{
  EXPECT_EQ(nameOf<Plain>(), defaultFor<Base>());
  manager().setDefault<Base, Preferred>();
  EXPECT_EQ(nameOf<Preferred>(), defaultFor<Base>());
  EXPECT_EQ(nameOf<Plain>(), defaultFor<Derived>()) << "whose own plots come before the default of its base";
  EXPECT_EQ(nameOf<Plain>(), defaultFor<MoreDerived>());
  // A type without a declared plot in its ancestry and the root itself fail with different
  // exceptions.
  EXPECT_THROW(defaultFor<Unplotted>(), UnknownTypeException);
  EXPECT_THROW(defaultFor<Data>(), NotFoundException);
}

TEST(PlotManagerTest, offersEachPlotClassOnce)
{
  EXPECT_EQ(2, countPlotsFor<Base>());
  // Derived brings Plain, Base brings Plain again and Preferred: three declarations, but two
  // classes.
  EXPECT_EQ(2, countPlotsFor<MoreDerived>());
  EXPECT_EQ(0, countPlotsFor<Unplotted>());
}

TEST(PlotManagerTest, findsPlotClassesByBothFormsOfTheirNames)
{
  const ConstPlotDeclarationPtr plain = manager().getDeclaration(nameOf<Plain>());
  EXPECT_EQ(plain, manager().getDeclaration(replaceAll(nameOf<Plain>(), "::", ".")));
  EXPECT_THROW(manager().getDeclaration("ImagePlot"), NotFoundException);
}

TEST(TypeHierarchyMapTest, putsLateBasesBetween)
{
  TypeHierarchyMap<Data, int> map;
  map.insert<MoreDerived>(3);
  map.insert<Base>(1);
  map.insert<Derived>(2);
  map.insert<Unplotted>(4);
  // Replaces the 1 of Base, which the walk below shows by looking for 5 first.
  map.insert<Base>(5);
  auto node = map.getRoot();
  // Base and Unplotted; the other two have moved below Base.
  EXPECT_EQ(2, node->getChildren().size());
  for (const int value : {5, 2, 3})
  {
    const auto above = node;
    node = *std::find_if(above->getChildren().begin(), above->getChildren().end(),
                         [&](const auto& child) { return child->value() == value; });
  }
  EXPECT_TRUE(node->getChildren().empty());
  EXPECT_TRUE(map.hasExactNode(boost::make_shared<Derived>()));
  EXPECT_THROW(map.getExactNode(boost::make_shared<DoubleData>()), UnknownTypeException);
}
