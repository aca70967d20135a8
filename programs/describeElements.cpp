// Writes a page about all elements that architecture files can name.
#include "auxiliaries/Configurable.h"
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/ObjectListParameter.h"
#include "auxiliaries/ObjectParameter.h"
#include "auxiliaries/PathParameter.h"
#include "auxiliaries/UnitParameterTemplate.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/jsonFile.h"
#include "devices/ComponentSlot.h"
#include "devices/Robot.h"
#include "devices/RobotManager.h"
#include "processing/Connectable.h"
#include "processing/DataRole.h"
#include "processing/ElementDeclaration.h"
#include "processing/ExternalData.h"
#include "processing/Step.h"
#include "processing/steps/RobotStep.h"

#include <QApplication>
#include <boost/property_tree/json_parser.hpp>
#include <charconv>
#include <iostream>

using namespace lirka;

namespace
{
const char* const INTRODUCTION = R"(# Elements

What architecture files can name: elements and the objects that their parameters hold, in alphabetical order. Parameters
stand with their defaults, as a file holds them. A dot in a name stands for an object within the object;
[architecture-files.md](architecture-files.md#objects) shows how files write that.

Looped steps compute in each cycle of the trigger that lists them among its `"listeners"`, or else of the "default thread";
all others compute when their inputs have. A `BufferReader` makes an output of a buffer.

A program writes this page from what the elements say of themselves: `build/release/bin/describeElements docs/elements.md`
)";

/// By their titles. Those about objects join when a parameter is described that can hold these.
using Sections = std::map<std::string, std::string>;

std::string asCode(const std::string& text) { return "`" + text + "`"; }

/// Files hold all digits of a number; people want those that matter.
std::string shortened(const std::string& text)
{
  // Short texts stay as they are, and so does whatever is not a number up to its very end.
  // "0.10000000000000001" is long enough, is read as a double, and comes back as "0.1", the
  // shortest text that gives the same double.
  double number = 0;
  const char* const end = text.data() + text.size();
  if (text.size() < 16 || std::from_chars(text.data(), end, number).ptr != end)
    return text;
  // The shortest form of a double takes at most 24 characters, so this cannot overflow.
  char digits[32];
  return {digits, std::to_chars(digits, digits + sizeof digits, number).ptr};
}

void shortenNumbers(aux::ConfigurationNode& node)
{
  node.data() = shortened(node.data());
  for (auto& entry : node)
    shortenNumbers(entry.second);
}

template<class T> double numberOf(const T& value)
{
  // Chosen at compile time, since plain numbers have no value() to call.
  if constexpr (std::is_arithmetic_v<T>)
    return value;
  else
    return value.value();
}

// Empty for a parameter of another type than P, so that limitsOfAny() can try one type after the
// other and join the results.
template<class P> std::string limitsOf(const aux::Parameter& parameter)
{
  const auto* number = dynamic_cast<const P*>(&parameter);
  if (!number)
    return "";
  const auto lowest = number->getLowerLimit(), highest = number->getUpperLimit();
  using Limits = aux::NumericLimits<std::remove_const_t<decltype(lowest)>>;
  // The smallest positive normal double. As a lower limit it is written as "above 0", and its
  // negative as an upper limit as "below 0".
  constexpr double nearlyZero = std::numeric_limits<double>::min();
  std::string text;
  // A limit at the end of the type's own range does not restrict anything and is left out. An
  // integer from 1 to 10 gives ", at least 1, at most 10".
  if (Limits::lowest() < lowest)
    text += numberOf(lowest) == nearlyZero ? ", above 0" : ", at least " + shortened(aux::valueToText(lowest));
  if (highest < Limits::highest())
    text += numberOf(highest) == -nearlyZero ? ", below 0" : ", at most " + shortened(aux::valueToText(highest));
  return text;
}

template<class... T> std::string limitsOfAny(const aux::Parameter& parameter)
{
  return ((limitsOf<aux::NumericParameter<T>>(parameter) + limitsOf<aux::NumericVectorParameter<T>>(parameter)) + ...);
}

std::string choicesOf(const aux::Parameter& parameter)
{
  const auto* choice = dynamic_cast<const aux::EnumParameter*>(&parameter);
  std::string text;
  // Goes through an empty list when the parameter is no choice. Enabled values a and b give ", one
  // of `a`, `b`", while disabled ones are left out.
  for (const aux::Enum& value : choice ? choice->getEnumDeclaration()->list() : std::vector<aux::Enum>())
    if (choice->isEnabled(value.id()))
      text += (text.empty() ? ", one of " : ", ") + asCode(value.name());
  return text;
}

/// What stands behind the parameter's name in a file.
std::string valueInFile(const aux::Parameter& parameter)
{
  if (const auto* path = dynamic_cast<const aux::PathParameter*>(&parameter))
    return "the path " + asCode(path->getPath(true)); // A file would hold the folder in which this program runs.
  aux::ConfigurationNode node;
  parameter.writeToNode(node);
  shortenNumbers(node);
  std::ostringstream text;
  write_json(text, node, false);
  const std::string object = text.str();
  // The node is written as an object with the parameter's name as its key. Of {"gain":"2"}, what
  // stands between the first colon after a quote and the last brace remains: "2" with its quotes.
  // Searching for the brace from the end also drops the line break behind it.
  const size_t start = object.find("\":") + 2;
  return asCode(object.substr(start, object.rfind('}') - start));
}

std::string describeParameters(const aux::Configurable& owner, Sections& sections);

void describeObject(const std::string& type, const aux::Configurable& object, Sections& sections)
{
  // Several parameters may hold objects of the same type, which needs just one section.
  if (sections.count(type))
    return;
  const std::string text = describeParameters(object, sections);
  sections[type] = text.empty() ? "It has no parameters.\n" : text;
}

/// Classes of one kind share a namespace. Naming that leaves the line as it is when another one joins them.
std::string familyOf(const std::vector<std::string>& types)
{
  // Looks at the first type only, so the list must not be empty: "a.b.C" gives `a.b.*`.
  return asCode(types.front().substr(0, types.front().rfind('.')) + ".*");
}

using Described = std::vector<std::pair<std::string, aux::ParameterPtr>>;

void listParameters(const aux::Configurable& owner, const std::string& prefix, Described& parameters)
{
  for (const aux::ParameterPtr& parameter : aux::Configurable::Parameters(owner.getParameters()))
    if (parameter->getName() != "name")
      parameters.emplace_back(prefix + parameter->getName(), parameter);
  // Goes down to any depth: "gain" of a child "filter" is listed as "filter.gain", and a child
  // within that adds another name and dot.
  for (const auto& [name, child] : owner.configurableChildren())
    listParameters(*child, prefix + name + ".", parameters);
}

// Returns texts instead of parameters, so that they can still be compared after another object has
// taken the place of this one.
std::map<std::string, std::string> valuesOf(const aux::ObjectParameter& parameter)
{
  Described parameters;
  listParameters(*parameter.getSingleConfigurableChild(), "", parameters);
  std::map<std::string, std::string> values;
  for (const auto& [name, value] : parameters)
    values[name] = valueInFile(*value);
  return values;
}

/// The object that an element begins with may have other values than one that a file names only by its class.
std::string describeOwnValues(aux::ObjectParameter& parameter)
{
  // Must be read before the next line, which sets the same type again to get an object with the
  // values of its class.
  const auto own = valuesOf(parameter);
  parameter.setType(parameter.getTypeId());
  std::string text;
  for (const auto& [name, value] : valuesOf(parameter))
    if (own.at(name) != value)
      text += (text.empty() ? " with " : " and ") + asCode(name) + " " + own.at(name);
  return text;
}

std::string describeObject(aux::ObjectParameter& parameter)
{
  std::vector<std::string> types;
  parameter.listTypes(types);
  return asCode(parameter.getTypeId()) + describeOwnValues(parameter) + ", one of " + familyOf(types);
}

std::string describeObjects(aux::ObjectListParameter& parameter)
{
  std::vector<std::string> present, allowed, types;
  for (size_t i = 0; i < parameter.size(); ++i)
    present.push_back(asCode(parameter.getTypeOfObject(parameter.getConfigurableChild(i))));
  parameter.listTypes(allowed);
  // Lifts the restriction, so that the next call lists the types without it. This must come after
  // the allowed ones were listed. If both lists are equal, there was no restriction, and the name
  // of the family will do; otherwise each allowed type is named. The restriction stays lifted when
  // describeTypes() lists the types later.
  parameter.setAllowedTypes({});
  parameter.listTypes(types);
  return "a list that holds " + (present.empty() ? "nothing" : aux::join(present, ", ")) + ", any of "
         + (allowed == types ? familyOf(types) : asCode(aux::join(allowed, "`, `")));
}

// Changes parameters that hold objects: one object is replaced by a new one of its type, and a
// list loses its restriction. Whoever needs their former state must read it before.
std::string describe(aux::Parameter& parameter)
{
  if (auto* object = dynamic_cast<aux::ObjectParameter*>(&parameter))
    return describeObject(*object);
  if (auto* objects = dynamic_cast<aux::ObjectListParameter*>(&parameter))
    return describeObjects(*objects);
  return valueInFile(parameter) + choicesOf(parameter)
         + limitsOfAny<double, unsigned int, int, unit::Time, unit::Length, unit::Velocity, unit::Acceleration,
                       unit::PlaneAngle, unit::AngularVelocity, unit::Frequency>(parameter);
}

void describeTypes(aux::Parameter& parameter, Sections& sections)
{
  std::vector<std::string> types;
  if (auto* object = dynamic_cast<aux::ObjectParameter*>(&parameter))
  {
    object->listTypes(types);
    for (const std::string& type : types)
    {
      // Replaces the object by one of each type in turn, so the parameter ends up with the last of
      // them.
      object->setType(type);
      describeObject(type, *object->getSingleConfigurableChild(), sections);
    }
  }
  if (auto* objects = dynamic_cast<aux::ObjectListParameter*>(&parameter))
  {
    objects->listTypes(types);
    for (const std::string& type : types)
    {
      // Appends, so the new object is the last child, whatever the list held at the start.
      objects->pushBack(type);
      describeObject(type, *objects->getConfigurableChild(objects->size() - 1), sections);
    }
  }
}

std::string describeParameters(const aux::Configurable& owner, Sections& sections)
{
  // Collected before describe() replaces any objects, so the list refers to the parameters of
  // those that the element began with.
  Described parameters;
  listParameters(owner, "", parameters);
  std::string text;
  for (const auto& [name, parameter] : parameters)
    text += "- parameter " + asCode(name) + ": " + describe(*parameter)
            + (parameter->getHasDefault() ? "\n" : ", must stand in the file\n");
  // Only now, since other parameters may follow the objects that are tried here.
  for (const auto& entry : parameters)
    describeTypes(*entry.second, sections);
  return text;
}

std::vector<std::string> listSlots(const proc::Connectable& element)
{
  // The map is sorted by the numbers of the roles, so the lines follow these and not the order
  // written here.
  const std::map<unsigned int, std::string> roles = {
    {proc::DataRole::INPUT, "input"}, {proc::DataRole::OUTPUT, "output"}, {proc::DataRole::BUFFER, "buffer"}};
  std::vector<std::string> lines;
  for (const auto& [role, word] : roles)
    if (element.hasSlotForRole(role))
      for (const proc::DataSlotPtr& slot : element.getOrderedDataSlots(role))
      {
        // Null for slots of another class, which then get neither of the two remarks.
        const auto* input = dynamic_cast<const proc::ExternalData*>(slot.get());
        lines.push_back("- " + word + " " + asCode(slot->getName()));
        lines.back() += input && input->isCollection() ? ", takes several" : "";
        lines.back() += input && !slot->isMandatory() ? ", may stay unconnected" : "";
      }
  return lines;
}

/// Those of the robots that come with the system.
std::vector<std::string> listComponents()
{
  const auto manager = dev::robotManager();
  std::vector<std::string> components;
  for (const std::string& kind : manager->getRobotTemplateNames())
  {
    // The first configuration stands for the whole kind of robot, so each kind must have at least
    // one.
    const dev::RobotManager::Template& files = manager->getTemplate(kind);
    const std::string robot = manager->getNewRobotName();
    manager->addRobotName(robot);
    manager->loadRobotConfiguration(robot, files.getConfiguration(files.getConfigurationNames().front()));
    for (const std::string& slot : manager->getRobot(robot)->listComponentSlots())
      if (manager->getRobot(robot)->getComponentSlot(slot)->hasComponent())
        components.push_back(robot + "." + slot);
  }
  return components;
}

proc::ElementPtr create(const std::string& type)
{
  const proc::ElementPtr element = aux::Singleton<proc::ElementFactory>::getInstance()->allocate(type);
  element->postConstructor();
  return element;
}

/// Steps of robots have most slots only while a component is chosen that fits them.
std::vector<std::string> listSlotsWithComponents(const std::string& type)
{
  // Loading the robots happens once, at the first call, although this runs for each type of robot
  // step.
  static const std::vector<std::string> components = listComponents();
  std::vector<std::string> lines;
  for (const std::string& component : components)
  {
    // A new step for each component, so that no slots are left from the one before. Each of these
    // steps must have a "component" parameter of the class below.
    const proc::ElementPtr step = create(type);
    boost::dynamic_pointer_cast<dev::ComponentParameter>(step->getParameter("component"))->setValue(component);
    for (const std::string& line : listSlots(dynamic_cast<const proc::Connectable&>(*step)))
      if (std::find(lines.begin(), lines.end(), line) == lines.end())
        lines.push_back(line);
  }
  // Components add their new lines one after another, which mixes inputs with the rest. This moves
  // the inputs to the front and otherwise keeps the order: output a, input b, output c become
  // input b, output a, output c.
  std::stable_partition(lines.begin(), lines.end(),
                        [](const std::string& line) { return line.rfind("- input", 0) == 0; });
  return lines;
}

std::string describeSlots(const std::string& type, const proc::Connectable& element)
{
  std::vector<std::string> lines = listSlots(element);
  if (dynamic_cast<const proc::steps::RobotStep*>(&element))
  {
    // Afterwards lasting holds the slots of a step without a chosen component, and lines those
    // found with any of the components. A line that is only among the latter depends on the
    // component and is marked.
    const std::vector<std::string> lasting = std::exchange(lines, listSlotsWithComponents(type));
    for (std::string& line : lines)
      if (std::find(lasting.begin(), lasting.end(), line) == lasting.end())
        line += ", if the component has it";
  }
  return lines.empty() ? "" : aux::join(lines, "\n") + "\n";
}

/// Some elements begin with other values than those that they get from a file without their parameters.
void leaveOutParameters(aux::Configurable& element)
try
{
  element.readConfiguration({});
}
catch (const aux::ParameterNotFoundException&) // Files must hold this one; all others have been read.
{}

void describe(const proc::ElementDeclarationManager::DeclarationPtr& declaration, Sections& sections)
{
  const std::string type = declaration->getClassName();
  const proc::ElementPtr element = create(type);
  // Comes before everything is described, so that the page shows the values that a file without
  // parameters leads to.
  leaveOutParameters(*element);
  std::string text = declaration->getCategory() + ": " + declaration->getDescription() + "\n";
  // Groups are deprecated without a reason, which only keeps them out of the list of steps.
  if (const std::string& reason = declaration->getDeprecationDescription(); !reason.empty())
    text += "- deprecated: " + reason + "\n";
  if (const auto step = boost::dynamic_pointer_cast<const proc::Step>(element); step && step->isLooped())
    text += "- looped\n";
  // Slots are listed before the parameters, because describing those tries other objects in the
  // element.
  if (const auto connectable = boost::dynamic_pointer_cast<const proc::Connectable>(element))
    text += describeSlots(type, *connectable);
  // Describing the parameters adds sections for their objects on the way. That does not disturb
  // this one, since references into a map stay valid when entries are added.
  sections[type] = text + describeParameters(*element, sections);
}

void writePage(std::ostream& page)
{
  // Filled completely before anything is written, as each element can add sections that belong
  // further up. The map then yields them in alphabetical order.
  Sections sections;
  for (const auto& declaration : aux::Singleton<proc::ElementDeclarationManager>::getInstance()->getDeclarations())
    describe(declaration, sections);
  page << INTRODUCTION;
  // A last line that no other section has, and no empty ones, let git merge sections as a whole.
  for (const auto& [title, text] : sections)
    page << "\n## " << title << "\n" << text << "<!-- " << title << " -->\n";
}
}

int main(int argc, char** argv)
{
  // Must be set before the application is constructed, which picks its platform then. This one
  // needs no display.
  qputenv("QT_QPA_PLATFORM", "offscreen");
  const QApplication application(argc, argv);
  if (argc != 2)
  {
    std::cerr << "Give the name of the file to write." << std::endl;
    return 1;
  }
  // The returned text is empty on success; otherwise it is printed, and the exit code is 1.
  const std::string problem = aux::replaceFile(argv[1], &writePage);
  std::cerr << problem;
  return problem.empty() ? 0 : 1;
}
