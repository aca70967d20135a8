#include "auxiliaries/ArithmeticExpression.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/stringFunctions.h"

#include <algorithm>
#include <boost/smart_ptr/make_shared.hpp>
#include <ostream>

namespace lirka::aux
{
namespace
{
using Expression = ArithmeticExpression::Expression;
using Factor = ArithmeticExpression::Factor;

std::string indentation(unsigned int level) { return std::string(2 * level, ' '); }

Factor constantFactor(double number)
{
  return Factor(false, boost::make_shared<ArithmeticExpression::ConstantValue>(number));
}
}

// Constants and variables

void ArithmeticExpression::ConstantValue::writeTo(std::ostream& stream, unsigned int level) const
{
  stream << indentation(level) << "[ Constant: " << mNumber << " ]" << std::endl;
}

boost::shared_ptr<ArithmeticExpression::Value> ArithmeticExpression::ConstantValue::clone() const
{
  return boost::make_shared<ConstantValue>(*this);
}

std::string ArithmeticExpression::ConstantValue::toString() const { return aux::toString(mNumber); }

void ArithmeticExpression::Variable::writeTo(std::ostream& stream, unsigned int level) const
{
  stream << indentation(level) << "[ Variable: " << mName << " ]" << std::endl;
}

double ArithmeticExpression::Variable::evaluate(const Variables& variables) const
{
  const auto value = variables.find(mName);
  if (value == variables.end())
    LIRKA_THROW(InvalidNameException, "Cannot evaluate variable \"" + mName + "\". No value specified for it.");
  return value->second;
}

boost::shared_ptr<ArithmeticExpression::Value> ArithmeticExpression::Variable::clone() const
{
  return boost::make_shared<Variable>(*this);
}

// Factors

Factor ArithmeticExpression::Factor::parse(const Tokens& tokens, size_t& current, bool divides)
{
  const Token& first = tokens[current++];
  if (first.kind == Token::Number)
    return Factor(divides, boost::make_shared<ConstantValue>(fromString<double>(first.token)));
  if (first.kind == Token::Variable)
    return Factor(divides, boost::make_shared<Variable>(first.token));
  const auto parenthesis = boost::make_shared<Expression>();
  parenthesis->parse(tokens, current);
  LIRKA_ASSERT(current < tokens.size());
  LIRKA_ASSERT(tokens.at(current).token == ")");
  ++current;
  return Factor(divides, parenthesis);
}

// Terms

void ArithmeticExpression::Term::parse(const Tokens& tokens, size_t& current)
{
  bool divides = false;
  bool signBelongsToFactor = false; // as in "a * -b"
  while (current < tokens.size())
  {
    const Token& token = tokens[current];
    if (token.isOperator("*") || token.isOperator("/"))
      divides = token.isOperator("/");
    else if (signBelongsToFactor && token.isOperator("-"))
      coefficient = -coefficient;
    else if (token.kind != Token::Operator || token.isOperator("("))
    {
      factors.push_back(Factor::parse(tokens, current, divides));
      signBelongsToFactor = false;
      continue;
    }
    else if (!signBelongsToFactor || !token.isOperator("+"))
      return;
    signBelongsToFactor = true;
    ++current;
  }
}

double ArithmeticExpression::Term::evaluate(const Variables& variables) const
{
  double product = 1;
  for (const Factor& factor : factors)
  {
    const double value = factor.value->evaluate(variables);
    product = factor.divides ? product / value : product * value;
  }
  return product;
}

bool ArithmeticExpression::Term::isConstant() const
{
  return std::all_of(factors.begin(), factors.end(), [](const Factor& factor) { return factor.value->isConstant(); });
}

bool ArithmeticExpression::Term::contains(const std::string& variable) const
{
  return std::any_of(factors.begin(), factors.end(),
                     [&](const Factor& factor) { return factor.value->contains(variable); });
}

void ArithmeticExpression::Term::simplify()
{
  Term constants(1);
  std::vector<Factor> others;
  for (Factor& factor : factors)
  {
    factor.value->simplify();
    (factor.value->isConstant() ? constants.factors : others).push_back(std::move(factor));
  }
  factors = std::move(others);
  const double constant = constants.evaluate({});
  if (constant != 1 || factors.empty())
    factors.push_back(constantFactor(constant));
}

void ArithmeticExpression::Term::divideByVariable(const std::string& variable)
{
  const auto factor = std::find_if(factors.begin(), factors.end(), [&](const Factor& candidate) {
    return !candidate.divides && candidate.value->isVariable(variable);
  });
  if (factor != factors.end())
    factors.erase(factor);
  else
    factors.emplace_back(true, boost::make_shared<Variable>(variable));
}

std::string ArithmeticExpression::Term::toString() const
{
  std::string text = !factors.empty() && factors.front().divides ? "1" : "";
  for (const Factor& factor : factors)
  {
    if (!text.empty())
      text += factor.divides ? " / " : " * ";
    const std::string value = factor.value->toString();
    text += dynamic_cast<const Expression*>(factor.value.get()) ? "(" + value + ")" : value;
  }
  return text;
}

void ArithmeticExpression::Term::writeTo(std::ostream& stream, unsigned int level) const
{
  stream << indentation(level) << "[ Term: " << (coefficient > 0 ? "+" : "-") << std::endl;
  for (const Factor& factor : factors)
  {
    stream << indentation(level + 1) << "[ Factor " << (factor.divides ? "/" : "*") << std::endl;
    factor.value->writeTo(stream, level + 2);
    stream << indentation(level + 1) << "]" << std::endl;
  }
  stream << indentation(level) << "]" << std::endl;
}

// Expressions

void ArithmeticExpression::Expression::parse(const Tokens& tokens, size_t& current)
{
  double sign = 1;
  while (current < tokens.size())
  {
    const Token& token = tokens[current];
    if (token.isOperator(")") || token.isOperator("="))
      return;
    if (token.isOperator("+") || token.isOperator("-"))
    {
      sign = token.isOperator("-") ? -sign : sign;
      ++current;
      continue;
    }
    terms.emplace_back(sign);
    terms.back().parse(tokens, current);
    sign = 1;
  }
}

void ArithmeticExpression::Expression::writeTo(std::ostream& stream, unsigned int level) const
{
  stream << indentation(level) << "[ Expression" << std::endl;
  for (const Term& term : terms)
    term.writeTo(stream, level + 1);
  stream << indentation(level) << "]" << std::endl;
}

double ArithmeticExpression::Expression::evaluate(const Variables& variables) const
{
  double sum = 0;
  for (const Term& term : terms)
    sum += term.coefficient * term.evaluate(variables);
  return sum;
}

boost::shared_ptr<ArithmeticExpression::Value> ArithmeticExpression::Expression::clone() const
{
  return boost::make_shared<Expression>(*this);
}

std::string ArithmeticExpression::Expression::toString() const
{
  if (terms.empty())
    return "0";
  std::string text = terms.front().coefficient < 0 ? "-" : "";
  for (const Term& term : terms)
  {
    if (&term != &terms.front())
      text += term.coefficient > 0 ? " + " : " - ";
    text += term.toString();
  }
  return text;
}

bool ArithmeticExpression::Expression::contains(const std::string& variable) const
{
  return std::any_of(terms.begin(), terms.end(), [&](const Term& term) { return term.contains(variable); });
}

bool ArithmeticExpression::Expression::isVariable(const std::string& variable) const
{
  if (terms.size() != 1 || terms.front().coefficient < 0 || terms.front().factors.size() != 1)
    return false;
  const Factor& factor = terms.front().factors.front();
  return !factor.divides && factor.value->isVariable(variable);
}

bool ArithmeticExpression::Expression::isConstant() const
{
  return std::all_of(terms.begin(), terms.end(), [](const Term& term) { return term.isConstant(); });
}

void ArithmeticExpression::Expression::simplify()
{
  Expression constants;
  std::vector<Term> others;
  for (Term& term : terms)
  {
    term.simplify();
    (term.isConstant() ? constants.terms : others).push_back(std::move(term));
  }
  terms = std::move(others);
  const double sum = constants.evaluate({});
  if (sum == 0)
    return;
  terms.emplace_back(1);
  terms.back().factors.push_back(constantFactor(sum));
}

namespace
{
/// Takes the first parenthesis with the variable that multiplies out of the term; null when there is none. Any other
/// one would only spread the variable over several terms.
boost::shared_ptr<Expression> takeParenthesis(ArithmeticExpression::Term& term, const std::string& variable)
{
  const auto found = std::find_if(term.factors.begin(), term.factors.end(), [&](const Factor& factor) {
    return !factor.divides && factor.value->contains(variable) && dynamic_cast<const Expression*>(factor.value.get());
  });
  if (found == term.factors.end())
    return {};
  const auto parenthesis = boost::static_pointer_cast<Expression>(found->value);
  term.factors.erase(found);
  return parenthesis;
}
}

void ArithmeticExpression::Expression::expand(const std::string& variable)
{
  std::vector<Term> expanded;
  std::vector<Term> untouched;
  for (Term& term : terms)
  {
    const auto sum = takeParenthesis(term, variable);
    if (!sum)
    {
      untouched.push_back(std::move(term));
      continue;
    }
    for (const Factor& factor : term.factors)
      sum->multiplyBy(factor);
    for (Term& part : sum->terms)
      part.coefficient *= term.coefficient;
    std::move(sum->terms.begin(), sum->terms.end(), std::back_inserter(expanded));
  }
  terms = std::move(untouched);
  std::move(expanded.begin(), expanded.end(), std::back_inserter(terms));
}

void ArithmeticExpression::Expression::factorOut(const std::string& variable)
{
  const auto quotients = boost::make_shared<Expression>();
  quotients->terms = std::move(terms);
  for (Term& term : quotients->terms)
    term.divideByVariable(variable);
  terms.assign(1, Term(1));
  terms.front().factors.emplace_back(false, boost::make_shared<Variable>(variable));
  terms.front().factors.emplace_back(false, quotients);
}

void ArithmeticExpression::Expression::multiplyBy(const Factor& factor)
{
  for (Term& term : terms)
    term.factors.push_back(factor);
}

void ArithmeticExpression::Expression::divideBy(const Factor& factor)
{
  Factor inverse(factor);
  inverse.divides = !factor.divides;
  multiplyBy(inverse);
}

void ArithmeticExpression::Expression::negate()
{
  for (Term& term : terms)
    term.coefficient = -term.coefficient;
}

void ArithmeticExpression::Expression::invert()
{
  const boost::shared_ptr<Value> denominator = clone();
  terms.assign(1, Term(1));
  terms.front().factors.push_back(constantFactor(1));
  terms.front().factors.emplace_back(true, denominator);
}
}
