/*
 * Checks that a group of processing steps survives being written as an XML document and read back,
 * and that whatever the document cannot hold is reported. Most tests build a group by slot names
 * or from JSON, write it into a configuration tree and read that into a second, fresh group. They
 * then compare matrix outputs, a second writing, or single parameters. Other tests record log
 * warnings while writing, ask steps whether they can be exported, or feed hand-written XML to the
 * reader and look at the errors it throws. Each test makes its own groups, so none depends on
 * another.
 */
#include "processing/GroupXMLFileFormatV1.h"

#include "auxiliaries/stringFunctions.h"
#include "auxiliaries/xmlFile.h"
#include "processing/DataConnection.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/OwnedData.h"
#include "processing/ProjectionMappingParameter.h"
#include "processing/exceptions.h"
#include "tests/LogRecorder.h"
#include "tests/processing/StepTester.h"
#include "tests/processing/groups.h"

#include <QTemporaryDir>
#include <boost/property_tree/xml_parser.hpp>
#include <fstream>

using namespace lirka;
using proc::ProjectionMappingParameter;
using test::equalMatrices;

namespace
{
// postConstructor is called once make_shared has returned, so the shared pointer to the group
// already exists by then. Groups in these tests that are not made from JSON start here.
boost::shared_ptr<proc::Group> createArchitecture()
{
  const auto group = boost::make_shared<proc::Group>();
  group->postConstructor();
  return group;
}

/// What an architecture reads from a file with these components and connections.
boost::shared_ptr<proc::Group> import(const std::string& components, const std::string& connections)
{
  // Both arguments are pasted in as raw text, so they must be well-formed XML. Otherwise read_xml
  // throws before the group sees anything.
  std::istringstream text("<DFTArchitecture><Components>" + components + "</Components><Connections>" + connections
                          + "</Connections></DFTArchitecture>");
  aux::ConfigurationNode document;
  read_xml(text, document);
  const auto group = createArchitecture();
  group->readConfigurationXML(document);
  // Reached if reading threw nothing. After collected errors the half-filled group is lost to the
  // caller, which is why readsTheRestOfAFaultyStep does not use this function.
  return group;
}

/// The errors that were collected while the rest was read.
std::string errorsOf(const std::string& components, const std::string& connections)
{
  // An empty result stands for a document read without errors. Exceptions of other types, such as
  // a parser error in the XML text itself, pass through and fail the test.
  try
  {
    import(components, connections);
    return "";
  }
  catch (const proc::ArchitectureLoadingException& error)
  {
    return error.exceptionInfo();
  }
}

// The slot has to provide a matrix: for other data the cast yields a null pointer, which is
// dereferenced at once. The clone gives the caller its own pixels, because copying a cv::Mat would
// share them with the step's output.
cv::Mat outputOf(proc::Group& group, const std::string& element, const std::string& slot)
{
  return boost::dynamic_pointer_cast<const aux::MatData>(
           group.getElementAs<proc::Connectable>(proc::GroupPath(element))->getOutput(slot))
    ->getData()
    .clone();
}

// One dimension with ten samples. Its name, and the one in SUM, are what ENDS refers to, so
// renaming a component means changing ENDS too.
const std::string GAUSS =
  R"(<GaussInput name="input"><Amplitude>2</Amplitude><Centers><CentersElem>4</CentersElem></Centers>)"
  R"(<Sigma><SigmaElem>3</SigmaElem></Sigma><Dimensions><Dimension lower="0" upper="9" size="10"/></Dimensions>)"
  R"(</GaussInput>)";
const std::string ENDS = "<Source>input</Source><Target>sum</Target>";
const std::string SUM = R"(<lirka.processing.steps.Sum name="sum"/>)";
}

// Two routes leave the input: gain, projection and sum lead to the one-dimensional field "line",
// while a single SynapticConnection leads to "plane". The first route has to be folded into one
// connection in the document, the second already is one.
TEST(GroupXMLFileFormatV1, turnsChainsAndSynapticConnectionsIntoConnections)
{
  const auto group = createArchitecture();
  for (const auto& [name, classId] :
       std::map<std::string, std::string>{{"input", "lirka.processing.sources.GaussInput"},
                                          {"gain", "lirka.processing.StaticGain"},
                                          {"projection", "lirka.processing.Projection"},
                                          {"sum", "lirka.processing.steps.Sum"},
                                          {"synapse", "lirka.processing.SynapticConnection"},
                                          {"line", "lirka.dynamics.NeuralField"},
                                          {"plane", "lirka.dynamics.NeuralField"}})
    group->create(classId, name);
  // The projection leaves one dimension, so this field needs one as well.
  group->getElement(proc::GroupPath("line"))->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(1);
  group->getElement(proc::GroupPath("gain"))->getParameterAs<aux::DoubleParameter>("gain factor")->setValue(0.1);
  group->getElement(proc::GroupPath("synapse"))
    ->getParameterAs<aux::DoubleParameter>("static gain.Synapse Weight")
    ->setValue(-4);
  for (const auto& [source, target] :
       std::vector<std::pair<std::string, std::string>>{{"input.Gauss input", "gain.input"},
                                                        {"gain.output", "projection.input"},
                                                        {"projection.output", "sum.terms"},
                                                        {"sum.sum", "line.input"},
                                                        {"input.Gauss input", "synapse.matrix"},
                                                        {"synapse.result", "plane.input"}})
    group->connectSlots(source, target);
  // Input dimension 1 becomes dimension 0 of the output, the only one a one-dimensional result
  // has.
  group->getElement(proc::GroupPath("projection"))
    ->getParameterAs<ProjectionMappingParameter>("dimension mapping")
    ->changeMapping(1, 0);

  // The directory is deleted together with this object, so it has to live until the file has been
  // read for the second time below.
  const QTemporaryDir directory;
  const std::string file = directory.filePath("architecture.xml").toStdString();
  // The tree takes the way through a real file here, so that formatting and parsing are tested
  // along with the conversion.
  aux::ConfigurationNode written, read;
  group->writeConfigurationXML(written);
  aux::writeXmlFile(file, written);
  aux::readXmlFile(file, read);
  const auto imported = createArchitecture();
  // Created after the writing, so that the check below concerns warnings from reading alone.
  const LogRecorder log;
  imported->readConfigurationXML(read);
  EXPECT_EQ("", aux::join(log.warnings(), "\n")); // though people can read the file
  std::ostringstream text;
  text << std::ifstream(file).rdbuf();
  // The component lies two levels below the root, hence four spaces at two per level. The line
  // breaks on both sides make sure that the element has a line to itself.
  EXPECT_NE(std::string::npos, text.str().find("\n    <GaussInput name=\"input\">\n")) << text.str();

  // Seven steps went in and five come back: the input, two fields and one connection per field.
  // Gain, projection and sum are no longer steps of their own, but part of the first connection.
  EXPECT_EQ(5u, imported->findAll<proc::Step>().size());
  EXPECT_TRUE(imported->nameExists(proc::GroupPath("line")));
  for (const auto& [field, original] :
       std::vector<std::pair<std::string, std::string>>{{"line", "sum.sum"}, {"plane", "synapse.result"}})
  {
    // The names of imported connections are not taken for granted. The search starts at the field,
    // whose name is kept, and goes back to whatever feeds its input.
    const auto connections =
      imported->getElementAs<proc::Connectable>(proc::GroupPath(field))->getInputSlot("input")->copyOfDataConnections();
    // Has to stop the test on failure, since front() of an empty list is undefined.
    ASSERT_EQ(1u, connections.size());
    std::string element, slot;
    // Splits "sum.sum" into the element "sum" and its slot "sum". The original output just before
    // the field must match the "result" of the one connection that replaced the route.
    proc::Connectable::parseDataNameNoRole(original, element, slot);
    EXPECT_TRUE(equalMatrices(outputOf(*group, element, slot),
                              outputOf(*imported, connections.front()->getSource()->getParent(), "result"), 1e-5))
      << field;
  }
}

// The field's output returns to its own input through the sum, so there is a loop and no first
// step from which to follow the connections.
TEST(GroupXMLFileFormatV1, bringsBackFieldsThatFeedThemselvesThroughASum)
{
  const auto group = createArchitecture();
  group->create("lirka.dynamics.NeuralField", "field");
  group->create("lirka.processing.steps.Sum", "sum");
  group->connectSlots("field.sigmoided activation", "sum.terms");
  group->connectSlots("sum.sum", "field.input");
  aux::ConfigurationNode written;
  group->writeConfigurationXML(written);
  const auto imported = createArchitecture();
  imported->readConfigurationXML(written);
  aux::ConfigurationNode rewritten;
  imported->writeConfigurationXML(rewritten);
  // Trees are equal if values, names and the order of children agree. Both come from the same
  // writer, so a difference means that reading lost, added or reordered something.
  EXPECT_EQ(written, rewritten);
}

// The same input reaches the field directly and through the sum. Reading must accept both routes
// between the same two ends instead of refusing or merging the second.
TEST(GroupXMLFileFormatV1, bringsBackInputsThatArriveTwice)
{
  const auto group = createArchitecture();
  const auto input = test::addValue(group, "input", 8), sum = test::addSum(group, "sum");
  group->create("lirka.dynamics.NeuralField", "field");
  group->getElement(proc::GroupPath("field"))->getParameter("dimensionality")->setNumber(0);
  test::connect(input, sum);
  group->connectSlots("sum.sum", "field.input");
  group->connectSlots("input.Gauss input", "field.input");
  aux::ConfigurationNode written, rewritten;
  group->writeConfigurationXML(written);
  const auto imported = createArchitecture();
  EXPECT_NO_THROW(imported->readConfigurationXML(written));
  imported->writeConfigurationXML(rewritten);
  EXPECT_EQ(written, rewritten);
}

// A connection that is read back applies its convolution before its projection. A chain in that
// order is written silently, the reverse order must cause a warning.
TEST(GroupXMLFileFormatV1, tellsWhichConvolutionsComeBackBeforeTheirProjection)
{
  const auto group = createArchitecture();
  group->create("lirka.processing.sources.GaussInput", "input");
  group->create("lirka.processing.steps.Convolution", "convolution");
  group->create("lirka.processing.Projection", "projection");
  group->create("lirka.dynamics.NeuralField", "field");
  // Takes slot names in pairs of source and target. The pairs are disconnected again after
  // writing, so the next call finds the same four unconnected steps. Comparing i + 1 with the size
  // avoids size() - 1, which would wrap around for an empty list.
  const auto countWarnings = [&](const std::vector<std::string>& slots) {
    for (size_t i = 0; i + 1 < slots.size(); i += 2)
      group->connectSlots(slots[i], slots[i + 1]);
    // Starts after connecting, so that messages from connectSlots are not counted.
    const LogRecorder log;
    aux::ConfigurationNode written;
    group->writeConfigurationXML(written);
    for (size_t i = 0; i + 1 < slots.size(); i += 2)
      group->disconnectSlots(slots[i], slots[i + 1]);
    const auto warnings = log.warnings();
    return std::count_if(warnings.begin(), warnings.end(),
                         [](const std::string& text) { return text.find("convolves first") != std::string::npos; });
  };
  EXPECT_EQ(0, countWarnings({"input.Gauss input", "convolution.matrix", "convolution.result", "projection.input",
                              "projection.output", "field.input"}));
  EXPECT_EQ(1, countWarnings({"input.Gauss input", "projection.input", "projection.output", "convolution.matrix",
                              "convolution.result", "field.input"}));
}

// Each row holds a step as JSON and the list of settings that the warning must name. An empty list
// means that writing must not warn at all.
TEST(GroupXMLFileFormatV1, tellsWhichSettingsTheDocumentLoses)
{
  // Shared by the field rows that are about something else: a field with default settings already
  // loses its AbsSigmoid, as the row with the empty braces shows.
  const std::string exponential = R"("sigmoid": { "type": "lirka.aux.math.ExpSigmoid" }, "time scale": "70")";
  for (
    const auto& [step, loss] : std::vector<std::pair<std::string, std::string>>{
      {R"("lirka.dynamics.NeuralField": { )" + exponential + " }", ""},
      {R"("lirka.dynamics.NeuralField": { "activation as output": "true", )" + exponential + " }",
       "activation as output (true)"},
      {R"("lirka.dynamics.NeuralField": { "lateral kernels": { "lirka.aux.kernel.Gauss": { "shifts": ["0", "2"] } }, )"
         + exponential + " }",
       "lateral kernels.shifts (2)"},
      {R"("lirka.dynamics.NeuralField": {})", "sigmoid.type (lirka.aux.math.AbsSigmoid)"},
      {R"("lirka.dynamics.HebbianConnection": { "time scale": "70" })",
       "f (source sigmoid).threshold (0.5), g (reward sigmoid).threshold (0.5), "
       "h (target sigmoid).type (lirka.aux.math.LinearTransferFunction), time scale (70)"}})
  {
    const auto group = test::read(R"({ "meta": { "format": "1" }, "steps": { )" + step + " } }");
    const LogRecorder log;
    aux::ConfigurationNode written;
    group->writeConfigurationXML(written);
    const std::string warnings = aux::join(log.warnings(), "\n");
    // Keeps what follows the last ": " of the warnings. Without any warning rfind returns npos,
    // and npos + 2 wraps around to 1; the minimum with size 0 is 0, so substr(0) yields the empty
    // string instead of throwing.
    EXPECT_EQ(loss, warnings.substr(std::min(warnings.size(), warnings.rfind(": ") + 2))) << step;
  }
}

// Some slots have no counterpart in the document: a boost can go to the input of "memory", but not
// to its peak detector. Such connections must be named in a warning, the others must not.
TEST(GroupXMLFileFormatV1, tellsWhichConnectionsTheDocumentLeadsElsewhere)
{
  const auto group = test::read(R"({ "meta": { "format": "1" }, "steps": {
    "lirka.processing.sources.Boost": { "name": "boost" },
    "lirka.dynamics.Preshape": { "name": "memory", "sigmoid": { "type": "lirka.aux.math.ExpSigmoid" } },
    "lirka.dynamics.HebbianConnection": { "name": "synapse", "source dimension": "0", "target dimension": "0" } } })");
  for (const auto& [source, target, isKept] :
       std::vector<std::tuple<std::string, std::string, bool>>{{"boost.boost", "memory.input", true},
                                                               {"boost.boost", "memory.peak detector", false},
                                                               {"synapse.learned output", "memory.input", true},
                                                               {"synapse.weighted input sum", "memory.input", false},
                                                               {"boost.boost", "synapse.reward signal", true}})
  {
    // One connection exists at a time, and the recorder is new in each round, so a warning can be
    // traced to the row being tested.
    group->connectSlots(source, target);
    const LogRecorder log;
    aux::ConfigurationNode written;
    group->writeConfigurationXML(written);
    // The warning has to contain both ends in this form, for example "boost.boost to memory.peak
    // detector".
    const bool isTold = aux::join(log.warnings(), "\n").find(source + " to " + target) != std::string::npos;
    EXPECT_EQ(isKept, !isTold) << source << " to " << target;
    group->disconnectSlots(source, target);
  }
}

// Mapping dimension 0 to "drop" leaves no dimension of the ten samples, so they are added up to a
// single number.
TEST(GroupXMLFileFormatV1, bringsBackProjectionsToANumber)
{
  const auto group =
    import(GAUSS + SUM, R"(<SynapticConnection><DimensionMapping><Map from="0" to="drop"/></DimensionMapping>)" + ENDS
                          + "</SynapticConnection>");
  const cv::Mat sum = outputOf(*group, "sum", "sum");
  // Guards the access to element 0 below, which would be invalid for an empty matrix.
  ASSERT_EQ(1u, sum.total());
  EXPECT_FLOAT_EQ(cv::sum(outputOf(*group, "input", "Gauss input"))[0], sum.at<float>(0));
}

// The input covers dimension 0 of the output. Dimension 1 has no input of its own, so its size of
// 20 cannot be derived from the input and has to come back by other means.
TEST(GroupXMLFileFormatV1, bringsBackRidgesInLargerFields)
{
  const auto group = test::read(R"({ "meta": { "format": "1" }, "steps": {
    "lirka.processing.sources.GaussInput": { "name": "input", "dimensionality": "1", "sizes": ["10"], "centers": ["4"] },
    "lirka.dynamics.NeuralField": { "name": "field", "sizes": ["10", "20"] },
    "lirka.processing.SynapticConnection": { "name": "synapse", "projection": { "enabled": "true",
      "dimension mapping": { "0": "0" }, "output dimensionality": "2", "output dimension sizes": ["10", "20"] } } },
    "connections": [{ "source": "input.Gauss input", "target": "synapse.matrix" },
                    { "source": "synapse.result", "target": "field.input" }] })");
  aux::ConfigurationNode written;
  group->writeConfigurationXML(written);
  const auto imported = createArchitecture();
  imported->readConfigurationXML(written);
  const cv::Mat ridge = outputOf(*group, "synapse", "result");
  // cv::Size takes the width first, so sizes 10 and 20 are 10 rows and 20 columns.
  ASSERT_EQ(cv::Size(20, 10), ridge.size());
  // The name "synapse" does not return with the document; the imported connection is found under
  // "Synaptic Connection".
  EXPECT_TRUE(equalMatrices(ridge, outputOf(*imported, "Synaptic Connection", "result"), 1e-5));
}

TEST(GroupXMLFileFormatV1, bringsBackKernelsWithoutDimensions)
{
  const auto group = test::read(
    R"({ "meta": { "format": "1" }, "steps": { "lirka.dynamics.NeuralField": { "name": "node", "dimensionality": "0",
         "lateral kernels": { "lirka.aux.kernel.Gauss": { "dimensionality": "0", "amplitude": "7" } } } } })");
  aux::ConfigurationNode written, stored;
  group->writeConfigurationXML(written);
  const auto imported = createArchitecture();
  imported->readConfigurationXML(written);
  // The index picks the first kernel of the list. writeToNode puts the value into a child node,
  // whose text is compared below.
  imported->getElement(proc::GroupPath("node"))->getParameter("lateral kernels[0].amplitude")->writeToNode(stored);
  EXPECT_EQ("7", stored.front().second.data());
}

// The assertions build on each other: every connection made here stays and changes the answer to
// the next question, so their order matters.
TEST(GroupXMLFileFormatV1, exportsNoChainThatWouldNotFitIntoOneConnection)
{
  const auto group = createArchitecture();
  for (const char* name : {"first", "second"})
    group->create("lirka.processing.StaticGain", name);
  const auto first = group->getElementAs<proc::Step>(proc::GroupPath("first"));
  // Read after refusals only. When a step can be exported, the text is not looked at.
  std::string reason;
  EXPECT_FALSE(first->isXMLExportable(reason));
  EXPECT_EQ("Without an incoming connection, this step cannot be chained to a SynapticConnection.", reason);
  group->create("lirka.processing.sources.GaussInput", "input");
  group->connectSlots("input.Gauss input", "first.input");
  EXPECT_TRUE(first->isXMLExportable(reason));
  // Two gains in a row are refused, although "first" alone was accepted just before.
  group->connectSlots("first.output", "second.input");
  EXPECT_FALSE(first->isXMLExportable(reason));
  EXPECT_EQ("Cannot export chain of steps as SynapticConnection. Do you have more than one of the same type of step in "
            "the chain?",
            reason);
  group->create("lirka.processing.steps.NeuralCoordinateTransform", "transform");
  const auto transform = group->getElementAs<proc::Step>(proc::GroupPath("transform"));
  EXPECT_FALSE(transform->isXMLExportable());
  group->connectSlots("input.Gauss input", "transform.matrix");
  EXPECT_TRUE(transform->isXMLExportable());
}

// In the document a connection ends at a component. Both kinds of connection may therefore lead
// straight to a field, but not to a gain that is itself part of a connection.
TEST(GroupXMLFileFormatV1, exportsNoConnectionThatLeadsToAnother)
{
  for (const auto& [classId, output] : std::map<std::string, std::string>{
         {"lirka.dynamics.HebbianConnection", "learned output"}, {"lirka.processing.SynapticConnection", "result"}})
  {
    const auto group = createArchitecture();
    group->create(classId, "connection");
    group->create("lirka.processing.StaticGain", "gain");
    group->create("lirka.dynamics.NeuralField", "field");
    const auto connection = group->getElementAs<proc::Step>(proc::GroupPath("connection"));
    group->connectSlots("connection." + output, "field.input");
    EXPECT_TRUE(connection->isXMLExportable()) << classId;
    // Removes the direct route, so that the way through the gain is the only one left when the
    // step is asked again.
    group->disconnectSlots("connection." + output, "field.input");
    group->connectSlots("connection." + output, "gain.input");
    group->connectSlots("gain.output", "field.input");
    std::string reason;
    EXPECT_FALSE(connection->isXMLExportable(reason)) << classId << " would lead to a step that the file lacks.";
    EXPECT_NE(std::string::npos, reason.find("\"gain\"")) << reason;
  }
}

// One broken component or connection must not keep the reader from going on; the errors are
// collected and thrown together at the end.
TEST(GroupXMLFileFormatV1, readsTheRestOfAFaultyDocument)
{
  const auto connect = [](const std::string& content) {
    return "<SynapticConnection>" + ENDS + content + "</SynapticConnection>";
  };
  // The rows with an empty error must load cleanly. XML comments matter there because read_xml
  // keeps them as child nodes, which the reader has to skip. The blank in "<Dimension " keeps
  // replaceAll away from the enclosing Dimensions element. In the last row the input has one
  // dimension, so 7 is out of range.
  const struct
  {
    std::string components;
    std::string connections;
    const char* error;
  } rows[] = {
    {GAUSS + SUM, connect("<ScalarWeight>3</ScalarWeight>"), ""},
    {GAUSS + "<!-- a note -->" + SUM, "<!-- a note -->" + connect(""), ""},
    {aux::replaceAll(GAUSS, "<Dimension ", "<!-- a note --><Dimension ") + SUM, connect(""), ""},
    {GAUSS + SUM + R"(<Unknown name="x"/>)", connect(""), "Unknown"},
    {GAUSS + SUM, connect("<KernelWeights/>"),
     "Exception occurred while connecting \"input\" to \"sum\": No such node"},
    {GAUSS + SUM, connect("<ScalarWeight>much</ScalarWeight>"), "connecting \"input\" to \"sum\": conversion of data"},
    {GAUSS + "<Field/>" + SUM, connect(""), "Could not read \"\" (Field)"},
    {GAUSS, connect(""), "connecting \"input\" to \"sum\""},
    {GAUSS + SUM, connect(R"(<DimensionMapping><Map from="7" to="0"/></DimensionMapping>)"), "input dimension"},
  };
  for (const auto& row : rows)
  {
    const std::string errors = errorsOf(row.components, row.connections);
    // Searching for an empty text always succeeds, so for the rows without an error it is the next
    // line that decides.
    EXPECT_NE(std::string::npos, errors.find(row.error)) << errors;
    EXPECT_EQ(*row.error == 0, errors.empty()) << errors;
  }
  // A tree without the root element is no document with faults to collect, but a failed assertion.
  EXPECT_THROW(createArchitecture()->readConfigurationXML(aux::ConfigurationNode()), aux::FailedAssertionException);
}

// Each component fails to load completely, yet holds one readable setting. That setting must have
// reached the step despite the exception.
TEST(GroupXMLFileFormatV1, readsTheRestOfAFaultyStep)
{
  const std::string size = R"(<Dimension lower="0" upper="9" size="10"/>)";
  // A fragment whose start and end tags are completed by the rows: "<Activation" before it and
  // "ActivationFunction>" after it yield a whole ActivationFunction element, and "Target" works
  // alike.
  const std::string function = R"(Function type="ExpSigmoid"><Beta>7</Beta></)";
  const struct
  {
    std::string component;
    const char* parameter;
    const char* value;
  } rows[] = {
    {R"(<GaussInput name="step"><Centers><CentersElem>left</CentersElem></Centers><Dimensions>)" + size
       + "</Dimensions></GaussInput>",
     "dimensionality", "1"},
    {R"(<Preshape name="step"><Activation)" + function + "ActivationFunction></Preshape>", "sigmoid.beta", "7"},
    {R"(<HebbianConnection name="step"><WeightCenters><WeightCentersElem>left</WeightCentersElem></WeightCenters>)"
     "<SourceDimensions/><TargetDimensions>"
       + size + "</TargetDimensions></HebbianConnection>",
     "target dimension", "1"},
    {R"(<HebbianConnection name="step"><Target)" + function + "TargetFunction></HebbianConnection>",
     "h (target sigmoid).beta", "7"},
  };
  for (const auto& [component, parameter, value] : rows)
  {
    std::istringstream text("<DFTArchitecture><Components>" + component + "</Components></DFTArchitecture>");
    aux::ConfigurationNode document;
    read_xml(text, document);
    // Declared outside the call that throws, so that the partly loaded step can still be examined
    // afterwards.
    const auto group = createArchitecture();
    EXPECT_THROW(group->readConfigurationXML(document), proc::ArchitectureLoadingException) << component;
    aux::ConfigurationNode written;
    group->getElement(proc::GroupPath("step"))->getParameter(parameter)->writeToNode(written);
    EXPECT_EQ(value, written.front().second.data()) << component;
  }
}
