/*
 * Keeps one solid in the shared scene and moves it to the point that the input gives. Shape,
 * colour and sizes are fixed when a solid is made, so exchangeSolid() builds a new one whenever
 * one of them or the connected data object changes. compute() only moves the present solid. Both
 * may run at the same time, so the pointer to the solid is guarded by a mutex; the solid is in the
 * scene only while there is an input.
 */
#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/NumericParameter.h"
#include "auxiliaries/gl/Block.h"
#include "auxiliaries/gl/Cone.h"
#include "auxiliaries/gl/Cylinder.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gl/Prism.h"
#include "auxiliaries/gl/Pyramid.h"
#include "auxiliaries/gl/Sphere.h"
#include "auxiliaries/gl/Torus.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/Step.h"
#include "processing/typecheck/Coordinates.h"

namespace lirka::proc::steps
{
namespace
{
const char* const TARGET = "target position";

struct RGB
{
  const char* name;
  double red, green, blue;
};

constexpr RGB COLOURS[]{{"red", 1, 0, 0},    {"green", 0, 1, 0}, {"blue", 0, 0, 1},  {"yellow", 1, 1, 0},
                        {"purple", 1, 0, 1}, {"cyan", 0, 1, 1},  {"black", 0, 0, 0}, {"white", 1, 1, 1}};

struct Sizes
{
  double radius, length, width, height;
};

using SolidPtr = aux::gl::ObjectVisualizationPtr;

/// Makes a shape of the given sizes in a frame of its own.
template<class Shape, double Sizes::*... SIZES> SolidPtr make(const Sizes& sizes, const RGB& colour)
{
  // The order of SIZES is that of the constructor's arguments, so each entry of KINDS must list
  // them as its shape takes them.
  return boost::make_shared<Shape>(boost::make_shared<aux::LocalCoordinateFrame>(), (sizes.*SIZES)..., colour.red,
                                   colour.green, colour.blue);
}

struct Kind
{
  const char* name;
  SolidPtr (*make)(const Sizes& sizes, const RGB& colour);
  // These must be the very names given to makeSize(), as exchangeSolid() compares them with the
  // names of the parameters.
  std::set<std::string> sizes; // the parameters that it uses
  // How far its middle lies above the target
  double heights, radii;
};

constexpr auto RADIUS = &Sizes::radius, LENGTH = &Sizes::length, WIDTH = &Sizes::width, HEIGHT = &Sizes::height;

// Stored architectures count on the pyramid's length being the width, and on that being the ring's radius.
const Kind KINDS[]{
  {"Block", make<aux::gl::Block, LENGTH, WIDTH, HEIGHT>, {"length", "width", "height"}, .5, 0},
  {"Cone", make<aux::gl::Cone, RADIUS, HEIGHT>, {"radius", "height"}, 0, 0},
  {"Cylinder", make<aux::gl::Cylinder, RADIUS, HEIGHT>, {"radius", "height"}, .5, 0},
  {"Prism", make<aux::gl::Prism, WIDTH, HEIGHT>, {"width", "height"}, 0, 0},
  {"Pyramid", make<aux::gl::Pyramid, WIDTH, LENGTH, HEIGHT>, {"length", "width", "height"}, .5, 0},
  {"Sphere", make<aux::gl::Sphere, RADIUS>, {"radius"}, 0, 1},
  {"Torus", make<aux::gl::Torus, WIDTH, RADIUS>, {"radius", "width"}, 0, 1},
};
// Positions in COLOURS and KINDS, which must follow when entries are moved there.
constexpr unsigned int GREEN = 1, BLACK = 6, SPHERE = 5;

/// Files may hold names that are none.
template<class Value, size_t SIZE> const Value& choose(const Value (&values)[SIZE], unsigned int id, unsigned int other)
{
  // With seven shapes, an id of 9 gives the entry at the position other, which itself must be
  // within the array.
  return values[id < SIZE ? id : other];
}

template<class Value, size_t SIZE> void defineAll(const Value (&values)[SIZE], aux::EnumBase& table)
{
  // The position in the array is the id, so a new entry belongs at the end if the ids of the
  // others are to stay.
  for (unsigned int id = 0; id < SIZE; ++id)
    table.def(aux::Enum(id, values[id].name));
}
}

/// Shows a point as a solid in the scene that virtual cameras film.
class ShapeVisualisation : public Step
{
public:
  struct Colour : aux::EnumType<Colour>
  {
    static std::string prefix() { return "ShapeVisualisation.Colour."; }
    static void construct(aux::EnumBase& table) { defineAll(COLOURS, table); }
  };
  struct Shape : aux::EnumType<Shape>
  {
    static std::string prefix() { return "ShapeVisualisation.Shape."; }
    static void construct(aux::EnumBase& table) { defineAll(KINDS, table); }
  };

  ShapeVisualisation()
  {
    declareInput(TARGET)->setCheck(typecheck::And{typecheck::Coordinates(), typecheck::floats()});
    // The first solid must exist before anything is computed, as compute() uses it without a test.
    exchangeSolid();
    onChangeOf({mColour, mShape, mRadius, mLength, mWidth, mHeight}, &ShapeVisualisation::exchangeSolid);
  }

  // The scene is shared and outlives the step, so the solid has to be taken out of it here.
  ~ShapeVisualisation() override { mScene->deleteObjectVisualizationPtr(mSolid); }

private:
  using SizePtr = boost::intrusive_ptr<aux::DoubleParameter>;

  SizePtr makeSize(const char* name) { return new aux::DoubleParameter(this, name, .1, 0, 10000, .025); }

  void inputConnectionChanged(const std::string&) override
  {
    // The source may have announced another size on its own thread; solids are exchanged on the step's.
    QMetaObject::invokeMethod(this, [this, owner = weak_from_this()] {
      // The step may be gone by the time this runs. If not, the pointer keeps it alive until the
      // exchange is done.
      const auto self = owner.lock();
      if (!self)
        return;
      const boost::weak_ptr<const aux::MatData> target = getMatrixInput(TARGET);
      // Equal owners mean the same data object as before, such as one that merely has another
      // size, and the solid stays. A new connection or the loss of one differs and goes on.
      if (!target.owner_before(mTarget) && !mTarget.owner_before(target))
        return;
      mTarget = target;
      exchangeSolid();
    });
  }

  void exchangeSolid()
  {
    const Kind& kind = choose(KINDS, aux::lockedValue(mShape), SPHERE);
    // A sphere leaves only the radius open to change; length, width and height become constant.
    for (const SizePtr& size : {mRadius, mLength, mWidth, mHeight})
      size->setConstant(kind.sizes.count(size->getName()) == 0);
    const Sizes sizes{aux::lockedValue(mRadius), aux::lockedValue(mLength), aux::lockedValue(mWidth),
                      aux::lockedValue(mHeight)};
    const SolidPtr solid = kind.make(sizes, choose(COLOURS, aux::lockedValue(mColour), BLACK));
    // From here on compute() moves the new solid, and the former one leaves the scene.
    mScene->deleteObjectVisualizationPtr(replaceSolid(solid));
    // Without a target the solid is kept ready but stays out of the scene. This is also how it
    // disappears when the input is disconnected.
    if (!getMatrixInput(TARGET))
      return;
    callComputeWithoutTriggering(); // so that it appears in its place
    mScene->addObjectVisualization(solid);
  }

  // Hands back the former solid, so that the scene is called after the mutex has been released.
  SolidPtr replaceSolid(SolidPtr solid)
  {
    const std::lock_guard locker(mMutex);
    mSolid.swap(solid);
    return solid;
  }

  void compute(const Arguments&) override
  {
    const Kind& kind = choose(KINDS, mShape->getValue(), SPHERE);
    // A cylinder with a height of 0.4 over a target at z = 1 has its middle at 1.2. The kind is
    // chosen with the same fallback as in exchangeSolid(), so the offset fits the solid even for
    // an unknown id.
    const double offset = kind.heights * mHeight->getValue() + kind.radii * mRadius->getValue();
    const cv::Mat& target = getMatrixInput(TARGET)->getData();
    const std::vector<float> place{target.at<float>(0), target.at<float>(1),
                                   target.at<float>(2) + static_cast<float>(offset)};
    // Held while the solid is moved, so that it cannot be exchanged between reading the pointer
    // and using it.
    const std::lock_guard locker(mMutex);
    mSolid->getLocalCoordinateFrame()->setTranslation(place);
  }

  const boost::shared_ptr<aux::gl::Scene> mScene = aux::Singleton<aux::gl::GlobalScene>::getInstance();
  const boost::intrusive_ptr<aux::EnumParameter> mColour =
    new aux::EnumParameter(this, "colour", Colour::typePtr(), GREEN);
  const boost::intrusive_ptr<aux::EnumParameter> mShape =
    new aux::EnumParameter(this, "shape", Shape::typePtr(), SPHERE);
  const SizePtr mRadius = makeSize("radius");
  const SizePtr mLength = makeSize("length");
  const SizePtr mWidth = makeSize("width");
  const SizePtr mHeight = makeSize("height");
  // Serves only to recognise the data object. It is weak so that the step does not keep the data
  // of a former source alive.
  boost::weak_ptr<const aux::MatData> mTarget;
  std::mutex mMutex; // guards the solid, which is exchanged beside computations
  SolidPtr mSolid;
};

namespace
{
[[maybe_unused]] const bool declared = declareElement<ShapeVisualisation>(
  {"lirka.processing.steps.ShapeVisualisation", "Sinks", ":/steps/shape_visualisation.svg",
   "Visualise a target position with a shape in the virtual scene"});
}
}
