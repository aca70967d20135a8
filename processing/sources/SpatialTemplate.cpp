/*
 * Draws a cone-shaped pattern around the centre of a plane. Each entry's offset from the centre is
 * turned into an angle and the logarithm of its distance, and the Gauss curves of both are
 * multiplied. The pattern is drawn again only after a parameter has changed, which a flag keeps
 * track of; other triggers leave the output as it is.
 */
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/Step.h"
#include "processing/matrices.h"

namespace lirka::proc::sources
{
/// A cone that opens from the centre of a plane: a Gauss curve of the angle, and one of the logarithm of the distance.
class SpatialTemplate : public Step
{
public:
  SpatialTemplate()
  {
    mIsXMLExportable = true;
    mXMLExportNames = {"size x", "size y", "mu th", "sigma th hor", "mu r", "sigma r"};
    const ParameterList parameters = {mRows, mColumns, mAngle, mAngleSigma, mDistance, mDistanceSigma};
    // Without this the triggered compute() would return early and keep the old pattern.
    onChangeOf(parameters, [this] { mIsDrawn = false; });
    triggerOnChangeOf(parameters);
    recompute();
  }

private:
  void compute(const Arguments&) override
  {
    if (mIsDrawn)
      return;
    cv::Mat_<float> pattern = zerosOfShape(2, {mRows->getValue(), mColumns->getValue()});
    // With 50 rows the centre is 24.5, between two entries; with 51 it is 25 and falls on one.
    const double centreX = (pattern.rows - 1) / 2.0, centreY = (pattern.cols - 1) / 2.0;
    if (!pattern.empty())
      pattern.forEach([&](float& entry, const int* position) {
        entry = static_cast<float>(valueAt(position[0] - centreX, position[1] - centreY));
      });
    mOutput->setData(pattern);
    mIsDrawn = true;
  }

  double valueAt(double x, double y) const
  {
    // The centre has no direction, and the logarithm of its distance would be minus infinity.
    if (x == 0 && y == 0)
      return 0;
    // Takes the short way round the circle: an angle of 3 with a "mu th" of -3 differs by 6, which
    // becomes about -0.28.
    const double angle = std::remainder(std::atan2(y, x) - mAngle->getValue(), 2 * M_PI);
    // "mu r" is compared with the logarithm, not with the distance. In a plane of 50 by 50 the
    // corners are about 34.6 away, whose logarithm is 3.5.
    const double distance = std::log(std::hypot(x, y)) - mDistance->getValue();
    // Adding the exponents multiplies the two curves.
    return std::exp(exponent(angle, mAngleSigma->getValue()) + exponent(distance, mDistanceSigma->getValue()));
  }

  static double exponent(double difference, double sigma) { return -difference * difference / (2 * sigma * sigma); }

  const aux::MatDataPtr mOutput = declareMatrixOutput("spatial pattern");
  const boost::intrusive_ptr<aux::UIntParameter> mRows = new aux::UIntParameter(this, "size x", 50, 1, 1000);
  const boost::intrusive_ptr<aux::UIntParameter> mColumns = new aux::UIntParameter(this, "size y", 50, 1, 1000);
  // An angle of 0 points towards higher rows, and a quarter turn towards higher columns, since x
  // counts rows.
  const boost::intrusive_ptr<aux::DoubleParameter> mAngle = new aux::DoubleParameter(this, "mu th", 0, -M_PI, M_PI);
  const boost::intrusive_ptr<aux::DoubleParameter> mAngleSigma =
    new aux::DoubleParameter(this, "sigma th hor", 0.25, 0, 2);
  const boost::intrusive_ptr<aux::DoubleParameter> mDistance = new aux::DoubleParameter(this, "mu r", 15, 0, 1000);
  const boost::intrusive_ptr<aux::DoubleParameter> mDistanceSigma =
    new aux::DoubleParameter(this, "sigma r", 100, 0, 1000);
  std::atomic<bool> mIsDrawn{false}; // with the present parameters; triggers only pass the pattern on
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<SpatialTemplate>(
  {"lirka.processing.sources.SpatialTemplate", "Sources", ":/steps/spatial_template.svg",
   "Generates a matrix with a Gaussian-shaped cone region. Indices closer to the center of the cone will have higher "
   "values. The cone can be rotated and stretched by the parameters. Use this to generated a template for a spatial "
   "relation (e.g., to the left of). TODO: The parameters need some more explanation."});
}
}
