/*
 * Checks the bookkeeping of a scene, without drawing it: the indices given to new objects, removal
 * by name and by pointer, and the signal sent on changes. A second test covers the limits of an
 * object's colours.
 */
#include "auxiliaries/gl/Scene.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/ObjectVisualization.h"

#include <gtest/gtest.h>

using namespace lirka::aux;

namespace
{
// Since drawing does nothing, the tests can fill a scene with it and look only at names, order and
// colours.
class Thing : public gl::ObjectVisualization
{
public:
  explicit Thing(const char* name) : ObjectVisualization(boost::make_shared<LocalCoordinateFrame>(), "thing", 1, 0, 0)
  {
    setObjectName(name);
  }
  void draw() override {}
};
}

TEST(SceneTest, removesAllObjectsOfAName)
{
  gl::Scene scene;
  int changes = 0;
  scene.connectToSceneChangedSignal([&] {
    ++changes;
    // The scene is asked from inside its own signal, so it must be able to answer while it
    // announces a change.
    scene.isEmpty(); // Listeners look at the scene.
  });
  const auto kept = boost::make_shared<Thing>("b");
  EXPECT_EQ(scene.addObjectVisualization(boost::make_shared<Thing>("a")), 0);
  EXPECT_EQ(scene.addObjectVisualization(boost::make_shared<Thing>("a")), 1);
  EXPECT_EQ(scene.addObjectVisualization(kept), 2);
  scene.deleteObjectVisualization("a");
  scene.deleteObjectVisualization("a");
  // Three additions and two removed objects make five changes.
  EXPECT_EQ(changes, 5);
  ASSERT_EQ(scene.getNumberOfObjectVisualizations(), 1);
  EXPECT_EQ(scene.getObjectVisualization(0), kept);
  // The object was added at index 2 and has moved up to 0, so it is found by its pointer and not
  // by its old place.
  scene.deleteObjectVisualizationPtr(kept);
  EXPECT_TRUE(scene.isEmpty());
}

TEST(SceneTest, keepsColoursInTheirRange)
{
  Thing thing("a");
  EXPECT_EQ(thing.getColorR(), 1);
  // Values beyond the range from 0 to 1 are cut to its nearer end, so 2 becomes 1 and -1 becomes
  // 0.
  thing.setColor(2, -1, 0.5);
  EXPECT_EQ(thing.getColorR(), 1);
  EXPECT_EQ(thing.getColorG(), 0);
  EXPECT_EQ(thing.getColorB(), 0.5);
}
