/*
 * Takes a node for a misplaced text only if it has data but no children; then it reports the loss
 * and warns before returning true.
 */
#include "auxiliaries/warnOfTextForList.h"

#include "auxiliaries/LossWhileReading.h"
#include "auxiliaries/ParameterTemplate.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::aux
{
bool warnOfTextForList(const Parameter& parameter, const boost::property_tree::ptree& node)
{
  if (node.data().empty() || !node.empty()) // XML files have blanks between the entries.
    return false;
  LossWhileReading::report();
  ParameterTemplateDetails::warnWhileReading(parameter, "\"" + node.data() + "\" stands where a list is expected.");
  return true;
}
}
