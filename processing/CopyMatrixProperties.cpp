#include "processing/CopyMatrixProperties.h"

namespace lirka::proc
{
bool CopyMatrixProperties::apply(aux::ConstMatDataPtr input, aux::DataPtr output)
{
  const auto result = boost::dynamic_pointer_cast<aux::MatData>(output);
  LIRKA_ASSERT(result);
  cv::Mat matrix;
  if (input)
  {
    const cv::Mat& model = input->getData();
    matrix = cv::Mat::zeros(model.dims, model.size.p, mChangeType ? mType : model.type());
  }
  const cv::Mat former = result->getData();
  result->setData(matrix);
  return former.type() != matrix.type() || former.size != matrix.size;
}
}
