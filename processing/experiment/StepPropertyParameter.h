#pragma once

#include "auxiliaries/Parameter.h"
#include "processing/experiment/ConnectableReference.h"
#include "processing/experiment/FurtherEntries.h"

#include <QPointer>
#include <boost/property_tree/ptree.hpp>
#include <optional>
#include <vector>

namespace lirka::proc::experiment
{
/// Names a parameter or a data slot of an element, and may hold a value that the parameter is to get.
class StepPropertyParameter : public aux::Parameter
{
public:
  /// What is named. The owner says so in its constructor.
  enum PropertyType
  {
    PARAMETER_VALUE = 0, ///< a parameter, with a value for it
    PARAMETER = 1,
    OUTPUT = 2,
    BUFFER = 3
  };

  StepPropertyParameter(aux::Configurable* owner, const std::string& name) : Parameter(owner, name, false) {}

  /// Null when no value of such a kind can be made, as of parameters that hold objects.
  static aux::ParameterPtr makeCopyOf(const aux::ParameterPtr& original);

  void setType(PropertyType type);
  PropertyType getType() const { return mType; }
  /// Restricts the parameters to kinds such as "lirka.aux.DoubleParameter"; without any, all can be chosen.
  void allowType(const std::string& typeName) { mAllowedTypes.push_back(typeName); }
  void disallowType(const std::string& typeName);
  bool isAllowType(const std::string& typeName) const;
  const std::vector<std::string>& getAllowedTypes() const { return mAllowedTypes; }

  void setElementPath(const std::string& path);
  /// Call it when the architecture has changed or is another one.
  void lookUp();
  std::string getElementPath() const { return mStep.getPath(); }
  void setStep(const ConnectablePtr& step);
  ConnectablePtr getStep() const { return mStep.get(); }
  /// The path of a parameter, or the name of a slot. That of a parameter which the step lacks becomes empty.
  void setParameterPath(const std::string& path);
  const std::string& getParameterPath() const { return mParameterPath; }
  bool isParameterSelected() const { return getStep() && !mParameterPath.empty(); }

  /// The step's own parameter; null when it has none of this path.
  aux::ParameterPtr getParameter() const;
  /// Holds the value for the step's parameter; null when there is none.
  const aux::ParameterPtr& getParameterCopy() const { return mCopy; }
  /// Null when the step has no such slot.
  aux::ConstDataPtr getData() const;
  std::vector<std::string> getListOfParameters() const;
  /// The names of the step's slots of a DataRole.
  std::vector<std::string> getListOfData(unsigned int role) const;

  bool checkValidity(std::string& error) const;
  /// For owners that find no parameter or value any more when they run.
  void warnOfMissingValue() const;
  void warnThatItStays(const std::string& reason) const;
  void warnOfLimit(double limit) const;

  bool canCopyFrom(aux::ConstParameterPtr other) const override;
  /// The value for the parameter is not copied.
  void copyValueFrom(aux::ConstParameterPtr other) override;
  void makeDefault() override;
  void readFromNode(const aux::ConfigurationNode& node) override;
  void writeToNode(aux::ConfigurationNode& root) const override;
  void writeToNodeXML(aux::ConfigurationNode& root) const override;

private:
  void useStep();
  void takeFurtherEntries();
  /// Null when the step has none of this name.
  DataSlotPtr findSlot(const std::string& name) const;
  /// Users can rename the outputs of groups, and their own parameters.
  void followRenamed();
  void rememberNamed();
  /// Numbers of a linked group are texts while its file is missing, and numbers again once it is back.
  void storeValueForOtherKind();
  void select(const std::string& path, const std::optional<aux::ConfigurationNode>& value);
  void updateParameterCopy();
  void takeStoredValue();
  /// From a file, with the value for it. Tells whether the step has it.
  bool takeProperty(const aux::ConfigurationNode& node);
  void keepUnclaimed(const aux::ConfigurationNode& node);
  void write(aux::ConfigurationNode& root, const std::string& key) const;
  bool canBeSelected(const aux::ParameterPtr& parameter) const;

  PropertyType mType = PARAMETER_VALUE;
  std::vector<std::string> mAllowedTypes;
  ConnectableReference mStep;
  std::string mParameterPath;
  // What the path named when it was last looked up
  DataSlotWeakPtr mSlot;
  QPointer<aux::Parameter> mParameter;
  aux::ParameterPtr mCopy;
  FurtherEntries mFurtherEntries; // of the copy
  QMetaObject::Connection mFollowedList;
  std::optional<aux::ConfigurationNode> mStoredValue; // from a file, while there is no copy that could take it
  /// What a file holds for a parameter that the element lacks, as after a colleague has renamed it or while another
  /// architecture is open.
  std::optional<aux::ConfigurationNode> mUnclaimed;
};
}
