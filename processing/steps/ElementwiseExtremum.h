#pragma once

#include "processing/steps/MatrixFunction.h"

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
  cv::Mat calculate(const Matrices& inputs) override
  {
    cv::Mat chosen;
    mChoose(inputs.front(), inputs.back(), chosen); // A single input is both: choosing from equals copies.
    for (size_t i = 1; i + 1 < inputs.size(); ++i)
    {
      const cv::Mat soFar = chosen; // keeps a single number, whose memory a matrix takes the place of
      mChoose(soFar, inputs[i], chosen);
    }
    return chosen;
  }

  const Choice mChoose;
};
}
