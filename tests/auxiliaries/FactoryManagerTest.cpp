/*
 * Checks how classes are registered under names, created from them and traced back to them. The
 * first cases use factory managers of their own, while the last goes through the shared instances
 * that plugin declarations enter. Names and classes have to stay in step in both directions, so
 * most refusals are followed by a look at whether anything was left behind.
 */
#include "auxiliaries/FactoryManager.h"

#include "auxiliaries/DeclarationManagerTemplate.h"
#include "tests/LogRecorder.h"

#include <boost/make_shared.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace shapes
{
struct Shape
{
  // The virtual destructor makes the classes polymorphic, without which typeid would see the
  // static type Shape instead of the actual one.
  virtual ~Shape() = default;
};
struct Circle : Shape
{};
struct Square : Shape
{};
// Derives from a registered class without being registered, to show that a lookup by object wants
// the exact class.
struct Dot : Circle
{};
}

namespace
{
using namespace shapes;
using ShapePtr = boost::shared_ptr<Shape>;
using CirclePtr = boost::shared_ptr<Circle>;
using SquarePtr = boost::shared_ptr<Square>;
using Factories = FactoryManager<ShapePtr>;

// True for exactly the class T: a Dot is not accepted as a Circle.
template<class T> bool isA(const ShapePtr& shape) { return typeid(*shape) == typeid(T); }
}

TEST(FactoryManager, createsObjectsByTheirPresentAndOldNames)
{
  const LogRecorder log;
  Factories factories;
  // An old name may be entered before the type it leads to is known. It is resolved when an object
  // is created.
  factories.addDeprecatedName("shapes.Circle", "Ring");
  // Without a name the type is entered under its qualified class name, with a dot in place of the
  // two colons. The list is sorted by name, so "plane.Square" precedes it.
  factories.registerType<CirclePtr>();
  factories.registerType<SquarePtr>("plane.Square");
  EXPECT_EQ((std::vector<std::string>{"plane.Square", "shapes.Circle"}), factories.listTypes());
  EXPECT_TRUE(isA<Square>(factories.allocate("plane.Square")));
  EXPECT_EQ("plane.Square", factories.getTypeId(ShapePtr(new Square)));
  EXPECT_TRUE(log.warnings().empty());

  EXPECT_TRUE(isA<Circle>(factories.allocate("Ring")));
  // A deprecated type can still be created, but with a warning. Creating it before this call was
  // silent, so the log holds one line for the old name and one for the type.
  factories.markDeprecated<SquarePtr>();
  EXPECT_TRUE(isA<Square>(factories.allocate("plane.Square")));
  EXPECT_EQ(
    (std::vector<std::string>{"Allocating object with deprecated type name \"Ring\". New name is: \"shapes.Circle\".",
                              "Allocating deprecated type \"plane.Square\"."}),
    log.warnings());
}

TEST(FactoryManager, refusesWhatItDoesNotKnowOrKnowsAlready)
{
  Factories factories;
  factories.registerType<CirclePtr>("shapes.Circle");
  EXPECT_THROW(factories.registerType<SquarePtr>("shapes.Circle"), DuplicateNameException);
  // A refused registration must not redirect the class: its objects would be saved under the other's name.
  EXPECT_THROW(factories.getTypeId(ShapePtr(new Square)), UnknownTypeException);
  // The square was refused above, so it is unknown both as a class and under the name it would
  // have had by default.
  EXPECT_THROW(factories.markDeprecated<SquarePtr>(), UnknownTypeException);
  EXPECT_THROW(factories.allocate("shapes.Square"), UnknownTypeException);
  factories.addDeprecatedName("shapes.Circle", "Ring");
  // Repeating the same pair is harmless. Leading the old name to another type is refused, since it
  // could then mean two classes.
  factories.addDeprecatedName("shapes.Circle", "Ring");
  EXPECT_THROW(factories.addDeprecatedName("shapes.Square", "Ring"), DuplicateNameException);
}

TEST(FactoryManager, tellsClassesOfOneNameApart)
{
  Factories factories;
  ShapePtr first, second;
  {
    // The two local classes are different types with the same readable name. The manager must tell
    // them apart by type, as a lookup by readable name would confuse them.
    struct Star : Shape
    {};
    factories.registerType<boost::shared_ptr<Star>>("mine.Star");
    first.reset(new Star);
  }
  {
    struct Star : Shape
    {};
    factories.registerType<boost::shared_ptr<Star>>("yours.Star");
    second.reset(new Star);
  }
  // As in plug-ins that know nothing of each other.
  ASSERT_EQ(unmangleName(typeid(*first)), unmangleName(typeid(*second)));
  EXPECT_EQ("mine.Star", factories.getTypeId(first));
  EXPECT_EQ("yours.Star", factories.getTypeId(second));
}

TEST(PluginDeclaration, entersItsClassIntoBothManagersOrNone)
{
  using Declarations = DeclarationManagerTemplate<ShapePtr>;
  const auto declarations = Singleton<Declarations>::getInstance();
  // The empty first argument lets the class name be derived from the type, and the second is the
  // category.
  const auto circle = boost::make_shared<PluginDeclarationTemplate<ShapePtr, CirclePtr>>("", "round");
  circle->deprecatedName("Ring");
  circle->declare();
  EXPECT_EQ("shapes.Circle", circle->getClassName());
  EXPECT_EQ(circle, declarations->getDeclarationOf(ShapePtr(new Circle)));
  EXPECT_THROW(declarations->getDeclarationOf(ShapePtr(new Dot)), UnknownTypeException);
  EXPECT_EQ(1u, declarations->getCategoryEntries("round").size());

  using SquareDeclaration = PluginDeclarationTemplate<ShapePtr, SquarePtr>;
  // Each of the next declarations clashes in one place: first the class name, then an old name.
  // Neither may leave a trace in one manager when the other refuses.
  const auto takenName = boost::make_shared<SquareDeclaration>("shapes.Circle", "angular");
  EXPECT_THROW(takenName->declare(), DuplicateNameException);
  const auto takenOldName = boost::make_shared<SquareDeclaration>("", "angular");
  takenOldName->deprecatedName("Ring");
  EXPECT_THROW(takenOldName->declare(), DuplicateNameException);
  // The two arguments are swapped, so the class name comes where the category belongs. This is
  // reported instead of opening a category with that name.
  const auto exchanged = boost::make_shared<SquareDeclaration>("angular", "shapes.Square");
  EXPECT_THROW(exchanged->declare(), InvalidNameException);
  // Declaring needs a shared pointer to the declaration itself, which an object outside of one
  // cannot provide.
  EXPECT_THROW(SquareDeclaration("", "angular").declare(), boost::bad_weak_ptr);
  // No attempt has succeeded, so the category must not exist and the factory must not know the
  // square.
  EXPECT_THROW(declarations->getCategoryEntries("angular"), UnknownNameException);
  EXPECT_THROW(Singleton<Factories>::getInstance()->allocate("shapes.Square"), UnknownTypeException);
}
