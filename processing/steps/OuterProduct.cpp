/*
 * Multiplies the first input, a column, by the transpose of the second. The result has a row for
 * each element of the first and a column for each of the second.
 */
#include "auxiliaries/MatData.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/matrixSnapshot.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Multiplies each element of one vector by each of another.
class OuterProduct : public MatrixFunction
{
public:
  OuterProduct() : MatrixFunction({{"input"}, {"input 2", {}}})
  {
    tellOfMisfits("Both must be columns of floats of the same type.");
    getInputSlot("input 2")->addCheck(
      [first = DataSlotWeakPtr(getFirstInput())](const auto&, const auto& second, auto& info) {
        const ConstDataSlotPtr slot = first.lock();
        if (!slot || !holdsRow(slot->getData()) || !holdsRow(second))
          return DataSlot::VALIDITY_VALID;
        info = "Two rows give a single number, their inner product. Transpose steps make them columns.";
        return DataSlot::VALIDITY_WARNING;
      });
  }

private:
  static bool holdsRow(const aux::ConstDataPtr& data)
  {
    const aux::ConstMatDataPtr matrix = snapshotOf(data);
    // A single element is not taken for a row, since it is just as much a column.
    return matrix && matrix->getData().rows == 1 && matrix->getData().cols > 1;
  }

  void inputConnectionChanged(const std::string& name) override
  {
    // The verdict on the second input depends on the first, so it has to be found again.
    if (name == "input")
      redetermineInputValidity("input 2");
    MatrixFunction::inputConnectionChanged(name);
  }

  // Columns of 3 and 2 elements give 3x1 times 1x2, a 3x2 matrix.
  cv::Mat calculate(const Matrices& inputs) override { return inputs[0] * inputs[1].t(); }
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<OuterProduct>({"lirka.processing.steps.OuterProduct", "Algebra", ":/steps/outer_product.svg",
                                "Implements an outer product between two vectors."});
}
}
