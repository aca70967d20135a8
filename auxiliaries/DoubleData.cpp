/*
 * Writes the number into a 1x1 matrix, in place if it fits already, so objects that share it
 * change too.
 */
#include "auxiliaries/DoubleData.h"

namespace lirka::aux
{
void DoubleData::setData(double value)
{
  mData.create(1, 1, CV_64F);
  mData.at<double>(0) = value;
}
}
