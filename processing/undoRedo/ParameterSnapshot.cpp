#include "processing/undoRedo/ParameterSnapshot.h"

#include "auxiliaries/PathParameter.h"
#include "auxiliaries/currentArchitectureFile.h"
#include "auxiliaries/storedValueOf.h"

#include <algorithm>

namespace lirka::proc::undoRedo
{
lirka::aux::ConfigurationNode valueOf(const lirka::aux::Parameter& parameter)
{
  const lirka::aux::Configurable::CopyingScope copying;
  lirka::aux::ConfigurationNode value = storedValueOf(parameter);
  if (!value.empty()) // Users may save the architecture elsewhere before they want a file back.
    lirka::aux::makePathsAbsolute(value, lirka::aux::getCurrentArchitectureDirectory());
  return value;
}

ParameterSnapshot::ParameterSnapshot(const lirka::aux::Configurable& object)
{
  for (const std::string& path : object.listAllParameters())
    if (path.find('[') == std::string::npos) // Lists contain what their objects hold.
      mValues.emplace_back(path, valueOf(*lirka::aux::LastingValue::of(object.getParameter(path))));
}

const lirka::aux::ConfigurationNode* ParameterSnapshot::find(const std::string& path) const
{
  const auto found =
    std::find_if(mValues.begin(), mValues.end(), [&](const auto& entry) { return entry.first == path; });
  return found == mValues.end() ? nullptr : &found->second;
}

void ParameterSnapshot::forgetUnchanged(const lirka::aux::Configurable& object)
{
  const ParameterSnapshot present(object);
  const auto isUnchanged = [&](const auto& entry) {
    // A parameter that has gone since counts as changed, so its former value is kept for the time
    // it comes back.
    const auto* const value = present.find(entry.first);
    return value && *value == entry.second;
  };
  mValues.erase(std::remove_if(mValues.begin(), mValues.end(), isUnchanged), mValues.end());
}

void ParameterSnapshot::forgetChangedSince(const ParameterSnapshot& later, const lirka::aux::Configurable& object)
{
  const ParameterSnapshot present(object);
  const auto isChanged = [&](const auto& entry) {
    // The entry's own value plays no part here. With 1 recorded, 2 later and 2 now, the entry
    // stays; with 3 now, somebody else has changed it and it goes. A parameter missing at either
    // moment goes as well.
    const auto *const then = later.find(entry.first), *const now = present.find(entry.first);
    return !then || !now || *then != *now;
  };
  mValues.erase(std::remove_if(mValues.begin(), mValues.end(), isChanged), mValues.end());
}

void ParameterSnapshot::complete(const ParameterSnapshot& other)
{
  // Values already held win over those of the other snapshot, so the earliest one survives when
  // edits are merged oldest first.
  for (const auto& entry : other.mValues)
    if (!find(entry.first))
      mValues.push_back(entry);
}

void ParameterSnapshot::restore(lirka::aux::Configurable& object) const
{
  // Announcing one value may change a parameter that was skipped or restored before it. The second
  // pass compares everything afresh and corrects such followers.
  restore(object, &lirka::aux::Parameter::emitChangedSignal);
  // Parameters that follow each other have now changed once more. This time only editors are told.
  restore(object, &lirka::aux::Parameter::emitPropertyChangedSignal);
}

void ParameterSnapshot::restore(lirka::aux::Configurable& object, void (lirka::aux::Parameter::*announce)()) const
{
  // Taken once, before anything is written, so changes that the announcements below cause are not
  // seen until the next pass.
  const ParameterSnapshot present(object);
  for (const auto& [path, before] : mValues)
  {
    // Parameters the object does not have at present are passed over, as are those that already
    // hold the value, which spares needless signals.
    const auto* const now = present.find(path);
    if (!now || *now == before)
      continue;
    const lirka::aux::ParameterPtr parameter = object.getParameter(path);
    parameter->readFromNode(before);
    ((*parameter).*announce)();
  }
}

namespace
{
/// What a parameter was before something changed it for a while. Once others have changed it, it is what it is.
class FormerValue : public lirka::aux::Parameter
{
public:
  FormerValue(const lirka::aux::ParameterPtr& parameter, const lirka::aux::ConfigurationNode& former)
    : Parameter(nullptr, parameter->getName(), true),
      mParameter(parameter),
      mFormer(former),
      mPresent(valueOf(*parameter))
  {}

  void writeToNode(lirka::aux::ConfigurationNode& root) const override
  {
    // With a former value of 3 and 5 at construction, 3 is written as long as the parameter holds
    // 5. Once it is set to 7, 7 is written.
    if (valueOf(*mParameter) == mPresent)
      root.push_back({getName(), mFormer});
    else
      mParameter->writeToNode(root);
  }
  void writeToNodeXML(lirka::aux::ConfigurationNode& root) const override { mParameter->writeToNodeXML(root); }
  void readFromNode(const lirka::aux::ConfigurationNode&) override {}
  void makeDefault() override {}

private:
  const lirka::aux::ParameterPtr mParameter;
  const lirka::aux::ConfigurationNode mFormer, mPresent;
};
}

std::vector<std::unique_ptr<lirka::aux::LastingValue>>
ParameterSnapshot::keepInFiles(lirka::aux::Configurable& object) const
{
  std::vector<std::unique_ptr<lirka::aux::LastingValue>> kept;
  for (const std::string& path : object.listAllParameters())
    if (const auto* const former = find(path))
    {
      const lirka::aux::ParameterPtr parameter = object.getParameter(path);
      kept.push_back(std::make_unique<lirka::aux::LastingValue>(parameter, new FormerValue(parameter, *former), true));
    }
  return kept;
}
}
