#include "auxiliaries/EquationParameterLink.h"

#include "auxiliaries/ArithmeticExpression.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/NumericParameterHelper.h"

namespace lirka::aux
{
namespace
{
/// Users write an equation letter by letter, and files may hold anything.
void checkEquation(const std::string& text)
try
{
  ArithmeticExpression(text).solveFor("target");
}
catch (const ExceptionBase& error)
{
  LIRKA_THROW(ValidationFailedException, "\"" + text + "\" is no equation: " + error.getMessage());
}
}

EquationParameterLink::EquationParameterLink() : mEquation(new StringParameter(this, "equation", "target = source"))
{
  mEquation->setValidator(&checkEquation);
  equationChanged();
  connect(mEquation.get(), &Parameter::valueChanged, this, &EquationParameterLink::equationChanged);
}

void EquationParameterLink::equationChanged()
{
  mSolvedForTarget = mSolvedForSource = {}; // A text that is no equation leaves both parameters alone.
  checkEquation(mEquation->getValue());
  const ArithmeticExpression equation(mEquation->getValue());
  mSolvedForTarget = {equation.solveFor("target")};
  mSolvedForSource = {equation.solveFor("source")};
}

bool EquationParameterLink::push(Solution& solution, const char* variable, const ParameterPtr& to,
                                 const char* givenVariable, const ParameterPtr& from)
{
  if (solution.equation && solution.equation->isSolvedFor(variable))
  {
    solution.isReported = false;
    return setAndCompare(to, solution.equation->getRight()->evaluate({{givenVariable, getValue(from)}}));
  }
  if (!std::exchange(solution.isReported, true))
    Singleton<Log>::getInstance()->warning("The equation \"" + lockedValue(mEquation) + "\" cannot be solved for \""
                                             + variable + "\". The linked parameter keeps its value.",
                                           "lirka::aux::EquationParameterLink");
  return true;
}

bool EquationParameterLink::sourceChanged()
{
  return push(mSolvedForTarget, "target", getTarget(), "source", getSource());
}

bool EquationParameterLink::targetChanged()
{
  return push(mSolvedForSource, "source", getSource(), "target", getTarget());
}

bool EquationParameterLink::checkIfLinkable(const ConstParameterPtr& source, const ConstParameterPtr& target) const
{
  return isNumeric(source) && isNumeric(target);
}

namespace
{
[[maybe_unused]] const bool registered =
  Singleton<FactoryManager<ParameterLinkPtr>>::getInstance()->registerType<boost::shared_ptr<EquationParameterLink>>();
}
}
