#include "auxiliaries/Configurable.h"

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/Path.h"

#include <QTemporaryDir>
#include <boost/property_tree/json_parser.hpp>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class Gain : public Configurable
{
public:
  Gain() : factor(new DoubleParameter(this, "gain factor", 1, 0, 10)), name(new StringParameter(this, "name", "none"))
  {
    factor->addDeprecatedName("amplification");
  }
  boost::intrusive_ptr<DoubleParameter> factor;
  boost::intrusive_ptr<StringParameter> name;
};
}

TEST(Configurable, comesBackFromItsFileWithItsChildren)
{
  QTemporaryDir directory;
  const Path file = directory.path().toStdString() + "/new/gain.json";
  const auto written = boost::make_shared<Gain>();
  const auto child = boost::make_shared<Gain>();
  written->addConfigurableChild("a.b", child);
  written->addConfigurableChild("name", boost::make_shared<Gain>()); // shares its name with a parameter
  written->factor->setValue(0.1);
  child->factor->setValue(7);
  written->writeJson(file);
  EXPECT_FALSE(child->factor->isChanged());

  const auto read = boost::make_shared<Gain>();
  read->addConfigurableChild("a.b", boost::make_shared<Gain>());
  read->addConfigurableChild("name", boost::make_shared<Gain>());
  read->readJson(file);
  EXPECT_EQ(0.1, read->factor->getValue());
  EXPECT_EQ("none", read->name->getValue());
  EXPECT_EQ(7, boost::static_pointer_cast<Gain>(read->configurableChildren().at("a.b"))->factor->getValue());
}

TEST(Configurable, keepsTheFileWhenATreeCannotBeWritten)
{
  QTemporaryDir directory;
  const Path file = directory.path().toStdString() + "/gain.json";
  class Unwritable : public Gain
  {
    void writeConfiguration(ConfigurationNode& node) const override
    {
      Gain::writeConfiguration(node);
      node.data() = "data beside children";
    }
  };
  boost::make_shared<Gain>()->writeJson(file);
  const auto unwritable = boost::make_shared<Unwritable>();
  EXPECT_THROW(unwritable->writeJson(file), boost::property_tree::json_parser_error);
  EXPECT_TRUE(unwritable->factor->isChanged());
  EXPECT_EQ(1u, Path(directory.path().toStdString()).listFiles().size());
  EXPECT_NO_THROW(boost::make_shared<Gain>()->readJson(file));
}
