#include "auxiliaries/ArithmeticExpression.h"

#include "auxiliaries/Exceptions.h"

#include <boost/smart_ptr/make_shared.hpp>
#include <ostream>

namespace lirka::aux
{
namespace
{
constexpr int MOST_LEVELS = 1000; // Each one costs stack.

bool isWhitespace(char c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }
bool isOperator(char c) { return std::string("()*+-/=").find(c) != std::string::npos; }
bool isDigit(char c) { return c >= '0' && c <= '9'; }
}

bool ArithmeticExpression::isValidVariableCharacter(char c)
{
  return isDigit(c) || (c >= 'A' && c <= 'Z') || (c >= 'a' && c <= 'z') || c == '_';
}

size_t ArithmeticExpression::findEndOfToken(const std::string& text, size_t start)
{
  const bool isNumber = isDigit(text[start]);
  size_t end = start + 1;
  for (; end < text.size() && !isWhitespace(text[end]) && !isOperator(text[end]); ++end)
  {
    const char c = text[end];
    if (isNumber && !isDigit(c) && c != '.')
      LIRKA_THROW(ArithmeticExpressionException, "Error parsing equation: '" + std::string(1, c)
                                                   + "' cannot continue the number " + text.substr(start, end - start)
                                                   + ".");
    if (!isValidVariableCharacter(c) && c != '.')
      LIRKA_THROW(InvalidValueException,
                  "Error parsing equation: '" + std::string(1, c) + "' is not a valid character for variables.");
  }
  return end;
}

ArithmeticExpression::Tokens ArithmeticExpression::tokenize(const std::string& text)
{
  Tokens tokens;
  int level = 0;
  for (size_t i = 0; i < text.size();)
  {
    const char c = text[i];
    if (isWhitespace(c))
      ++i;
    else if (isOperator(c))
    {
      level += (c == '(') - (c == ')');
      if (level > MOST_LEVELS)
        LIRKA_THROW(ArithmeticExpressionException, "Error parsing equation: there are more than "
                                                     + std::to_string(MOST_LEVELS) + " parentheses inside each other.");
      tokens.push_back({std::string(1, c), Token::Operator});
      ++i;
    }
    else
    {
      LIRKA_ASSERT(isValidVariableCharacter(c));
      const size_t end = findEndOfToken(text, i);
      tokens.push_back({text.substr(i, end - i), isDigit(c) ? Token::Number : Token::Variable});
      i = end;
    }
  }
  return tokens;
}

void ArithmeticExpression::parse(const std::string& text)
{
  clear();
  parse(tokenize(text), 0);
}

void ArithmeticExpression::parse(const Tokens& tokens, size_t current)
{
  ExpressionPtr* side = &mLeft;
  while (current < tokens.size())
  {
    if (tokens[current].isOperator("="))
    {
      side = &mRight;
      ++current;
      continue;
    }
    if (tokens[current].isOperator(")"))
      LIRKA_THROW(ArithmeticExpressionException, "Error parsing equation: there is a \")\" without a \"(\" before it.");
    if (!*side)
      *side = boost::make_shared<Expression>();
    (*side)->parse(tokens, current);
  }
}

void ArithmeticExpression::clear()
{
  mLeft.reset();
  mRight.reset();
}

double ArithmeticExpression::evaluate(const Variables& variables) const
{
  if (!mLeft)
    LIRKA_THROW(ArithmeticExpressionException, "Cannot evaluate: need a left-hand side.");
  if (mRight)
    LIRKA_THROW(ArithmeticExpressionException, "Cannot evaluate if a right-hand side is present.");
  return mLeft->evaluate(variables);
}

void ArithmeticExpression::collectTerms(Expression side, bool isLeft, const std::string& variable)
{
  side.expand(variable);
  for (Term& term : side.terms)
  {
    const bool goesLeft = term.contains(variable);
    if (goesLeft != isLeft)
      term.coefficient = -term.coefficient;
    (goesLeft ? mLeft : mRight)->terms.push_back(std::move(term));
  }
}

void ArithmeticExpression::moveFactorsToRight(const std::string& variable)
{
  Term& term = mLeft->terms.front();
  std::vector<Factor> remaining;
  for (Factor& factor : term.factors)
    if (term.factors.size() == 1 || factor.value->contains(variable))
      remaining.push_back(std::move(factor));
    else
      mRight->divideBy(factor);
  term.factors = std::move(remaining);
  if (term.coefficient > 0)
    return;
  mLeft->negate();
  mRight->negate();
}

/// For a single factor on the left: turns "1 / x = y" into "x = 1 / y".
/// Returns whether the factor is a parenthesis, with the variable deeper inside.
bool ArithmeticExpression::unwrapLeft()
{
  Factor& last = mLeft->terms.front().factors.front();
  if (last.divides)
    mRight->invert();
  last.divides = false;
  return dynamic_cast<Expression*>(last.value.get());
}

boost::shared_ptr<ArithmeticExpression> ArithmeticExpression::solveFor(const std::string& variable) const
{
  if (!mLeft || !mRight)
    LIRKA_THROW(ArithmeticExpressionException, "Cannot solve equation: need both a left- and righ hand side.");
  const auto solution = boost::make_shared<ArithmeticExpression>();
  solution->mLeft = boost::make_shared<Expression>();
  solution->mRight = boost::make_shared<Expression>();
  solution->collectTerms(*mLeft, true, variable);
  solution->collectTerms(*mRight, false, variable);

  const std::vector<Term>& terms = solution->mLeft->terms;
  if (terms.size() > 1)
    solution->mLeft->factorOut(variable);
  if (terms.size() == 1)
    solution->moveFactorsToRight(variable);
  const bool isSingleFactor = terms.size() == 1 && terms.front().factors.size() == 1;
  if (isSingleFactor && solution->unwrapLeft())
    return solution->solveFor(variable); // Each round takes one parenthesis away.
  solution->mLeft->simplify();
  solution->mRight->simplify();
  return solution;
}

bool ArithmeticExpression::isSolvedFor(const std::string& variable) const
{
  if (!mLeft || !mRight)
    return false;
  if (!mRight->contains(variable))
    return mLeft->isVariable(variable);
  return !mLeft->contains(variable) && mRight->isVariable(variable);
}

std::string ArithmeticExpression::toString() const
{
  return (mLeft ? mLeft->toString() : "") + (mRight ? " = " + mRight->toString() : "");
}

void ArithmeticExpression::writeTo(std::ostream& stream, unsigned int level) const
{
  const std::string indentation(2 * level, ' ');
  stream << indentation << "[ ArithmeticExpression" << std::endl;
  for (const auto& [name, side] : {std::make_pair("Left", mLeft), std::make_pair("Right", mRight)})
  {
    if (!side)
      continue;
    stream << indentation << "[ " << name << std::endl;
    side->writeTo(stream, level + 1);
    stream << indentation << "]" << std::endl;
  }
  stream << indentation << "]" << std::endl;
}
}
