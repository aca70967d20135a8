/*
 * Checks parameters that hold objects of a class hierarchy, one as a single object and one as a
 * list. Small shape classes are registered by name with a shared factory before the tests run, and
 * a drawing owns one parameter of each kind. The tests change a drawing through these parameters
 * and compare a line of text with the type and size of its objects. Further tests look at the
 * locks that objects share with their owner and at refused types and indices.
 */
#include "auxiliaries/ObjectListParameterTemplate.h"
#include "auxiliaries/ObjectParameterTemplate.h"

#include "auxiliaries/NumericParameter.h"

#include <atomic>
#include <boost/property_tree/ptree.hpp>
#include <gtest/gtest.h>
#include <thread>

using namespace lirka::aux;

namespace
{
class Shape : public Configurable
{
public:
  // Objects made by type name get the default size of 1, which tells them from the 5 and 2 that a
  // new drawing starts with.
  explicit Shape(double initial = 1) : size(new DoubleParameter(this, "size", initial)) {}
  boost::intrusive_ptr<DoubleParameter> size;
};
class Circle : public Shape
{
  using Shape::Shape;
};
class Square : public Shape
{
  using Shape::Shape;
};
class Labelled : public Shape
{
  // Has the same name as the entry under which an object parameter writes the class of its object,
  // so the two could be mixed up.
  boost::intrusive_ptr<StringParameter> type{new StringParameter(this, "type", "plain")};
};
// Left out of the registration below on purpose, so that a parameter holding it is refused.
class Unregistered : public Shape
{};
using ShapePtr = boost::shared_ptr<Shape>;

const bool registered = [] {
  const auto factories = Singleton<FactoryManager<ShapePtr>>::getInstance();
  factories->registerType<boost::shared_ptr<Circle>>("circle");
  factories->registerType<boost::shared_ptr<Square>>("square");
  factories->registerType<boost::shared_ptr<Labelled>>("labelled");
  return true;
}();

class Drawing : public Configurable
{
public:
  Drawing()
    : frame(new ObjectParameterTemplate<Shape>(this, "frame", boost::make_shared<Circle>(5))),
      shapes(new ObjectListParameterTemplate<Shape>(this, "shapes", {boost::make_shared<Square>(2)}))
  {}
  boost::intrusive_ptr<ObjectParameterTemplate<Shape>> frame;
  boost::intrusive_ptr<ObjectListParameterTemplate<Shape>> shapes;
};

// The tests get their drawings here, so postConstructor() has run before they use one.
boost::shared_ptr<Drawing> makeDrawing()
{
  const auto drawing = boost::make_shared<Drawing>();
  drawing->postConstructor();
  return drawing;
}

/// "circle 5, square 2"
std::string describe(const Drawing& drawing)
{
  std::string text = drawing.frame->getTypeId() + " " + toString(drawing.frame->getValue()->size->getValue());
  for (const ShapePtr& shape : drawing.shapes->getValue())
    text += ", " + drawing.shapes->getTypeOfObject(shape) + " " + toString(shape->size->getValue());
  return text;
}

/// Whether the object's parameter is locked together with its owner's.
bool isLockedWith(const Configurable& owner, const Shape& shape)
{
  owner.lockParameters(LOCK_TYPE_WRITE);
  // A write lock shuts out readers, so a failed try means that the shape's parameter is held. A
  // lock gained by the try has to be given back, or later attempts to write would block.
  const bool isLocked = !shape.size->getLock()->tryLockForRead();
  if (!isLocked)
    shape.size->getLock()->unlock();
  owner.unlockParameters(LOCK_TYPE_WRITE);
  return isLocked;
}
}

TEST(ObjectParameter, bringsBackTypesAndSettingsOfItsObjects)
{
  const auto written = makeDrawing();
  written->frame->setType("square");
  written->frame->getValue()->size->setValue(7);
  // The list goes from "square 2" to "square 2, circle 1" and then, with a circle put in front, to
  // "circle 1, square 2, circle 1". The first of them gets size 3 below.
  written->shapes->pushBack("circle");
  written->shapes->insert(0, "circle");
  written->shapes->at(0)->size->setValue(3);
  ConfigurationNode tree;
  written->writeConfiguration(tree);
  EXPECT_EQ("square", tree.get<std::string>("frame.type"));

  const auto read = makeDrawing();
  EXPECT_EQ("circle 5, square 2", describe(*read));
  read->readConfiguration(tree);
  EXPECT_EQ("square 7, circle 3, square 2, circle 1", describe(*read));
  // Objects made while reading must belong to the drawing that reads, not to the one that wrote.
  EXPECT_EQ(read, read->frame->getValue()->getParent().lock());
  EXPECT_EQ(read, read->shapes->at(2)->getParent().lock());
}

TEST(ObjectParameter, keepsItsClassApartFromAParameterOfThatName)
{
  const auto written = makeDrawing(), read = makeDrawing();
  const auto typeOf = [](const Drawing& drawing) {
    return drawing.frame->getValue()->getParameterAs<StringParameter>("type")->getValue();
  };
  written->frame->setType("labelled");
  ConfigurationNode handWritten;
  handWritten.put("frame.type", "labelled");
  read->readConfiguration(handWritten);
  // The handwritten entry names the class only, so the object's own parameter keeps its default.
  EXPECT_EQ("plain", typeOf(*read));
  written->frame->getValue()->getParameterAs<StringParameter>("type")->setValue("bold");
  ConfigurationNode tree;
  written->writeConfiguration(tree);
  read->readConfiguration(tree);
  EXPECT_EQ("labelled", read->frame->getTypeId());
  EXPECT_EQ("bold", typeOf(*read));
}

TEST(ObjectParameter, makesItsDefaultAnewWhileAListRestoresTheSameObjects)
{
  const auto drawing = makeDrawing();
  const ShapePtr frame = drawing->frame->getValue();
  const ShapePtr shape = drawing->shapes->at(0);
  frame->size->setValue(9);
  shape->size->setValue(9);
  drawing->shapes->removeAll();
  drawing->frame->makeDefault();
  drawing->shapes->makeDefault();
  // The frame gets a new circle of size 5. The list takes back the very square it had at first,
  // which still has the size 9 set above.
  EXPECT_EQ("circle 5, square 9", describe(*drawing));
  EXPECT_NE(frame, drawing->frame->getValue());
}

TEST(ObjectParameter, keepsItsObjectWhenAnotherCannotBeMade)
{
  const auto drawing = makeDrawing();
  EXPECT_THROW(drawing->frame->setType("triangle"), UnknownTypeException);
  EXPECT_THROW(drawing->frame->readFromNode(ConfigurationNode()), boost::property_tree::ptree_bad_path);
  EXPECT_EQ("circle 5, square 2", describe(*drawing));
  const auto refused = [&] {
    new ObjectParameterTemplate<Shape>(drawing.get(), "refused", boost::make_shared<Unregistered>());
  };
  EXPECT_THROW(refused(), UnknownTypeException);
  // The parameter whose constructor threw must not stay registered, or the drawing would refer to
  // an object that no longer exists.
  EXPECT_EQ(2u, drawing->getParameters().size());
}

TEST(ObjectParameter, locksTheObjectsThatAreHeldNow)
{
  const auto drawing = makeDrawing();
  // These pointers keep the former objects alive, so that their locks can still be tried after the
  // exchange.
  const ShapePtr oldFrame = drawing->frame->getValue();
  const ShapePtr oldShape = drawing->shapes->at(0);
  EXPECT_TRUE(isLockedWith(*drawing, *oldFrame));
  EXPECT_TRUE(isLockedWith(*drawing, *oldShape));

  drawing->frame->setType("square");
  drawing->shapes->removeObject(0);
  drawing->shapes->pushBack("circle");
  EXPECT_FALSE(isLockedWith(*drawing, *oldFrame));
  EXPECT_FALSE(isLockedWith(*drawing, *oldShape));
  EXPECT_TRUE(isLockedWith(*drawing, *drawing->frame->getValue()));
  EXPECT_TRUE(isLockedWith(*drawing, *drawing->shapes->at(0)));
}

TEST(ObjectParameter, mayBeExchangedWhileAStepUsesIt)
{
  const auto drawing = makeDrawing();
  std::atomic<bool> isEdited{true};
  std::atomic<int> rounds{0};
  std::thread step([&] {
    for (; isEdited; ++rounds)
    {
      // While this lock is held the objects may not be exchanged. Otherwise unlocking would meet
      // other objects than locking did, and the former ones would stay locked.
      drawing->lockParameters(LOCK_TYPE_READ);
      EXPECT_GT(drawing->frame->getValue()->size->getValue(), 0);
      for (const ShapePtr& shape : drawing->shapes->getValue())
        EXPECT_GT(shape->size->getValue(), 0);
      drawing->unlockParameters(LOCK_TYPE_READ);
    }
  });
  // Both conditions together make sure that at least 100 exchanges and 100 rounds of the reader
  // have taken place.
  for (int i = 0; i < 100 || rounds < 100; ++i)
  {
    drawing->frame->setType(i % 2 ? "circle" : "square");
    // Adding before removing keeps at least one object in the list.
    drawing->shapes->pushBack("circle");
    drawing->shapes->removeObject(0);
  }
  isEdited = false;
  step.join();
  for (QReadWriteLock* lock : {drawing->frame->getLock(), drawing->shapes->getLock()})
  {
    EXPECT_TRUE(lock->tryLockForWrite()) << "left locked";
    lock->unlock();
  }
}

TEST(ObjectListParameter, announcesWhatReadingRemovesAndAdds)
{
  const auto drawing = makeDrawing();
  drawing->shapes->pushBack("circle");
  std::string events;
  drawing->shapes->connectToObjectAddedSignal([&](int index) { events += " +" + toString(index); });
  drawing->shapes->connectToObjectRemovedSignal([&](int index) { events += " -" + toString(index); });
  ConfigurationNode list;
  // put() would overwrite the first "square" with the second; push_back() keeps entries with equal
  // keys and their order.
  for (const char* type : {"square", "circle", "square"})
    list.push_back({type, ConfigurationNode()});
  drawing->shapes->readFromNode(list);
  // Removal starts at the end, so the indices of the objects still to be removed stay valid. Then
  // the three new ones arrive in order, with size 1 as their nodes are empty.
  EXPECT_EQ(" -1 -0 +0 +1 +2", events);
  EXPECT_EQ("circle 5, square 1, circle 1, square 1", describe(*drawing));
}

TEST(ObjectListParameter, refusesIndicesOutsideTheList)
{
  const auto drawing = makeDrawing();
  // The list holds one object, so index 1 is the first that names none.
  EXPECT_THROW(drawing->shapes->removeObject(1), IndexOutOfRangeException);
  EXPECT_THROW(drawing->shapes->insert(2, "circle"), FailedAssertionException);
  try
  {
    drawing->shapes->getConfigurableChild(1);
    FAIL();
  }
  catch (const FailedAssertionException& error)
  {
    EXPECT_EQ("Assertion failed: index < this->size()", error.getMessage());
  }
  EXPECT_EQ(1u, drawing->shapes->size());
}

TEST(ObjectListParameter, offersOnlyAllowedTypes)
{
  const auto drawing = makeDrawing();
  std::vector<std::string> types;
  drawing->shapes->listTypes(types);
  EXPECT_EQ((std::vector<std::string>{"circle", "labelled", "square"}), types);
  drawing->shapes->setAllowedTypes({"square"});
  // Emptied so that the result does not depend on whether listTypes() appends.
  types.clear();
  drawing->shapes->listTypes(types);
  EXPECT_EQ(std::vector<std::string>{"square"}, types);
}
