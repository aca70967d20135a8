/*
 * Keeps the place of an object as a 4 x 4 matrix of floats, with the rotation in the upper left 3
 * x 3 numbers and the translation in the last column. The setters turn units, vectors and matrices
 * into plain floats and write them into the matrix under the write lock. The getters return copies
 * made under the read lock. The lock is not recursive, so a method that holds it must not call
 * another one that takes it.
 */
#include "auxiliaries/LocalCoordinateFrame.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/math/screwCalculus.h"

namespace lirka::aux
{
namespace
{
// Both views share the numbers of the given matrix, so writing through them changes that matrix.
// Rect takes x, y, width and height: (3, 0, 1, 3) is column 3, rows 0 to 2.
cv::Mat rotationIn(const cv::Mat& matrix) { return matrix(cv::Rect(0, 0, 3, 3)); }
cv::Mat translationIn(const cv::Mat& matrix) { return matrix(cv::Rect(3, 0, 1, 3)); }

float metres(const unit::Length& length) { return static_cast<float>(length / unit::DEFAULT_LENGTH_UNIT); }

cv::Matx31f metres(const unit::LengthMatrix& lengths)
{
  cv::Mat numbers;
  // Only the first three numbers are taken, so the four of getTranslation() fit as well. The
  // factor is the size of the unit in metres: 250 in a unit of 0.001 m becomes 0.25.
  lengths.getNumbers()(cv::Rect(0, 0, 1, 3)).convertTo(numbers, CV_32F, metres(lengths.getUnit()));
  return numbers;
}

// The texts of these assertions are part of their messages.
// clang-format off
template<class T> void checkTranslation(const std::vector<T>& translation) { LIRKA_ASSERT(translation.size() >=3); }
void checkRotation(const std::vector<float>& rotation) { LIRKA_ASSERT(rotation.size() >=9); }
// clang-format on
}

// The default values describe the same place as the identity matrix that mTransformation starts
// with, so nothing has to be stored here.
LocalCoordinateFrame::LocalCoordinateFrame()
  : _mInitialTranslation(new DoubleVectorParameter(this, "initial translation", {0, 0, 0})),
    _mInitialRotation(new DoubleVectorParameter(this, "initial rotation", {1, 0, 0, 0, 1, 0, 0, 0, 1}, -1, 1, 0.1))
{}

void LocalCoordinateFrame::readConfiguration(const ConfigurationNode& node)
{
  NamedConfigurable::readConfiguration(node);
  returnToInitialPlace();
}

void LocalCoordinateFrame::returnToInitialPlace()
{
  // Both sizes are checked before the frame changes. Longer lists pass, and their surplus numbers
  // are ignored.
  LIRKA_ASSERT(_mInitialRotation->size() >= 9);
  LIRKA_ASSERT(_mInitialTranslation->size() >= 3);
  const std::vector<double>&rotation = _mInitialRotation->getValue(), &translation = _mInitialTranslation->getValue();
  setRotation(std::vector<float>(rotation.begin(), rotation.end()));
  setTranslation(std::vector<float>(translation.begin(), translation.end()));
}

cv::Mat LocalCoordinateFrame::getTransformation() const
{
  const QReadLocker locker(&mLock);
  // Without clone() the result would share its numbers with the frame, and the caller would use
  // them outside the lock.
  return mTransformation.clone();
}

cv::Mat LocalCoordinateFrame::getRotation() const
{
  const QReadLocker locker(&mLock);
  return rotationIn(mTransformation).clone();
}

unit::LengthMatrix LocalCoordinateFrame::getTranslation() const
{
  const QReadLocker locker(&mLock);
  return {mTransformation.col(3).clone(), unit::DEFAULT_LENGTH_UNIT};
}

// Each call locks on its own, so calls for x, y and z may see different places while another
// thread moves the frame. getTranslation() reads them all at one moment.
unit::Length LocalCoordinateFrame::readTranslation(int row) const
{
  const QReadLocker locker(&mLock);
  return static_cast<double>(mTransformation.at<float>(row, 3)) * unit::DEFAULT_LENGTH_UNIT;
}

unit::Length LocalCoordinateFrame::getTranslationX() const { return readTranslation(0); }
unit::Length LocalCoordinateFrame::getTranslationY() const { return readTranslation(1); }
unit::Length LocalCoordinateFrame::getTranslationZ() const { return readTranslation(2); }

void LocalCoordinateFrame::setTransformation(cv::Mat transformation)
{
  // The views and at<float>() rely on this size and type.
  LIRKA_ASSERT(transformation.size() == cv::Size(4, 4) && transformation.type() == CV_32F);
  const QWriteLocker locker(&mLock);
  mTransformation = transformation;
}

void LocalCoordinateFrame::storeTranslation(const cv::Matx31f& translation)
{
  const QWriteLocker locker(&mLock);
  // The view already has the right size and type, so copyTo() writes into the frame instead of
  // allocating a new matrix.
  cv::Mat(translation).copyTo(translationIn(mTransformation));
}

void LocalCoordinateFrame::addTranslation(const cv::Matx31f& offset)
{
  const QWriteLocker locker(&mLock);
  // Reading and writing happen under one write lock, so offsets added by two threads at once both
  // count.
  translationIn(mTransformation) += cv::Mat(offset);
}

void LocalCoordinateFrame::setTranslation(const unit::Length& x, const unit::Length& y, const unit::Length& z)
{
  storeTranslation({metres(x), metres(y), metres(z)});
}

void LocalCoordinateFrame::setTranslation(const unit::LengthMatrix& translation)
{
  storeTranslation(metres(translation));
}

void LocalCoordinateFrame::setTranslation(const std::vector<float>& translation)
{
  checkTranslation(translation);
  storeTranslation({translation[0], translation[1], translation[2]});
}

void LocalCoordinateFrame::translate(const unit::Length& x, const unit::Length& y, const unit::Length& z)
{
  addTranslation({metres(x), metres(y), metres(z)});
}

void LocalCoordinateFrame::translate(const unit::LengthMatrix& translation) { addTranslation(metres(translation)); }

void LocalCoordinateFrame::translate(const std::vector<unit::Length>& translation)
{
  checkTranslation(translation);
  translate(translation[0], translation[1], translation[2]);
}

void LocalCoordinateFrame::setRotation(const cv::Mat& rotation)
{
  const QWriteLocker locker(&mLock);
  // Crops and converts, so a whole 4 x 4 transformation or a matrix of doubles will do. The
  // translation stays as it is.
  rotationIn(rotation).convertTo(rotationIn(mTransformation), CV_32F);
}

void LocalCoordinateFrame::setRotation(const std::vector<float>& rotation)
{
  checkRotation(rotation);
  setRotation(cv::Mat(cv::Matx33f(rotation.data())));
}

void LocalCoordinateFrame::rotate(unsigned int axis, const unit::PlaneAngle& angle)
{
  LIRKA_ASSERT(axis <= 2);
  // Column 1 of the identity, for example, is (0, 1, 0), the y axis.
  const cv::Matx31f direction = cv::Matx33f::eye().col(static_cast<int>(axis));
  const cv::Mat turn = math::expAxis<float>(cv::Mat(direction), angle / unit::DEFAULT_PLANE_ANGLE_UNIT);
  const QWriteLocker locker(&mLock);
  // Multiplying from the right turns about the frame's own axes: if its x axis points along the
  // outer y, axis 0 turns it about that y.
  const cv::Mat turned = rotationIn(mTransformation) * turn;
  turned.copyTo(rotationIn(mTransformation));
}
}

#include "moc_LocalCoordinateFrame.cpp"
