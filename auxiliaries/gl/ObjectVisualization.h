#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/NumericParameter.h"

namespace lirka::aux
{
class LocalCoordinateFrame;
}

namespace lirka::aux::gl
{
/// Base of everything that a 3-D scene shows. A scene finds its objects by their object names.
///
/// initializeGl() and draw() run on the main thread with a viewer's OpenGL context, while the scene is locked for
/// reading: they must not add or remove objects.
class ObjectVisualization : public QObject, public Configurable
{
  Q_OBJECT

public:
  using LocalCoordinateFramePtr = boost::shared_ptr<LocalCoordinateFrame>;

  /// The frame may be shared with steps and robots that move it. Editors choose by the type what they offer.
  ObjectVisualization(const LocalCoordinateFramePtr& frame, const std::string& type, double red, double green,
                      double blue);

  /// Prepares what drawing needs. Called whenever a viewer begins to show the object. One that comes from another
  /// thread may be drawn once before.
  virtual void initializeGl() {}
  /// Begins with prepareDraw().
  virtual void draw() = 0;

  LocalCoordinateFramePtr getLocalCoordinateFrame() const { return mLocalCoordinateFrame; }
  const std::string& getObjectVisualizationType() const { return mType; }

  double getColorR() const { return mRed->getValue(); }
  double getColorG() const { return mGreen->getValue(); }
  double getColorB() const { return mBlue->getValue(); }
  void setColor(double red, double green, double blue);
  int getResolution() const { return mResolution->getValue(); }
  void setResolution(int resolution) { mResolution->setValue(resolution); }
  double getAxisLength() const { return mAxisLength->getValue(); }
  void setAxisLength(double length) { mAxisLength->setValue(length); }
  bool isDrawnAsWireFrame() const { return mDrawAsWireFrame->getValue(); }
  bool getIsDrawnAsWireFrame() const { return isDrawnAsWireFrame(); }
  void setDrawAsWireFrame(bool draw) { mDrawAsWireFrame->setValue(draw); }
  bool isDrawingLocalCoordinateFrame() const { return mDrawLocalCoordinateFrame->getValue(); }
  bool getIsDrawingLocalCoordinateFrame() const { return isDrawingLocalCoordinateFrame(); }
  void setDrawLocalCoordinateFrame(bool draw) { mDrawLocalCoordinateFrame->setValue(draw); }
  bool isVisible() const { return mVisible->getValue(); }

public Q_SLOTS:
  void setVisibility(bool state = true) { mVisible->setValue(state, true); }

protected:
  /// What lies in an OpenGL buffer for each corner of a mesh.
  struct Vertex
  {
    float position[3];
    float textureCoordinates[2];
    float normal[3];
    float color[4];
    float padding[4];
  };
  static_assert(sizeof(Vertex) == 64);

  /// Moves to the object's own frame, and draws its axes if wanted.
  void prepareDraw();
  void drawLocalCoordinateFrame();
  /// 0 takes the current colour, without gloss; 1 segment, 2 PowerCube, 3 chrome, 4 bronze, 5 brass, 6 black, 7 white.
  void setMaterial(int number);
  /// Draws a mesh from two buffers, or nothing as long as there are none.
  void drawElement(unsigned int vertexBuffer, unsigned int indexBuffer, unsigned int numberOfFaces);

  /// Read text files with the corner of a mesh in each line: its place in millimetres and its normal. What is missing
  /// there becomes 0.
  void loadVertexData(const QString& path, unsigned int count, Vertex* vertices);
  /// The same with the numbers of the three corners of a triangle in each line.
  void loadIndexData(const QString& path, unsigned int count, unsigned short* indices);

private:
  const LocalCoordinateFramePtr mLocalCoordinateFrame;
  const std::string mType;
  const boost::intrusive_ptr<DoubleParameter> mRed;
  const boost::intrusive_ptr<DoubleParameter> mGreen;
  const boost::intrusive_ptr<DoubleParameter> mBlue;
  const boost::intrusive_ptr<IntParameter> mResolution;
  const boost::intrusive_ptr<DoubleParameter> mAxisLength;
  const boost::intrusive_ptr<BoolParameter> mDrawAsWireFrame;
  const boost::intrusive_ptr<BoolParameter> mDrawLocalCoordinateFrame;
  const boost::intrusive_ptr<BoolParameter> mVisible;
};

using ObjectVisualizationPtr = boost::shared_ptr<ObjectVisualization>;
}
