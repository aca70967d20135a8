/*
 * Checks a step that draws a solid at a target position in the global scene. The step is driven
 * through its input and parameters, and the result is read back from the scene, which all tests
 * here share. The solid leaves the scene with its input or its step, so each test starts with an
 * empty scene as long as the former one cleaned up.
 */
#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/Cone.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gl/Pyramid.h"
#include "auxiliaries/gl/Sphere.h"
#include "auxiliaries/gl/Torus.h"
#include "tests/processing/StepTester.h"

using namespace lirka;
using namespace lirka::test;

namespace
{
aux::gl::GlobalScene& scene() { return *aux::Singleton<aux::gl::GlobalScene>::getInstance(); }

cv::Vec3f placeOf(const aux::gl::ObjectVisualization& solid)
{
  // The first three entries of the fourth column are the translation of the transformation.
  return cv::Mat(solid.getLocalCoordinateFrame()->getTransformation().col(3).rowRange(0, 3));
}

/// The one solid in the scene.
template<class Shape = aux::gl::ObjectVisualization> Shape& solid()
{
  EXPECT_EQ(1, scene().getNumberOfObjectVisualizations());
  // The cast to a reference throws if the solid has another shape, which fails the test.
  return dynamic_cast<Shape&>(*scene().getObjectVisualization(0));
}

const cv::Vec3f TARGET(1, 2, 3);
}

TEST(ShapeVisualisationTest, showsTheTargetWhileThereIsOne)
{
  {
    StepTester step("lirka.processing.steps.ShapeVisualisation");
    EXPECT_TRUE(scene().isEmpty());
    step.input("target position", cv::Mat(TARGET));
    EXPECT_EQ(.1, solid<aux::gl::Sphere>().radius());
    EXPECT_EQ(1, solid().getColorG());
    // The sphere rests on the target: its centre is one radius higher, 3 + 0.1.
    EXPECT_EQ(cv::Vec3f(1, 2, 3.1f), placeOf(solid()));
    step.disconnect("target position");
    EXPECT_TRUE(scene().isEmpty());
    step.input("target position", cv::Mat(TARGET).t());
    EXPECT_EQ(cv::Vec3f(1, 2, 3.1f), placeOf(solid()));
  }
  EXPECT_TRUE(scene().isEmpty()) << "The step has gone.";
}

TEST(ShapeVisualisationTest, exchangesTheShapeAtOnce)
{
  StepTester step("lirka.processing.steps.ShapeVisualisation");
  step.set("length", "0.2").set("width", "0.3").set("height", "0.4").set("radius", "0.05");
  step.input("target position", cv::Mat(TARGET));
  struct Row
  {
    const char* shape;
    float offset;
    const char* constant;
  };
  // Block, Cylinder and Pyramid are raised by half the height, 0.4 / 2, and Sphere and Torus by
  // the radius parameter. The constant parameter is one that the shape does not use. The row
  // "none" repeats the values of the Torus, so it has to follow it.
  const Row rows[]{{"Block", .2f, "radius"},  {"Cone", 0, "width"},       {"Cylinder", .2f, "length"},
                   {"Prism", 0, "radius"},    {"Pyramid", .2f, "radius"}, {"Sphere", .05f, "height"},
                   {"Torus", .05f, "height"}, {"none", .05f, "height"}};
  for (const Row& row : rows)
  {
    SCOPED_TRACE(row.shape);
    step.set("shape", row.shape);
    EXPECT_EQ(TARGET + cv::Vec3f(0, 0, row.offset), placeOf(solid()));
    EXPECT_TRUE(step->getParameter(row.constant)->isConstant());
  }
  step.set("shape", "Pyramid").set("colour", "purple");
  // The length of the pyramid comes from the width parameter, and its width from the length
  // parameter.
  EXPECT_EQ(.3, solid<aux::gl::Pyramid>().length());
  EXPECT_EQ(.2, solid<aux::gl::Pyramid>().width());
  // With colour values between 0 and 1, this is 1 only for full red and blue without green.
  EXPECT_EQ(1, solid().getColorR() * solid().getColorB() - solid().getColorG());
  step.set("shape", "Torus");
  EXPECT_EQ(.3, solid<aux::gl::Torus>().radius());
  EXPECT_EQ(.05, solid<aux::gl::Torus>().thickness());
}

TEST(ShapeVisualisationTest, takesPointsOfFloatsOnly)
{
  struct Row
  {
    cv::Mat target;
    proc::DataSlot::VALIDITY validity;
  };
  const Row rows[]{{cv::Mat::zeros(1, 3, CV_32F), proc::DataSlot::VALIDITY_VALID},
                   {cv::Mat::zeros(3, 1, CV_64F), proc::DataSlot::VALIDITY_ERROR},
                   {cv::Mat::zeros(4, 1, CV_32F), proc::DataSlot::VALIDITY_ERROR}};
  for (const Row& row : rows)
  {
    // A new step for each row keeps an earlier verdict from showing through.
    StepTester step("lirka.processing.steps.ShapeVisualisation");
    step.input("target position", row.target);
    EXPECT_EQ(row.validity, step->getInputValidity("target position"));
  }
}
