#include "auxiliaries/EnumParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/steps/MatrixFunction.h"

namespace lirka::proc::steps
{
/// Stores the elements of a matrix as numbers of another type. What that cannot hold becomes the nearest that it can.
class MatrixTypeConverter : public MatrixFunction
{
public:
  /// The ids are the depths of the matrix library.
  class MatrixType : public aux::EnumType<MatrixType>
  {
  public:
    static std::string prefix() { return "MatrixType::"; }
    static void construct(aux::EnumBase& table)
    {
      table.def(aux::Enum(CV_8S, "Int8"));
      table.def(aux::Enum(CV_8U, "UInt8"));
      table.def(aux::Enum(CV_32F, "Float"));
      table.def(aux::Enum(CV_64F, "Double"));
    }
  };

  MatrixTypeConverter() : MatrixFunction({{"matrix", typecheck::Matrix()}}, "converted matrix", CLEARS_OUTPUT)
  {
    copyAnnotations();
    triggerOnChangeOf({mTargetType});
  }

private:
  cv::Mat calculate(const Matrices& inputs) override
  {
    cv::Mat converted;
    inputs[0].convertTo(converted, static_cast<int>(mTargetType->getValue().id()));
    return converted;
  }

  const boost::intrusive_ptr<aux::EnumParameter> mTargetType =
    new aux::EnumParameter(this, "target type", MatrixType::typePtr(), CV_32F);
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<MatrixTypeConverter>(
  {"lirka.processing.steps.MatrixTypeConverter", "Programming", ":/steps/matrix_type_conversion.svg",
   "Converts a matrix from one variable type to another, for example from an Integer representation to a Float. Useful "
   "for preprocessing image data."});
}
}
