#pragma once

#include <boost/smart_ptr/shared_ptr.hpp>
#include <iosfwd>
#include <map>
#include <string>
#include <vector>

namespace lirka::aux
{
/// An equation such as "target = 2 * (source + 1)", or one side of it alone.
///
/// There are numbers, variables, "+", "-", "*", "/" and parentheses; operands side by side are multiplied.
/// Copies share their sides, which nothing changes after they have been parsed.
class ArithmeticExpression
{
public:
  /// Values by variable name.
  using Variables = std::map<std::string, double>;

  struct Token
  {
    enum Kind
    {
      Number,
      Variable,
      Operator
    };
    bool isOperator(const char* text) const { return kind == Operator && token == text; }

    std::string token;
    Kind kind;
  };
  using Tokens = std::vector<Token>;

  /// One operand.
  class Value
  {
  public:
    virtual ~Value() = default;
    virtual void writeTo(std::ostream& stream, unsigned int level) const = 0;
    /// Throws InvalidNameException for a variable without a value.
    virtual double evaluate(const Variables& variables) const = 0;
    virtual boost::shared_ptr<Value> clone() const = 0;
    virtual std::string toString() const = 0;
    virtual bool contains(const std::string& variable) const = 0;
    /// Whether the value is nothing but the variable.
    virtual bool isVariable(const std::string& variable) const = 0;
    /// Computes what is constant.
    virtual void simplify() {}
    virtual bool isConstant() const = 0;
  };

  class ConstantValue : public Value
  {
  public:
    explicit ConstantValue(double number) : mNumber(number) {}
    void writeTo(std::ostream& stream, unsigned int level) const override;
    double evaluate(const Variables&) const override { return mNumber; }
    boost::shared_ptr<Value> clone() const override;
    std::string toString() const override;
    bool contains(const std::string&) const override { return false; }
    bool isVariable(const std::string&) const override { return false; }
    bool isConstant() const override { return true; }

  private:
    double mNumber;
  };

  class Variable : public Value
  {
  public:
    explicit Variable(const std::string& name) : mName(name) {}
    void writeTo(std::ostream& stream, unsigned int level) const override;
    double evaluate(const Variables& variables) const override;
    boost::shared_ptr<Value> clone() const override;
    std::string toString() const override { return mName; }
    bool contains(const std::string& variable) const override { return variable == mName; }
    bool isVariable(const std::string& variable) const override { return variable == mName; }
    bool isConstant() const override { return false; }

  private:
    std::string mName;
  };

  /// Copies have a value of their own.
  struct Factor
  {
    Factor(bool divides, const boost::shared_ptr<Value>& value) : divides(divides), value(value) {}
    Factor(const Factor& other) : Factor(other.divides, other.value->clone()) {}
    Factor(Factor&&) = default;
    Factor& operator=(Factor other)
    {
      divides = other.divides;
      value = std::move(other.value);
      return *this;
    }

    static Factor parse(const Tokens& tokens, size_t& current, bool divides);

    bool divides;
    boost::shared_ptr<Value> value;
  };

  /// A product with a sign.
  struct Term
  {
    explicit Term(double coefficient) : coefficient(coefficient) {}

    void parse(const Tokens& tokens, size_t& current);
    /// Without the coefficient.
    double evaluate(const Variables& variables) const;
    bool isConstant() const;
    bool contains(const std::string& variable) const;
    void simplify();
    void divideByVariable(const std::string& variable);
    std::string toString() const;
    void writeTo(std::ostream& stream, unsigned int level) const;

    double coefficient;
    std::vector<Factor> factors;
  };

  /// A sum; without terms it is 0.
  class Expression : public Value
  {
  public:
    void parse(const Tokens& tokens, size_t& current);
    void writeTo(std::ostream& stream, unsigned int level) const override;
    double evaluate(const Variables& variables) const override;
    boost::shared_ptr<Value> clone() const override;
    std::string toString() const override;
    bool contains(const std::string& variable) const override;
    bool isVariable(const std::string& variable) const override;
    void simplify() override;
    bool isConstant() const override;

    /// Multiplies out the first parenthesis of each term that holds the variable: for b, "(a + (b + c)) * d" becomes
    /// "a * d + (b + c) * d".
    void expand(const std::string& variable);
    /// Makes "x * (a + b)" of "a * x + b * x".
    void factorOut(const std::string& variable);
    void multiplyBy(const Factor& factor);
    void divideBy(const Factor& factor);
    void negate();
    /// Makes "1 / (a + b)" of "a + b".
    void invert();

    std::vector<Term> terms;
  };
  using ExpressionPtr = boost::shared_ptr<Expression>;

  ArithmeticExpression() = default;
  explicit ArithmeticExpression(const std::string& text) { parse(text); }

  /// Throws ArithmeticExpressionException, InvalidValueException or FailedAssertionException.
  void parse(const std::string& text);
  void clear();
  /// For a text without "=".
  double evaluate(const Variables& variables) const;
  /// The equation rearranged as far as possible, with all terms that contain the variable on the left.
  /// Whether that has isolated the variable tells isSolvedFor().
  boost::shared_ptr<ArithmeticExpression> solveFor(const std::string& variable) const;
  bool isSolvedFor(const std::string& variable) const;
  std::string toString() const;
  /// Prints the tree, for debugging.
  void writeTo(std::ostream& stream, unsigned int level) const;

  /// Null when there is nothing on that side.
  const ExpressionPtr& getLeft() const { return mLeft; }
  const ExpressionPtr& getRight() const { return mRight; }

private:
  static bool isValidVariableCharacter(char c);
  static Tokens tokenize(const std::string& text);
  static size_t findEndOfToken(const std::string& text, size_t start);
  void parse(const Tokens& tokens, size_t current);
  void collectTerms(Expression side, bool isLeft, const std::string& variable);
  void moveFactorsToRight(const std::string& variable);
  bool unwrapLeft();

  ExpressionPtr mLeft;
  ExpressionPtr mRight;
};
}
