/*
 * Adds matrices of one size into a result, while single numbers are gathered apart and added to
 * every element at the end. sumSlot() does this for compute() as well as for callers that bring
 * their own matrix, which it replaces if the shape does not suit the terms. After a change of
 * connections the output first becomes zeros in the shape of shapingTerm(), and then the sum is
 * computed without triggering.
 */
#include "processing/steps/Sum.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrices.h"
#include "processing/typecheck/typecheck.h"

namespace lirka::proc::steps
{
Sum::Sum() : mSum(declareMatrixOutput("sum", cv::Mat::zeros(1, 1, CV_32F))), mTerms(declareInputCollection("terms"))
{
  mTerms->setCheck(typecheck::And({typecheck::SameSizedCollection(true, true), typecheck::SameTypeCollection()}));
}

namespace
{
/// Vectors are summed as columns.
cv::Mat zerosForSumOf(const cv::Mat& term) { return zerosLike(asColumn(term)); }
}

void Sum::sumSlot(const ExternalDataPtr& terms, cv::Mat& sum, bool lockInputs)
{
  // Size and type survive this. Without terms, or with single numbers alone, the result therefore
  // keeps its former shape.
  sum.setTo(0);
  bool isFirst = true;
  double scalars = 0;
  for (unsigned int i = 0; i < terms->getDataCount(); ++i)
  {
    const auto data = boost::dynamic_pointer_cast<const aux::MatData>(terms->getData(i));
    if (!data)
      continue;
    // A QReadLocker given a null pointer does nothing. Otherwise the lock lasts until the end of
    // this pass, which covers the use of the term.
    const QReadLocker locker(lockInputs ? &data->getLock() : nullptr);
    const cv::Mat& term = data->getData();
    if (term.empty())
      continue;
    if (aux::math::getDimensionalityOf(term) == 0)
    {
      // Kept apart because a later term may replace the sum and lose what it held. The terms 2,
      // (1, 3) and 1 give (4, 6).
      scalars += aux::math::getMatrixEntry(term, 0);
      continue;
    }
    // The sum may still have the type of former terms.
    if (!aux::math::matrixSizesEqual(term, sum) || (isFirst && term.channels() != sum.channels()))
      sum = zerosForSumOf(term);
    else if (term.depth() >= CV_32F && sum.depth() < CV_32F)
      sum.convertTo(sum, term.depth());
    isFirst = false;
    if (term.channels() != sum.channels())
      LIRKA_THROW(aux::ValidationFailedException, "Cannot add matrices of " + std::to_string(sum.channels())
                                                    + " and of " + std::to_string(term.channels()) + " channels.");
    const bool isTurned = term.size != sum.size; // a row for a column, or for a field of a single row the other way
    // OpenCV adds matrices of different depths only if told the depth of the result, which here is
    // that of the sum.
    cv::add(sum, isTurned ? cv::Mat(term.t()) : term, sum, cv::noArray(), sum.depth());
  }
  if (scalars != 0)
    cv::add(sum, cv::Scalar(scalars), sum);
}

void Sum::compute(const Arguments&) { sumSlot(mTerms, writable(*mSum), false); }

void Sum::inputConnectionChanged(const std::string&)
{
  // The output then keeps its last shape and values.
  if (mTerms->getDataCount() == 0 || !allInputsValid())
    return;
  changeData([this] { mSum->setData(zerosForSumOf(shapingTerm())); });
  callComputeWithoutTriggering();
}

// With single numbers alone the last of them gives the shape; with no matrix at all it is the
// present sum.
cv::Mat Sum::shapingTerm() const
{
  cv::Mat shaping = mSum->getData();
  for (unsigned int i = 0; i < mTerms->getDataCount(); ++i)
    if (const auto term = boost::dynamic_pointer_cast<const aux::MatData>(mTerms->getData(i)))
    {
      shaping = term->getData();
      if (term->getDimensionality() > 0)
        break;
    }
  return shaping;
}

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<Sum>({"lirka.processing.steps.Sum", "Algebra", ":/steps/sum.svg",
                       "Calculates the sum over all inputs. All tensor inputs must have the same size."});
}
}
