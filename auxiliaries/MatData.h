#pragma once

#include "auxiliaries/DataTemplate.h"

#include <opencv2/core/mat.hpp>

namespace lirka::aux
{
extern template class DataTemplate<cv::Mat>;

/// A matrix of any element type and number of dimensions: what nearly every step takes and gives.
/// Construction and setData() share the pixels of the given matrix; clone() and copyValueFrom() copy them.
class MatData : public DataTemplate<cv::Mat>
{
public:
  MatData() = default;
  explicit MatData(const cv::Mat& matrix) : DataTemplate(matrix) {}

  /// 0 for a single or no element, 1 for one row or one column, else the matrix's number of dimensions.
  unsigned int getDimensionality() const;
  int getCvType() const { return mData.type(); }
  bool isEmpty() const { return mData.empty(); }

  std::string getDescription() const override;
  /// A line of text: "Mat", the element type and the sizes.
  void serializeHeader(std::ostream& stream, unsigned int mode) const override;
  /// As text all values on one line, column by column, with six digits, or exactly for a stream of a higher precision;
  /// compact the matrix's memory.
  void serializeData(std::ostream& stream, unsigned int mode) const override;
  /// Header, line end and data of one moment.
  void serialize(std::ostream& stream, unsigned int mode) const override;
  /// The mode decides how the data is read, not the header. Text can be read for single-channel floats only.
  /// On failure the old matrix stays.
  void deserialize(std::istream& stream, unsigned int mode) override;
  void copyValueFrom(ConstDataPtr other) override;
  DataPtr clone() const override;

private:
  void writeHeader(std::ostream& stream, unsigned int mode) const;
  void writeData(std::ostream& stream, unsigned int mode) const;
};

using MatDataPtr = boost::shared_ptr<MatData>;
using ConstMatDataPtr = boost::shared_ptr<const MatData>;
}
