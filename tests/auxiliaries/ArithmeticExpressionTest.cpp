/*
 * Checks parsing, evaluation, solving and printing of arithmetic expressions and equations. Most
 * tests run through a table of texts and compare values or the exact printed form, so a change in
 * how terms are ordered or numbers are written shows up here as well.
 */
#include "auxiliaries/ArithmeticExpression.h"

#include "auxiliaries/Exceptions.h"

#include <cmath>
#include <gtest/gtest.h>
#include <sstream>

using namespace lirka::aux;

TEST(ArithmeticExpression, evaluatesByPrecedenceFromLeftToRight)
{
  // Factors without an operator between them multiply and stay together after a slash: "a / b c"
  // is 6 / (2 * 3) = 1, not 9. An empty pair of parentheses counts as 0, and a number ends before
  // its second point.
  const struct
  {
    const char* text;
    double value;
  } cases[] = {
    {"1 + 2 * 3 - 4 / 2", 5},
    {"8 / 2 / 2", 2},
    {"a / b c", 1},
    {"a - b + c", 7},
    {"(a + b) * (c - 1)", 16},
    {"2 * (c / (b + 1)) - a", -4},
    {"1 / 0", INFINITY},
    {"()", 0},
    {"1.2.3", 1.2},
    {"d.e2 _", 50},
    {"a - -b", 8},
    {"a * -b + 1", -11},
    {"a / - - b", 3},
    {"-a * -b", 12},
  };
  for (const auto& [text, value] : cases)
    EXPECT_DOUBLE_EQ(value, ArithmeticExpression(text).evaluate({{"a", 6}, {"b", 2}, {"c", 3}, {"d.e2", 5}, {"_", 10}}))
      << text;
}

TEST(ArithmeticExpression, isolatesAVariable)
{
  // Solutions are compared as text. Division by a constant becomes a factor and constants go last:
  // 2 * source + 1 = target gives target * 0.5 + -0.5.
  const struct
  {
    const char* equation;
    const char* variable;
    const char* solution;
  } cases[] = {
    {"target = source", "target", "target = source"},
    {"target = source", "source", "source = target"},
    {"target = 2 * source + 1", "source", "source = target * 0.5 + -0.5"},
    {"target = 1 - source", "source", "source = -target + 1"},
    {"2 * (x + 1) = y", "x", "x = y * 0.5 + -1"},
    {"a * x + b * x = c", "x", "x = c / (a + b)"},
    {"a = b = c", "b", "b = a - c"},
  };
  for (const auto& [equation, variable, solution] : cases)
  {
    // solveFor() returns a new equation, so each case starts from its own text.
    const auto solved = ArithmeticExpression(equation).solveFor(variable);
    EXPECT_EQ(solution, solved->toString());
    EXPECT_TRUE(solved->isSolvedFor(variable)) << equation;
  }
}

TEST(ArithmeticExpression, findsTheValueThatFulfilsTheEquation)
{
  // With y = 2, x is 3 in all of them.
  for (const char* equation :
       {"y = 6 / x", "y = 8 / (x + 1)", "y = x / (1 + 0.5)", "y = 2 * (3 * (x - 2) - 2)", "y - 1 / (1 / x) = -1",
        "x * (y + 1) - x * y = 3", "y = -(1 - x)", "(1 + y) * (x - 1) = 6", "(4 + y) / x = y"})
  {
    const auto solved = ArithmeticExpression(equation).solveFor("x");
    // Stops here if x is still on the right, since evaluating it without a value for x would
    // throw.
    ASSERT_TRUE(solved->isSolvedFor("x")) << equation << " gave " << solved->toString();
    // Compares the value and not the text, since several forms are right. For "(4 + y) / x = y" it
    // is (4 + 2) / 2 = 3.
    EXPECT_DOUBLE_EQ(3, solved->getRight()->evaluate({{"y", 2}})) << equation << " gave " << solved->toString();
  }
}

TEST(ArithmeticExpression, leavesUnsolvedWhatItCannotSolve)
{
  // The variable occurs as a square, so the equation comes back unchanged.
  const auto square = ArithmeticExpression("target * target = source").solveFor("target");
  EXPECT_EQ("target * target = source", square->toString());
  EXPECT_FALSE(square->isSolvedFor("target"));
  // Without the variable in the equation everything moves to the right, and 0 remains on the left.
  const auto missing = ArithmeticExpression("target = 5").solveFor("source");
  EXPECT_EQ("0 = -target + 5", missing->toString());
  EXPECT_FALSE(missing->isSolvedFor("source"));
  // Solved means that the variable stands alone on the left, not just that it occurs there.
  EXPECT_FALSE(ArithmeticExpression("1 / x = y").isSolvedFor("x"));
  EXPECT_THROW(ArithmeticExpression("target = ").solveFor("target"), ArithmeticExpressionException);
}

TEST(ArithmeticExpression, saysWhatIsWrongWithAText)
{
  // Deep enough to overflow the stack of a parser that calls itself for each parenthesis, so the
  // depth must be limited. The string has to outlive the table, which keeps only a pointer to its
  // characters.
  const std::string nested = std::string(100000, '(') + "1" + std::string(100000, ')');
  // Some messages quote the condition of an assertion, so renaming a variable in the parser
  // changes them.
  const std::pair<const char*, const char*> cases[] = {
    {nested.c_str(), "Error parsing equation: there are more than 1000 parentheses inside each other."},
    {"2x", "Error parsing equation: 'x' cannot continue the number 2."},
    {".5", "Assertion failed: isValidVariableCharacter(c)"},
    {"a$", "Error parsing equation: '$' is not a valid character for variables."},
    {"(a + b", "Assertion failed: current < tokens.size()"},
    {"(a = b)", "Assertion failed: tokens.at(current).token == \")\""},
    {"a) = b", "Error parsing equation: there is a \")\" without a \"(\" before it."},
    {"", "Cannot evaluate: need a left-hand side."},
    {"a = 1", "Cannot evaluate if a right-hand side is present."},
    {"a", "Cannot evaluate variable \"a\". No value specified for it."},
  };
  for (const auto& [text, message] : cases)
    try
    {
      // The constructor and evaluate() may both throw, so one try block covers both.
      ArithmeticExpression(text).evaluate({});
      ADD_FAILURE() << text;
    }
    catch (const ExceptionBase& error)
    {
      EXPECT_EQ(message, error.getMessage());
    }
}

TEST(ArithmeticExpression, printsItsTree)
{
  std::ostringstream stream;
  ArithmeticExpression("x = 2").writeTo(stream, 0);
  // Even a lone variable or constant sits inside an expression, a term and a factor. The lines are
  // part of the string, so indenting them would break the comparison.
  const char* const expected = R"([ ArithmeticExpression
[ Left
  [ Expression
    [ Term: +
      [ Factor *
        [ Variable: x ]
      ]
    ]
  ]
]
[ Right
  [ Expression
    [ Term: +
      [ Factor *
        [ Constant: 2 ]
      ]
    ]
  ]
]
]
)";
  EXPECT_EQ(expected, stream.str());
}
