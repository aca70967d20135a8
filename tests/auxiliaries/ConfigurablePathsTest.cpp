/*
 * Checks the paths that name parameters inside nested objects, such as "child.many[0].width", in
 * both directions: from path to parameter and back. The test objects combine a plain parameter, a
 * parameter that holds an object, a list of objects and a child. Further tests cover clashes of
 * names, messages for wrong paths and the choice of free names.
 */
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/ObjectParameterTemplate.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class Kernel : public Configurable
{
public:
  Kernel() : width(new DoubleParameter(this, "width", 1)) {}
  boost::intrusive_ptr<DoubleParameter> width;
};
using KernelPtr = boost::shared_ptr<Kernel>;

// Runs during static initialization, so the factory knows the type before a test starts.
const bool registered = Singleton<FactoryManager<KernelPtr>>::getInstance()->registerType<KernelPtr>("kernel");

// The members register with the object as they are initialized, so their order here is the order
// in which the parameters are listed.
struct Field : Configurable
{
  boost::intrusive_ptr<DoubleParameter> gain{new DoubleParameter(this, "gain", 1)};
  boost::intrusive_ptr<ObjectParameterTemplate<Kernel>> one{
    new ObjectParameterTemplate<Kernel>(this, "one", boost::make_shared<Kernel>())};
  boost::intrusive_ptr<ObjectListParameterTemplate<Kernel>> many{new ObjectListParameterTemplate<Kernel>(
    this, "many", {boost::make_shared<Kernel>(), boost::make_shared<Kernel>()})};
};

struct FieldWithChild : Field
{
  // The member already exists when the body of the constructor runs, although it is declared
  // below.
  FieldWithChild() { addConfigurableChild("child", child); }
  boost::shared_ptr<Field> child{new Field};
};
}

TEST(ConfigurablePaths, leadToEveryParameterAndBack)
{
  const FieldWithChild field;
  const std::pair<std::string, ParameterPtr> cases[] = {
    {"gain", field.gain},
    {"one.width", field.one->getValue()->width},
    {"many[1].width", field.many->at(1)->width},
    {"child.gain", field.child->gain},
    {"child.one.width", field.child->one->getValue()->width},
    {"child.many[0].width", field.child->many->at(0)->width},
  };
  for (const auto& [path, parameter] : cases)
  {
    EXPECT_EQ(path, field.findParameterPath(parameter));
    EXPECT_EQ(parameter, field.getParameter(path)) << path;
  }
  // The object's own parameters come before those of the child. Elements of a list are entered,
  // but the object in "one" is not: "one.width" is a valid path and yet missing here.
  const std::vector<std::string> all = {
    "gain",       "one",       "many",       "many[0].width",       "many[1].width",
    "child.gain", "child.one", "child.many", "child.many[0].width", "child.many[1].width",
  };
  EXPECT_EQ(all, field.listAllParameters());
  // The search only goes down, and this parameter belongs to the parent.
  EXPECT_THROW(field.child->findParameterPath(field.gain), NotFoundException);
}

TEST(ConfigurablePaths, preferAChildToAParameterOfItsName)
{
  FieldWithChild field;
  // Without a child of this name, the object held by the parameter takes its place.
  EXPECT_EQ(field.one->getValue(), field.getConfigurableChild("one"));
  const auto child = boost::make_shared<Kernel>();
  field.addConfigurableChild("one", child);
  EXPECT_EQ(child, field.getConfigurableChild("one"));
}

TEST(ConfigurablePaths, sayWhichPartLeadsNowhere)
{
  // If the last part of a path is wrong, the message gives the whole path; if an earlier one is,
  // only that part. A list needs an index, and a single object takes none. With two elements,
  // index 2 is just past the end.
  const std::pair<const char*, const char*> cases[] = {
    {"", "Parameter \"\" was not found."},
    {"child.width", "Parameter \"child.width\" was not found."},
    {"gain.width", "Child \"gain\" not found."},
    {"many.width", "Child \"many\" not found."},
    {"one[0].width", "Child \"one[0]\" not found."},
    {"child.grandchild.width", "Child \"grandchild\" not found."},
    {"many[2].width", "Assertion failed: index < this->size()"},
    {"many[x].width", "Could not convert the string \"x\" to the requested type."},
  };
  for (const auto& [path, message] : cases)
    try
    {
      // A new object for each path keeps the cases independent.
      FieldWithChild().getParameter(path);
      ADD_FAILURE() << path;
    }
    catch (const ExceptionBase& error)
    {
      EXPECT_EQ(message, error.getMessage());
    }
}

TEST(ConfigurablePaths, offerAFreeParameterName)
{
  Field field;
  EXPECT_EQ("gain 2", field.getUniqueParameterName("gain"));
  // Takes the name "gain 2", so the next proposal counts on to 3.
  new DoubleParameter(&field, "gain 2", 1);
  EXPECT_EQ("gain 3", field.getUniqueParameterName("gain"));
  // The parameter still exists, but without an owner it no longer occupies its name, so "gain" is
  // free even though "gain 2" is in use.
  field.gain->unsetOwner();
  EXPECT_EQ("gain", field.getUniqueParameterName("gain"));
}
