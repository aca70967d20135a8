#pragma once

#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <algorithm>

namespace lirka::proc::steps
{
/// Base of steps that keep one of the numbers that their inputs have at each place.
class ElementwiseExtremum : public MatrixFunction
{
protected:
  using Choice = void (*)(cv::InputArray, cv::InputArray, cv::OutputArray);

  ElementwiseExtremum(const std::string& output, Choice choose)
    : MatrixFunction(
      {{"terms", typecheck::And({typecheck::SameSizedCollection(true, true), typecheck::SameTypeCollection()}),
        COLLECTION}},
      output),
      mChoose(choose)
  {
    startWithZero();
    tellOfMisfits("All vectors must be columns, or all must be rows.");
  }

private:
  void compute(const Arguments& arguments) override
  {
    if (getFirstInput()->getDataCount() == 0) // What a removed line has brought must not act on.
      setResult(zerosLike(getLastResult()));
    else
      MatrixFunction::compute(arguments);
  }

  cv::Mat calculate(const Matrices& inputs) override
  {
    const auto matrix =
      std::find_if(inputs.begin(), inputs.end(), [](const cv::Mat& term) { return term.total() > 1; });
    const auto first = matrix == inputs.end() ? inputs.begin() : matrix;
    cv::Mat chosen = first->clone();
    for (auto input = inputs.begin(); input != inputs.end(); ++input)
      if (input != first)
        mChoose(chosen, spread(*input, chosen), chosen);
    return chosen;
  }

  /// Gives a single number to every element. Beside one, the library would take a vector of four doubles for a colour.
  static cv::Mat spread(const cv::Mat& input, const cv::Mat& shape)
  {
    if (input.total() > 1 || input.size == shape.size)
      return input;
    cv::Mat numbers(shape.dims, shape.size.p, shape.type());
    numbers.setTo(input);
    return numbers;
  }

  const Choice mChoose;
};
}
