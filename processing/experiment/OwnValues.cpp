/*
 * Keeps copies of parameters together with their changed flags, so that the values can be compared
 * and given back later. Keeping one parameter also keeps those at the ends of its links, and the
 * copies are linked among themselves in the same way as the originals. The entries own the copies,
 * and a second map-like list holds the links between them. Lasting changes can be carried over to
 * the copies while these are held.
 */
#include "processing/experiment/OwnValues.h"

#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/storedValueOf.h"
#include "processing/experiment/StepPropertyParameter.h"
#include "processing/keepParameterLinks.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::experiment
{
namespace
{
template<class Number> aux::ParameterPtr copyNumber(const aux::ParameterPtr& parameter)
{
  const auto number = boost::dynamic_pointer_cast<aux::NumericParameter<Number>>(parameter);
  if (!number)
    return {};
  return new aux::NumericParameter<Number>(nullptr, number->getName(), aux::lockedValue(number),
                                           number->getLowerLimit(), number->getUpperLimit());
}

/// Unchecked, since parameters may begin with what nobody can enter.
void copyValue(const aux::ParameterPtr& from, const aux::ParameterPtr& to)
{
  to->readFromNode(aux::storedValueOf(*from));
}
}

// Tries one kind after the other and takes the first copy that succeeds. The result is null for a
// parameter of any other kind, so callers have to check it.
aux::ParameterPtr makeCopyOf(const aux::ParameterPtr& parameter)
{
  aux::ParameterPtr copy;
  for (const auto make :
       {&copyNumber<double>, &copyNumber<unsigned int>, &copyNumber<int>, &StepPropertyParameter::makeCopyOf})
    copy = copy ? copy : make(parameter);
  if (copy)
    copy->setChangedFlag(parameter->isChanged());
  return copy;
}

bool isLike(const aux::ParameterPtr& parameter, const aux::ParameterPtr& copy)
{
  return parameter->isChanged() == copy->isChanged() && aux::storedValueOf(*parameter) == aux::storedValueOf(*copy);
}

// The flag is set last, so that it ends as the copy's whatever reading the value and the signal
// have done to it.
void giveBack(const aux::ParameterPtr& parameter, const aux::ParameterPtr& copy)
{
  const aux::Configurable::CopyingScope copying; // Users have nothing to save, whichever thread gives it back.
  copyValue(copy, parameter);
  parameter->emitChangedSignal();
  parameter->setChangedFlag(copy->isChanged());
}

void OwnValues::keep(const aux::ParameterPtr& parameter, const GroupPtr& group)
{
  // The first call counts: a later one would take the value that has been set meanwhile for the
  // original one.
  if (find(parameter))
    return;
  const std::set<aux::ParameterLinkPtr> links = findLinksOf(parameter, group);
  std::set<aux::ParameterPtr> parameters = {parameter};
  for (const aux::ParameterLinkPtr& link : links)
    parameters.insert({link->getSource(), link->getTarget()});
  for (const aux::ParameterPtr& original : parameters)
    if (const aux::ParameterPtr value = makeCopyOf(original))
      mEntries[original] = {value, std::make_unique<aux::LastingValue>(original, value)};
  // Links need the copies of both their ends, so all entries have to be there before.
  for (const aux::ParameterLinkPtr& link : links)
    linkLike(link);
  // An equation that cannot be solved may have changed one, which in the architecture has kept its value.
  for (const aux::ParameterPtr& original : parameters)
    if (const aux::ParameterPtr value = find(original))
    {
      copyValue(original, value);
      value->setChangedFlag(original->isChanged());
    }
}

void OwnValues::linkLike(const aux::ParameterLinkPtr& original)
{
  const aux::ParameterPtr source = find(original->getSource()), target = find(original->getTarget());
  if (!source || !target)
    return;
  // The new link is of the same kind as the original and takes over its settings. Its ends are set
  // after that, so that it joins the copies and not the parameters themselves.
  const auto kinds = aux::Singleton<aux::FactoryManager<aux::ParameterLinkPtr>>::getInstance();
  mLinks.push_back(kinds->allocate(kinds->getTypeId(original)));
  const aux::Configurable::CopyingScope copying;
  mLinks.back()->copyFrom(original);
  mLinks.back()->setLinkedParameters(source, target);
}

aux::ParameterPtr OwnValues::find(const aux::ParameterPtr& parameter) const
{
  const auto entry = mEntries.find(parameter);
  return entry == mEntries.end() ? nullptr : entry->second.value;
}

// Lists that grow during the change pass their new last entries on to their copies. If a list goes
// from 4, 5 to 4, 5, 6 while its copy holds 1, 2, the copy becomes 1, 2, 6. Entries that were
// there before, and lists that have become shorter, leave the copy as it is.
void OwnValues::changeForGood(const std::function<void()>& change) const
{
  std::map<aux::ParameterPtr, size_t> lengths;
  for (const auto& [parameter, entry] : mEntries)
    lengths[parameter] = aux::storedValueOf(*parameter).size();
  change();
  for (const auto& [parameter, length] : lengths)
  {
    const aux::ConfigurationNode present = aux::storedValueOf(*parameter);
    if (present.size() <= length)
      continue;
    const aux::ParameterPtr value = find(parameter);
    aux::ConfigurationNode own = aux::storedValueOf(*value);
    own.insert(own.end(), std::next(present.begin(), length), present.end());
    value->readFromNode(own);
  }
}

// Parameters that already match their copies are skipped, so they send no signal. The entries stay
// until they are cleared.
void OwnValues::giveBackCounts() const
{
  for (const auto& [parameter, entry] : mEntries)
    if (dynamic_cast<const aux::UIntParameter*>(parameter.get()) && !isLike(parameter, entry.value))
      giveBack(parameter, entry.value);
}

void OwnValues::clear()
{
  // The links join copies that the entries hold, so they go first.
  mLinks.clear();
  mEntries.clear();
}
}
