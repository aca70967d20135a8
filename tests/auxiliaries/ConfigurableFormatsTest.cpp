/*
 * Checks how a configurable object is written to and read from XML, the old text format and
 * separated values. The test object has a number and a text, and some tests add a child or a list.
 * All files lie in a temporary directory that goes away with the fixture.
 */
#include "auxiliaries/Configurable.h"
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/xmlFile.h"
#include "tests/LogRecorder.h"

#include <QDir>
#include <QTemporaryDir>
#include <boost/property_tree/ini_parser.hpp>
#include <boost/property_tree/xml_parser.hpp>
#include <fstream>
#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
class Gain : public Configurable
{
public:
  Gain() : factor(new DoubleParameter(this, "gain factor", 1)), note(new StringParameter(this, "note", "none"))
  {
    factor->addDeprecatedName("old factor");
  }
  // Makes the protected list of the base class available to the tests.
  void exportForXML(const std::vector<std::string>& names) { mXMLExportNames = names; }

  boost::intrusive_ptr<DoubleParameter> factor;
  boost::intrusive_ptr<StringParameter> note;
};

class ConfigurableFormats : public testing::Test
{
protected:
  std::string nameOf(const std::string& file) const { return directory.path().toStdString() + "/" + file; }
  // Each call replaces the same file.
  void write(const std::string& text) const { std::ofstream(nameOf("old.cfg")) << text; }
  static std::string contentOf(const std::string& file)
  {
    std::ostringstream content;
    content << std::ifstream(file).rdbuf();
    return content.str();
  }

  QTemporaryDir directory;
  const boost::shared_ptr<Gain> gain{new Gain};
};
}

TEST_F(ConfigurableFormats, holdOnlyListedNamesInXML)
{
  const auto child = boost::make_shared<Gain>();
  gain->addConfigurableChild("gain factor", child); // has the name of a parameter, but not its key
  child->exportForXML({"note"});
  child->note->setValue("inner");
  gain->factor->setValue(3);

  ConfigurationNode nothing, everything;
  // The parent lists no names, so with false it writes nothing, not even the child. With true it
  // writes its own parameters, while the child, which does have a list, writes only its note.
  gain->writeConfigurationXML(nothing, false);
  EXPECT_TRUE(nothing.empty());
  gain->writeConfigurationXML(everything, true);
  // The parameter's key has no space and a capital letter, which keeps it apart from the child
  // "gain factor".
  EXPECT_EQ("3", everything.get<std::string>("GainFactor"));
  EXPECT_EQ(1u, everything.get_child("gain factor").size());

  child->note->makeDefault();
  gain->factor->setValue(4);
  // The parent still lists nothing and so ignores the 3 in the tree, but the child is read. Only
  // after the name is listed does the same tree change the factor.
  gain->readConfigurationXML(everything);
  EXPECT_EQ(4, gain->factor->getValue());
  EXPECT_EQ("inner", child->note->getValue());
  gain->exportForXML({"gain factor"});
  gain->readConfigurationXML(everything);
  EXPECT_EQ(3, gain->factor->getValue());
}

TEST_F(ConfigurableFormats, readAllOfXMLButTheBadEntries)
{
  gain->exportForXML({"gain factor", "note"});
  // A parameter without a default must be present. It is listed before the note, yet the note is
  // read before the exception leaves.
  gain->factor->setHasDefault(false);
  ConfigurationNode node;
  node.put("Note", "read");
  EXPECT_THROW(gain->readConfigurationXML(node), ParameterNotFoundException);
  EXPECT_EQ("read", gain->note->getValue());
}

TEST_F(ConfigurableFormats, refuseXMLThatWouldOverflowTheStack)
{
  const auto nested = [](size_t depth) {
    std::string text;
    // The attribute, the comment and the CDATA section hold text that looks like tags, and the
    // last tag closes itself. If these counted as levels, a depth of 900 would come out several
    // times too high.
    for (const char* tag : {"<a b='/>'><!-- <a> --><![CDATA[<a>]]><c/>", "</a>"})
      for (size_t i = 0; i < depth; ++i)
        text += tag;
    return "<?xml version=\"1.0\"?>\n" + text;
  };
  ConfigurationNode tree;
  write(nested(900));
  readXmlFile(nameOf("old.cfg"), tree);
  EXPECT_EQ(1u, tree.count("a"));
  // Such a depth has to end in an exception before the recursive parser exhausts the stack.
  write(nested(100000));
  EXPECT_THROW(readXmlFile(nameOf("old.cfg"), tree), boost::property_tree::xml_parser_error);
}

TEST_F(ConfigurableFormats, findOldNamesInXML)
{
  gain->exportForXML({"gain factor"});
  ConfigurationNode node;
  // The tree holds the old name as it was declared. It is accepted with one warning.
  node.put("old factor", 5);
  const LogRecorder log;
  gain->readConfigurationXML(node);
  EXPECT_EQ(5, gain->factor->getValue());
  EXPECT_EQ(1u, log.warnings().size());
  gain->factor->setHasDefault(false);
  EXPECT_THROW(gain->readConfigurationXML(ConfigurationNode()), ParameterNotFoundException);
}

TEST_F(ConfigurableFormats, readOldFilesWithCommentsAndQuotes)
{
  // Comments may span lines or precede an entry, and a semicolon within quotes does not end the
  // value.
  write("/* first\n comment */\ngain factor = 5;\n/* second */ note = \"a; b\";\n");
  gain->readOldConfig(nameOf("old.cfg"));
  EXPECT_EQ(5, gain->factor->getValue());
  EXPECT_EQ("a; b", gain->note->getValue());
  // An empty value is a value: it replaces the text instead of leaving "a; b".
  write("note=;\n");
  gain->readOldConfig(nameOf("old.cfg"));
  EXPECT_EQ("", gain->note->getValue());
  EXPECT_THROW(gain->readOldConfig(nameOf("missing.cfg")), FileNotFoundException);
}

TEST_F(ConfigurableFormats, writeOldFilesWholeOrNotAtAll)
{
  // Neither directory exists yet; writing creates them.
  const std::string file = nameOf("new/directory/old.cfg");
  gain->writeOldConfig(file);
  EXPECT_EQ("gain factor=1;\nnote=none;\n", contentOf(file));
  // The old format has no form for a list, so the next attempt must fail.
  new DoubleVectorParameter(gain.get(), "sizes", 2, 1);
  try
  {
    gain->writeOldConfig(file);
    FAIL() << "wrote a list";
  }
  catch (const boost::property_tree::ini_parser_error& error)
  {
    EXPECT_EQ(file, error.filename());
  }
  // The failed attempt leaves the former content in place and, as the count shows, no further file
  // beside it, not even a hidden one.
  EXPECT_EQ("gain factor=1;\nnote=none;\n", contentOf(file));
  EXPECT_EQ(1, QDir(QString::fromStdString(nameOf("new/directory"))).entryList(QDir::Files | QDir::Hidden).size());
}

TEST_F(ConfigurableFormats, writeValuesSeparated)
{
  new UIntVectorParameter(gain.get(), "size", {2, 3});
  gain->addConfigurableChild("child", boost::make_shared<Gain>());
  gain->writeCsv(nameOf("gain.csv"), ',');
  // A list takes one column for each element. The child's name has a line of its own before its
  // parameters, and the parent's empty name makes the first line blank.
  EXPECT_EQ("\ngain factor,1\nnote,none\nsize,2,3\nchild,\ngain factor,1\nnote,none\n\n\n",
            contentOf(nameOf("gain.csv")));
  const LogRecorder log;
  // Does not create the directory, unlike writeOldConfig(), and warns instead of throwing.
  gain->writeCsv(nameOf("missing/gain.csv"), ',');
  EXPECT_EQ(2u, log.warnings().size());
}
