/*
 * Connects the inputs of a step with the calculation of its derived class. A changed input first
 * passes through followInput(), which updates validity, output, parameters and the derived class,
 * and only then is the step computed. compute() gathers the matrices, checks that the mandatory
 * ones are there and stores what calculate() returns, while errors on the way get the sizes and
 * types of the inputs added.
 */
#include "processing/steps/MatrixFunction.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/math/matrixTypes.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/matrixSnapshot.h"

namespace lirka::proc::steps
{
MatrixFunction::MatrixFunction(const std::vector<MatrixInput>& inputs, const std::string& output,
                               WhileIncomplete whileIncomplete, bool isLooped)
  : Step(isLooped),
    mOutput(declareMatrixOutput(output)),
    mWhileIncomplete(whileIncomplete)
{
  // The order of declaration fixes the indices by which calculate() and letInputReplace() refer to
  // the inputs.
  for (const auto& [name, check, kind] : inputs)
  {
    mInputs.push_back(kind == COLLECTION ? declareInputCollection(name) : declareInput(name, kind == MANDATORY));
    mInputs.back()->setCheck(check);
  }
}

void MatrixFunction::startWithZero()
{
  changeData([this] { mOutput->setData(cv::Mat::zeros(1, 1, CV_32F)); });
}

void MatrixFunction::compareSizesOf(const std::vector<std::string>& inputs)
{
  mComparedInputs = inputs;
  typecheck::SameSize sameSize;
  // All slots join the comparison before it is attached to the first of them, so that each
  // attached check knows them all.
  for (const std::string& input : inputs)
    sameSize.addSlot(getInputSlot(input));
  for (const std::string& input : inputs)
    getInputSlot(input)->addCheck(sameSize);
}

const cv::Mat& MatrixFunction::getLastResult() const { return mOutput->getData(); }

// Does not call changeData() itself; Mask::adaptTo() shows how to wrap it outside of a
// calculation.
void MatrixFunction::setResult(const cv::Mat& result) { mOutput->setData(result); }

// A plain input adds exactly one matrix, empty if it has no data, so that indices stay the same. A
// collection adds just its filled ones, perhaps none, and would displace whatever came after it.
MatrixFunction::Matrices MatrixFunction::getMatrices() const
{
  Matrices matrices;
  matrices.reserve(mInputs.size());
  for (const ExternalDataPtr& input : mInputs)
    for (size_t i = 0, count = input->isCollection() ? input->getDataCount() : 1; i < count; ++i)
    {
      const auto data = boost::dynamic_pointer_cast<const aux::MatData>(input->getData(i));
      if (!input->isCollection() || (data && !data->isEmpty()))
        matrices.push_back(data ? data->getData() : cv::Mat());
    }
  return matrices;
}

bool MatrixFunction::isComplete(const Matrices& inputs) const
{
  for (size_t i = 0; i < mInputs.size(); ++i)
    if (mInputs[i]->isMandatory() && inputs[i].empty())
      return false;
  // A step with nothing but an empty collection gets no matrices at all and counts as incomplete.
  return !inputs.empty();
}

void MatrixFunction::compute(const Arguments&)
{
  const Matrices inputs = getMatrices();
  // If only an input other than the first is missing, or there are no matrices at all, neither
  // branch runs and the output stays.
  if (isComplete(inputs))
    mOutput->setData(calculateContained(inputs));
  else if (!inputs.empty() && inputs.front().empty())
    mOutput->setData(mWithoutInput);
}

namespace
{
/// Such as "2x3 CV_32F".
std::string describe(const cv::Mat& matrix)
{
  std::vector<std::string> sizes;
  for (int i = 0; i < matrix.dims; ++i)
    sizes.push_back(std::to_string(matrix.size[i]));
  return aux::join(sizes, "x") + " " + aux::math::matrixTypeToString(matrix);
}
}

cv::Mat MatrixFunction::calculateContained(const Matrices& inputs)
try
{
  return calculate(inputs);
}
catch (const cv::Exception& error) // names neither the sizes nor the types that did not fit
{
  // The step's own requirement takes precedence over the library's wording, if there is one.
  LIRKA_THROW(aux::ValidationFailedException, describeMisfit(inputs, mRequirement.empty() ? error.err : mRequirement));
}
catch (aux::FailedAssertionException& error)
{
  // Changed by reference and thrown on, so the exception keeps its type.
  error.setMessage(describeMisfit(inputs, error.getMessage()));
  throw;
}

// Gives, for instance, "The step cannot calculate with inputs of 2x3 CV_32F and 3x1 CV_32F: " and
// then the fault. Empty inputs are left out.
std::string MatrixFunction::describeMisfit(const Matrices& inputs, const std::string& fault) const
{
  std::vector<std::string> descriptions;
  for (const cv::Mat& input : inputs)
    if (!input.empty())
      descriptions.push_back(describe(input));
  return "The step cannot calculate with inputs of " + aux::join(descriptions, " and ") + ": " + fault;
}

void MatrixFunction::inputConnectionChanged(const std::string& name)
{
  followInput(name);
  callComputeWithoutTriggering();
}

void MatrixFunction::followInput(const std::string& name)
{
  // Whether the other compared inputs are valid depends on the size of this one, so they are
  // judged again before their matrices are used below.
  for (const std::string& other : mComparedInputs)
    if (other != name)
      redetermineInputValidity(other);
  const bool isFirst = name == mInputs.front()->getName();
  const aux::ConstMatDataPtr first = snapshotOf(mInputs.front()->getData());
  // Before the output gets another shape, since those who hear of that look at its annotations, too.
  changeData([&] {
    showIncomplete(isFirst);
    // Called for its effect on the parameter; the number itself is not needed here.
    for (const auto& [input, parameter] : mReplaced)
      numberOr(getMatrices()[input], *parameter);
  });
  // Stays outside changeData(), because adaptTo() is to run without a lock.
  if (isFirst && first && !first->isEmpty())
    adaptTo(first->getData());
}

void MatrixFunction::showIncomplete(bool isFirst)
{
  const auto first = boost::dynamic_pointer_cast<const aux::MatData>(mInputs.front()->getData());
  if (mWhileIncomplete == CLEARS_OUTPUT && !isComplete(getMatrices()))
    mOutput->setData(mWithoutInput);
  // Cloned, so that the output does not share its elements with the source of the input. Without a
  // first input this clears the output.
  if (isFirst && mWhileIncomplete == SHOWS_FIRST_INPUT)
    mOutput->setData(getMatrices().front().clone());
  // A source without a picture says nothing about the one that the output keeps.
  if (isFirst && first && !first->isEmpty() && mCopiesAnnotations)
    mOutput->copyAnnotationsFrom(first);
}
}
