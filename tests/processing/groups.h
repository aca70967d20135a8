#pragma once

#include "processing/DataRole.h"
#include "processing/ExternalData.h"
#include "processing/Group.h"
#include "processing/GroupPath.h"
#include "processing/OwnedData.h"
#include "tests/processing/StepTester.h"

#include <boost/property_tree/json_parser.hpp>

namespace lirka::test
{
inline proc::GroupPtr createGroup()
{
  const auto group = boost::make_shared<proc::Group>();
  group->postConstructor();
  return group;
}

inline proc::GroupPtr addGroup(const proc::GroupPtr& parent, const std::string& name)
{
  const proc::GroupPtr group = createGroup();
  parent->add(group, name);
  return group;
}

inline proc::StepPtr stepOf(const proc::GroupPtr& group, const std::string& path)
{
  return group->getElementAs<proc::Step>(proc::GroupPath(path));
}

inline proc::StepPtr addSum(const proc::GroupPtr& group, const std::string& name)
{
  group->create("lirka.processing.steps.Sum", name);
  return stepOf(group, name);
}

/// A source of one value: an input whose Gauss curve covers a single place.
inline proc::StepPtr addValue(const proc::GroupPtr& group, const std::string& name, double value = 1)
{
  group->create("lirka.processing.sources.GaussInput", name);
  const proc::StepPtr step = stepOf(group, name);
  step->getParameterAs<aux::UIntParameter>("dimensionality")->setValue(1);
  step->getParameterAs<aux::UIntVectorParameter>("sizes")->setValue({1});
  step->getParameterAs<aux::DoubleVectorParameter>("centers")->setValue({0});
  step->getParameterAs<aux::DoubleParameter>("amplitude")->setValue(value);
  return step;
}

/// Connects an input made by addValue, or a sum, to a sum. Each may lie in any group.
inline void connect(const proc::StepPtr& source, const proc::StepPtr& sum)
{
  const char* output = source->hasSlot(proc::DataRole::OUTPUT, "sum") ? "sum" : "Gauss input";
  proc::Group::connectAcrossGroups(source->getOutputSlot(output), sum->getInputSlot("terms"));
}

/// What a sum of single values gives; -1 without terms.
inline double valueOf(const proc::StepPtr& sum)
{
  if (!sum->getInput("terms"))
    return -1;
  return boost::dynamic_pointer_cast<const aux::MatData>(sum->getOutput("sum"))->getData().at<float>(0);
}

/// The names of the elements whose data a sum gets, in its order.
inline std::vector<std::string> termsOf(const proc::Step& sum)
{
  const proc::ConstExternalDataPtr terms = sum.getInputSlot("terms");
  std::vector<std::string> names;
  for (unsigned int i = 0; i < terms->getDataCount(); ++i)
    if (const auto* owner = dynamic_cast<const proc::Element*>(terms->getData(i)->getOwner()))
      names.push_back(owner->getName());
  return names;
}

/// The text of an architecture's file.
inline std::string write(const proc::GroupPtr& group)
{
  aux::ConfigurationNode node;
  group->writeConfiguration(node);
  std::ostringstream text;
  boost::property_tree::write_json(text, node);
  return text.str();
}

inline aux::ConfigurationNode parse(const std::string& text)
{
  std::istringstream stream(text);
  aux::ConfigurationNode node;
  boost::property_tree::read_json(stream, node);
  return node;
}

inline proc::GroupPtr read(const std::string& text)
{
  const proc::GroupPtr group = createGroup();
  group->readConfiguration(parse(text));
  return group;
}
}
