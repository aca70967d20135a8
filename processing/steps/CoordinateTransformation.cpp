/*
 * Resamples planes between Cartesian and polar or log-polar grids through lookup maps. calculate()
 * picks the plane out of the input's sizes, has createMaps() renew the maps if they were made for
 * another size, and then remaps the plane itself or a volume slice by slice. The maps run
 * backwards: for each element of the result they name the place in the input to read. Parameters
 * act on the maps alone, so a change just marks these as outdated and asks for a new computation.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/annotation/Dimensions.h"
#include "auxiliaries/math/tools.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/OwnedData.h"
#include "processing/matrices.h"
#include "processing/steps/MatrixFunction.h"

#include <cmath>
#include <functional>
#include <opencv2/imgproc.hpp>

namespace lirka::proc::steps
{
class TransformationDirection : public aux::EnumType<TransformationDirection>
{
public:
  static constexpr unsigned int Forward = 0;
  static constexpr unsigned int Backward = 1;

  static std::string prefix() { return "TransformationDirection::"; }
  static void construct(aux::EnumBase& table)
  {
    table.def(aux::Enum(Forward, "Forward", "Forward"));
    table.def(aux::Enum(Backward, "Backward", "Backward"));
  }
};

class TransformationType : public aux::EnumType<TransformationType>
{
public:
  static constexpr unsigned int CartPolar = 0;
  static constexpr unsigned int CartLogPolar = 1;

  static std::string prefix() { return "TransformationType::"; }
  static void construct(aux::EnumBase& table)
  {
    table.def(aux::Enum(CartPolar, "CartPolar", "Cart <-> Polar"));
    table.def(aux::Enum(CartLogPolar, "CartLogPolar", "Cart <-> LogPolar"));
  }
};

/// Turns images into polar ones, whose rows are angles and whose columns are distances from the centre, and back.
///
/// The maps say where each element of the result lies in the input. They are made anew when the input has got another
/// size or a parameter has changed.
class CoordinateTransformation : public MatrixFunction
{
public:
  CoordinateTransformation();

private:
  /// Where an element of the result lies in the input, by its row and column.
  using Position = std::function<cv::Point2d(int, int)>;

  cv::Mat calculate(const Matrices& inputs) override;
  cv::Mat transform(const cv::Mat& input) const;
  cv::Mat transformSlices(const cv::Mat& volume, int sliced);
  void adaptTo(const cv::Mat& input) override;
  void inputConnectionChanged(const std::string& name) override;
  void parametersChanged();
  void labelDimensions();

  void createMaps(const cv::Size& plane);
  cv::Size findResultSize(const cv::Size& plane) const;
  Position getPosition(const cv::Size& plane) const;
  Position getPolarPosition(const cv::Size& plane) const;
  Position getCartesianPosition() const;

  bool isForward() const { return mDirection->getValue() == TransformationDirection::Forward; }
  bool isLogarithmic() const { return mType->getValue() == TransformationType::CartLogPolar; }

  static constexpr double HIGHEST_RATE = 100;
  static constexpr double HIGHEST_MAGNITUDE = 1000;
  static constexpr unsigned int HIGHEST_SIZE = std::numeric_limits<unsigned int>::max();

  const boost::intrusive_ptr<aux::EnumParameter> mType =
    new aux::EnumParameter(this, "transformation type", TransformationType::typePtr(), TransformationType::CartPolar);
  const boost::intrusive_ptr<aux::EnumParameter> mDirection = new aux::EnumParameter(
    this, "transformation direction", TransformationDirection::typePtr(), TransformationDirection::Forward);
  const boost::intrusive_ptr<aux::DoubleParameter> mSamplesPerDegree =
    new aux::DoubleParameter(this, "samples per degree", 1, 0.001, HIGHEST_RATE);
  const boost::intrusive_ptr<aux::DoubleParameter> mSamplesPerDistance =
    new aux::DoubleParameter(this, "samples per distance", 1, 0.001, HIGHEST_RATE);
  const boost::intrusive_ptr<aux::UIntParameter> mRows = new aux::UIntParameter(this, "rows size", 50, 1, HIGHEST_SIZE);
  const boost::intrusive_ptr<aux::UIntParameter> mColumns =
    new aux::UIntParameter(this, "cols size", 50, 1, HIGHEST_SIZE);
  const boost::intrusive_ptr<aux::DoubleParameter> mMagnitudeForward =
    new aux::DoubleParameter(this, "magnitude forward", 10, 0, HIGHEST_MAGNITUDE);
  const boost::intrusive_ptr<aux::DoubleParameter> mMagnitudeBackward =
    new aux::DoubleParameter(this, "magnitude backward", 10, 0, HIGHEST_MAGNITUDE);
  const boost::intrusive_ptr<aux::BoolParameter> mFillCenter = new aux::BoolParameter(this, "fill center", false);
  const boost::intrusive_ptr<aux::UIntParameter> mSlicedDimension =
    new aux::UIntParameter(this, "sliced dimension", 0, 0, 2);

  // The plain float maps, offered as buffers to look at. Remapping itself uses the two matrices
  // below.
  const aux::MatDataPtr mMapX = boost::make_shared<aux::MatData>();
  const aux::MatDataPtr mMapY = boost::make_shared<aux::MatData>();
  cv::Mat mPixels;    // the maps in the form that is fast to use
  cv::Mat mFractions; // between those pixels
  // Size of the input plane that the maps were made for. An empty size marks them as outdated,
  // since it differs from that of an input with elements.
  cv::Size mMappedPlane;
};

CoordinateTransformation::CoordinateTransformation()
  : MatrixFunction({{"input", typecheck::Matrix().addAcceptedDimensionalityRange(2, 3)}}, "result")
{
  copyAnnotations();
  declareBuffer("map (X)", mMapX);
  declareBuffer("map (Y)", mMapY);
  // Before anything is connected, the output already is a plane: steps behind it would drop what they hold for the
  // second dimension, and lose it with saving.
  createMaps(cv::Size(50, 50));
  // With the default parameters, half the diagonal of 50 x 50 is 35.36, so the output starts with
  // 360 rows and 35 columns.
  setResult(cv::Mat::zeros(mPixels.size(), CV_32F));
  // Only volumes have slices to choose between. adaptTo() frees the parameter when one arrives.
  mSlicedDimension->setConstant(true);
  // Must follow setResult(), as the labels are attached to the data in the output slot.
  labelDimensions();
  onChangeOf({mDirection}, &CoordinateTransformation::labelDimensions);
  // The direction is in both lists, since it decides the labels as well as the maps.
  onChangeOf({mType, mDirection, mSamplesPerDegree, mSamplesPerDistance, mRows, mColumns, mMagnitudeForward,
              mMagnitudeBackward, mFillCenter, mSlicedDimension},
             &CoordinateTransformation::parametersChanged);
}

void CoordinateTransformation::parametersChanged()
{
  // Beside a running computation, createMaps() could store its plane after this reset, and maps
  // made with the old parameters would pass as current.
  changeData([this] { mMappedPlane = cv::Size(); });
  recompute();
}

void CoordinateTransformation::adaptTo(const cv::Mat& input)
{
  mSlicedDimension->setConstant(aux::math::getDimensionalityOf(input) < 3);
}

void CoordinateTransformation::inputConnectionChanged(const std::string& name)
{
  followInput(name);
  labelDimensions(); // The output has got the annotations of the input.
  callComputeWithoutTriggering();
}

void CoordinateTransformation::labelDimensions()
{
  const auto labels = boost::make_shared<aux::annotation::Dimensions>(2);
  labels->setLabel(0, isForward() ? "angle" : "y");
  labels->setLabel(1, isForward() ? "distance" : "x");
  changeData([&] { getOutputSlot("result")->getData()->setAnnotation(labels); });
}

// Transforming

cv::Mat CoordinateTransformation::calculate(const Matrices& inputs)
{
  const cv::Mat& input = inputs.front();
  const bool hasSlices = aux::math::getDimensionalityOf(input) == 3;
  const auto sliced = static_cast<int>(std::min(mSlicedDimension->getValue(), 2u)); // Files may hold anything.
  // The two dimensions that remain keep their order, and cv::Size takes the width first. A volume
  // of 10 x 20 x 30 that is sliced along dimension 1 gives planes of 10 rows and 30 columns.
  const cv::Size plane =
    hasSlices ? cv::Size(input.size[sliced == 2 ? 1 : 2], input.size[sliced == 0 ? 1 : 0]) : input.size();
  if (plane != mMappedPlane)
    createMaps(plane);
  return hasSlices ? transformSlices(input, sliced) : transform(input);
}

cv::Mat CoordinateTransformation::transform(const cv::Mat& input) const
{
  return calculateWithCommonTypes(input, [this](const cv::Mat& plane) {
    // Elements that come from beyond the input stay 0, or wrap around where the input's border is an angle.
    cv::Mat result = cv::Mat::zeros(mPixels.size(), plane.type());
    // The zeros last only because the result already has the size and type that remap() needs;
    // otherwise it would allocate new memory. Wrapping closes the circle on the way back: with 360
    // rows, position 359.5 blends rows 359 and 0.
    cv::remap(plane, result, mPixels, mFractions, cv::INTER_LINEAR,
              isForward() ? cv::BORDER_TRANSPARENT : cv::BORDER_WRAP);
    return result;
  });
}

cv::Mat CoordinateTransformation::transformSlices(const cv::Mat& volume, int sliced)
{
  std::vector<int> sizes = {mPixels.rows, mPixels.cols};
  // The number of slices returns to its old place. Planes of 10 x 30 become 360 x 15 with the
  // default parameters, so 20 of them along dimension 1 make a result of 360 x 20 x 15.
  sizes.insert(sizes.begin() + sliced, volume.size[sliced]);
  cv::Mat result(sizes, volume.type());
  // From here on, the sizes describe a single slice of the result, such as 360 x 1 x 15.
  sizes[sliced] = 1;
  for (int i = 0; i < volume.size[sliced]; ++i)
  {
    std::vector<cv::Range> slice(3, cv::Range::all());
    slice[sliced] = cv::Range(i, i + 1);
    // Slices along dimension 1 or 2 lie scattered in the volume. The copy is contiguous, which the
    // next line needs to view the same memory as a plane. It must also outlive that view.
    const cv::Mat part = volume(slice).clone();
    // Relies on calculate() having made the maps for this very plane, so that mMappedPlane is the
    // size of the slice.
    const cv::Mat transformed = transform(cv::Mat(mMappedPlane, part.type(), part.data));
    // A view into the result. copyTo() writes through it as long as size and type agree, which is
    // why the transformed plane gets three dimensions first.
    cv::Mat target = result(slice);
    cv::Mat(sizes, part.type(), transformed.data).copyTo(target);
  }
  return result;
}

// Maps

void CoordinateTransformation::createMaps(const cv::Size& plane)
{
  // Both calls throw on unusable parameters. They come before anything is replaced, so the old
  // maps and their plane still belong together afterwards.
  const cv::Size size = findResultSize(plane);
  const Position positionOf = getPosition(plane);
  cv::Mat x(size, CV_32F), y(size, CV_32F);
  for (int row = 0; row < size.height; ++row)
    for (int column = 0; column < size.width; ++column)
    {
      const cv::Point2d position = positionOf(row, column);
      // x is a column of the input and y a row, as remap() expects, while positionOf() takes the
      // row first.
      x.at<float>(row, column) = static_cast<float>(position.x);
      y.at<float>(row, column) = static_cast<float>(position.y);
    }
  // Splits each position into a whole pixel and a fraction in steps of 1/32: 12.5 becomes pixel 12
  // and 16 steps.
  cv::convertMaps(x, y, mPixels, mFractions, CV_16SC2);
  mMapX->setData(x);
  mMapY->setData(y);
  mMappedPlane = plane;
}

cv::Size CoordinateTransformation::findResultSize(const cv::Size& plane) const
{
  // Doubles, because the parameters reach 4294967295, which an int could not hold until the check
  // below.
  double rows = mRows->getValue(), columns = mColumns->getValue();
  if (isForward())
  {
    // Half the diagonal reaches the corners: an image of 640 x 480 has the radius 400, and two
    // samples per distance make 800 columns of it.
    const auto radius = static_cast<float>(std::hypot(plane.height, plane.width) * 0.5);
    rows = std::floor(mSamplesPerDegree->getValue() * 360);
    columns = std::floor(radius * mSamplesPerDistance->getValue());
  }
  constexpr double LIMIT = std::numeric_limits<short>::max(); // of the library
  // The parameters allow more than fits: 100 samples per degree would make 36000 rows, and 0.001
  // would make none.
  if (!(rows >= 1 && columns >= 1 && rows < LIMIT && columns < LIMIT))
    LIRKA_THROW(aux::RangeException, "The result would have " + std::to_string(static_cast<long long>(rows))
                                       + " rows and " + std::to_string(static_cast<long long>(columns))
                                       + " columns. Both must lie between 1 and 32766.");
  aux::math::checkTotalSize({static_cast<unsigned int>(rows), static_cast<unsigned int>(columns)});
  return cv::Size(static_cast<int>(columns), static_cast<int>(rows));
}

CoordinateTransformation::Position CoordinateTransformation::getPosition(const cv::Size& plane) const
{
  // isForward() would take any unknown number for backward, so such values have to stop here. The
  // bounds are the highest ids; a new entry in either enumeration must move them.
  if (mDirection->getValue() > TransformationDirection::Backward)
    LIRKA_THROW(aux::UnknownTypeException, "Selected coordinate transformation direction unknown.");
  if (mType->getValue() > TransformationType::CartLogPolar)
    LIRKA_THROW(aux::UnknownTypeException, "Selected coordinate transformation type unknown.");
  return isForward() ? getPolarPosition(plane) : getCartesianPosition();
}

CoordinateTransformation::Position CoordinateTransformation::getPolarPosition(const cv::Size& plane) const
{
  const cv::Point center(plane.width / 2, plane.height / 2);
  const auto degrees = static_cast<float>(1 / mSamplesPerDegree->getValue());
  const auto distance = static_cast<float>(1 / mSamplesPerDistance->getValue());
  const auto angleOf = [=](int row) { return row * degrees * CV_PI / 180; };
  if (!isLogarithmic())
    return [=](int row, int column) {
      const double angle = angleOf(row);
      // Angle 0 points along the columns, and the minus turns counterclockwise, as rows count
      // downwards. Around the centre (25, 25), row 90 and column 10 read the point (25, 15) at one
      // sample per degree and distance.
      return cv::Point2d(center.x + column * distance * std::cos(angle),
                         center.y - column * distance * std::sin(angle));
    };
  // Measured from the direction of the rows on, as the way back does.
  return [=, magnitude = static_cast<float>(mMagnitudeForward->getValue())](int row, int column) {
    // Distances grow exponentially from 1 at column 0. With magnitude 10 and one sample per
    // distance, column 23 lies at radius 9.97, and the logarithm on the way back turns that into
    // 23 again.
    const double angle = angleOf(row), radius = std::exp(column * distance / magnitude);
    return cv::Point2d(center.x + radius * std::sin(angle), center.y + radius * std::cos(angle));
  };
}

CoordinateTransformation::Position CoordinateTransformation::getCartesianPosition() const
{
  // Here the result is the Cartesian side, so its centre follows from the size parameters and not
  // from the input.
  const cv::Point2d center(mColumns->getValue() * 0.5, mRows->getValue() * 0.5);
  const double perDegree = mSamplesPerDegree->getValue(), perDistance = mSamplesPerDistance->getValue();
  const auto rowOf = [=](int row, int column) {
    // Adding 180 moves the angles to 0 to 360, and fmod() makes 360 into 0. An element straight
    // below the centre reads row 0, one to its right the row for 90 degrees.
    return perDegree * std::fmod(std::atan2(center.x - column, center.y - row) * 180 / CV_PI + 180, 360);
  };
  const auto radiusOf = [=](int row, int column) { return std::hypot(column - center.x, row - center.y); };
  if (!isLogarithmic())
    return [=](int row, int column) { return cv::Point2d(perDistance * radiusOf(row, column), rowOf(row, column)); };
  // Filling adds 1 to the radius, so the centre reads column 0. Without it, radii below 1 have
  // negative logarithms and so positions left of the first column. It also shifts the rest: at
  // scale 10, radius 9 reads 23.03 instead of 21.97.
  return [=, scale = mMagnitudeBackward->getValue() * perDistance,
          filling = mFillCenter->getValue() ? 1 : 0](int row, int column) {
    return cv::Point2d(std::log(radiusOf(row, column) + filling) * scale, rowOf(row, column));
  };
}

namespace
{
[[maybe_unused]] const bool declared = declareElement<CoordinateTransformation>(
  {"lirka.processing.steps.CoordinateTransformation", "Algebra", ":/steps/coordinate_transformation.svg",
   "This processing step provides a coordinate transformation using a matrix-remapping function.\nYou can select "
   "either transformation between Cartesian and polar coordinates or Cartesian and log-polar coordinates.\nFor "
   "three-dimensional inputs, this step transforms each slice of the input tensor individually, where slices are "
   "two-dimensional subregions over the last dimension of the tensor."});
}
}
