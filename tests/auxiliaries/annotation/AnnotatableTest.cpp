/*
 * Checks how annotations are attached to an object, described, replaced and copied. An object
 * holds at most one annotation for each class, and its description joins theirs in order. Copying
 * from another object replaces what the target had, but leaves out annotations and details that
 * apply only to the source's own data.
 */
#include "auxiliaries/Exceptions.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/annotation/Depth.h"
#include "auxiliaries/annotation/Dimensions.h"
#include "auxiliaries/annotation/DiscreteMetric.h"
#include "auxiliaries/annotation/SizesRangeHint.h"
#include "auxiliaries/annotation/ValueRangeHint.h"

#include <gtest/gtest.h>

using namespace lirka::aux;
using namespace lirka::aux::annotation;

namespace
{
const std::string IMPLEMENTATION = "Implementation: <tt>lirka::aux::annotation::Annotatable</tt>";

// Carries one label and one set of positions, the details by which the tests tell a full copy from
// a reduced one. The positions are found again only under the number 4 they were set with.
boost::shared_ptr<Dimensions> labelledDimensions()
{
  const auto dimensions = boost::make_shared<Dimensions>(2);
  dimensions->setLabel(0, "angle");
  dimensions->setSamplingPositions(4, {1, 2});
  return dimensions;
}
}

TEST(Annotatable, holdsOneAnnotationOfEachClassInTheOrderOfTheFirst)
{
  Annotatable object;
  EXPECT_EQ(IMPLEMENTATION, object.getDescription());
  EXPECT_THROW(object.getAnnotation<Depth>(), AnnotationNotFoundException);
  object.setAnnotation(ColorSpace::gray());
  object.setAnnotation(boost::make_shared<Depth>());
  // Takes the place of the gray color space instead of being added at the end, so the description
  // lists it before the depth.
  object.setAnnotation(ColorSpace::bgr());
  EXPECT_EQ("BGR", object.getAnnotation<ColorSpace>()->getChannelCode());
  EXPECT_EQ(IMPLEMENTATION
              + "<hr />Color space with 3 channels: <br />Channel 0: Blue<br />Channel 1: Green"
                "<br />Channel 2: Red<hr />Depth",
            object.getDescription());
  object.removeAnnotation<ColorSpace>();
  // Removing an annotation that is no longer there is allowed and changes nothing.
  object.removeAnnotation<ColorSpace>();
  EXPECT_FALSE(object.hasAnnotation<ColorSpace>());
  EXPECT_TRUE(object.hasAnnotation<Depth>());
}

TEST(Annotatable, copiesWhatHoldsForOtherDataToo)
{
  const auto source = boost::make_shared<Annotatable>();
  source->setAnnotation(ColorSpace::bgra());
  source->setAnnotation(boost::make_shared<ValueRangeHint>(0, 0.5));
  source->setAnnotation(boost::make_shared<SizesRangeHint>(std::vector<math::Limits<double>>{{0, 4}, {1, 2}}));
  source->setAnnotation(labelledDimensions());
  EXPECT_NE(std::string::npos, source->getDescription().find("values should be in the range [0, 0.5]<hr />"
                                                             "dimensions should be in the range [0, 4] [1, 2] <hr />"
                                                             "Dimension 0: angle<br />Dimension 1: "));
  Annotatable target;
  target.setAnnotation(boost::make_shared<DiscreteMetric>());
  // The metric disappears because the target's own annotations are dropped first. The range hints
  // stay behind, as they describe the source's values and sizes.
  target.copyAnnotationsFrom(source);
  EXPECT_FALSE(target.hasAnnotation<DiscreteMetric>());
  EXPECT_FALSE(target.hasAnnotation<ValueRangeHint>());
  EXPECT_FALSE(target.hasAnnotation<SizesRangeHint>());
  // The pointers differ, so the target owns a copy and later changes to one object's color space
  // do not reach the other.
  EXPECT_NE(source->getAnnotation<ColorSpace>(), target.getAnnotation<ColorSpace>());
  EXPECT_EQ(4u, target.getAnnotation<ColorSpace>()->getNumberOfChannels());
  EXPECT_EQ("", target.getAnnotation<Dimensions>()->getLabel(0));
  // Copying from itself must not clear the annotations before they have been read.
  source->copyAnnotationsFrom(source);
  EXPECT_TRUE(source->hasAnnotation<ColorSpace>());
}

TEST(Dimensions, losesLabelsAndPositionsWhenCopiedButNotWhenAssigned)
{
  const auto dimensions = labelledDimensions();
  EXPECT_TRUE(dimensions->hasSamplingPositions(4));
  EXPECT_FALSE(dimensions->hasSamplingPositions(3));
  EXPECT_THROW(dimensions->getLabel(2), FailedAssertionException);
  EXPECT_THROW(dimensions->getSamplingPositions(3), FailedAssertionException);
  // Copy construction keeps only the number of dimensions, whereas the assignment below takes over
  // labels and positions too. Exchanging one for the other would change behaviour.
  Dimensions other(*dimensions);
  EXPECT_EQ(2u, other.getDimensionality());
  EXPECT_EQ("", other.getLabel(0));
  EXPECT_FALSE(other.hasSamplingPositions(4));
  other = *dimensions;
  EXPECT_EQ("angle", other.getLabel(0));
  EXPECT_EQ(2, other.getSamplingPositions(4)[1]);
}
