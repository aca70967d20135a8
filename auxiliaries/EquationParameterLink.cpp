#include "auxiliaries/EquationParameterLink.h"

#include "auxiliaries/ArithmeticExpression.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/NumericParameterHelper.h"

namespace lirka::aux
{
EquationParameterLink::EquationParameterLink() : mEquation(new StringParameter(this, "equation", "target = source"))
{
  equationChanged();
  connect(mEquation.get(), &Parameter::valueChanged, this, &EquationParameterLink::equationChanged);
}

void EquationParameterLink::equationChanged()
{
  const ArithmeticExpression equation(mEquation->getValue());
  mSolvedForTarget = {equation.solveFor("target")};
  mSolvedForSource = {equation.solveFor("source")};
}

bool EquationParameterLink::canPush(Solution& solution, const char* variable)
{
  const bool isSolved = solution.equation->isSolvedFor(variable);
  if (!isSolved && !solution.isReported)
    Singleton<Log>::getInstance()->warning("The equation \"" + mEquation->getValue() + "\" cannot be solved for \""
                                             + variable + "\". The linked parameter keeps its value.",
                                           "lirka::aux::EquationParameterLink");
  solution.isReported = !isSolved;
  return isSolved;
}

void EquationParameterLink::sourceChanged()
{
  if (canPush(mSolvedForTarget, "target"))
    setValue(getTarget(), mSolvedForTarget.equation->getRight()->evaluate({{"source", getValue(getSource())}}));
}

void EquationParameterLink::targetChanged()
{
  if (canPush(mSolvedForSource, "source"))
    setValue(getSource(), mSolvedForSource.equation->getRight()->evaluate({{"target", getValue(getTarget())}}));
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
