/*
 * Keeps the settings that scene objects have in common and gives derived classes the OpenGL steps
 * to draw with. A draw() starts with prepareDraw(), which swaps the previous object's matrix for
 * this object's own frame and may add axes; after that it chooses a colour or material and emits
 * its geometry. Meshes are read from text files into arrays, and drawElement() draws them once
 * they lie in OpenGL buffers.
 */
#include <GL/glew.h> // before all that brings OpenGL along

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gl/ObjectVisualization.h"
#include "auxiliaries/gl/ObjectVisualizationFactory.h"
#include "auxiliaries/gl/drawingFunctions.h"

#include <QFile>
#include <QTextStream>
#include <iostream>

// The factory's header declares both templates extern, so their code has to be instantiated here
// once.
template class lirka::aux::FactoryManager<lirka::aux::gl::ObjectVisualizationPtr>;
template class lirka::aux::Singleton<lirka::aux::gl::ObjectVisualizationFactory>;

namespace lirka::aux::gl
{
namespace
{
struct Material
{
  float ambient[4];
  float diffuse[4];
  float specular[4];
  float shininess;
};

// The index is the number given to setMaterial(). Fourth components that are left out become 0.
const Material MATERIALS[]{
  {{}, {}, {}, 0},
  {{0, 0, 0}, {1, .392157f, 0}, {.4f, .160784f, 0}, 1},
  {{.5f, .5f, 0}, {.5f, .5f, 0}, {.8f, .8f, .8f}, .5f},
  {{.25f, .25f, .25f}, {.4f, .4f, .4f}, {.774597f, .774597f, .774597f}, 76.8f},
  {{.2125f, .1275f, .054f}, {.714f, .4284f, .18144f}, {.393548f, .271906f, .166721f}, .2f},
  {{.329412f, .223529f, .027451f}, {.780392f, .568627f, .113725f}, {.992157f, .941176f, .807843f}, 27.8974f},
  {{0, 0, 0}, {.01f, .01f, .01f}, {.2f, .2f, .2f}, .05f},
  {{1, 1, 1}, {.9f, .9f, .9f}, {.8f, .8f, .8f}, .05f},
};
constexpr int CURRENT_COLOR = 0;

/// Calls the function with the number and the fields of each line.
template<class Function>
void readLines(const QString& path, const char* kind, unsigned int count, const Function& store)
{
  QFile file(path);
  // On failure store is not called at all, so the caller's array keeps its contents.
  if (!file.open(QIODevice::ReadOnly | QIODevice::Text))
  {
    std::cout << "failed to read " << kind << " data from file " << path.toStdString() << std::endl;
    return;
  }
  QTextStream text(&file);
  // Past the end of the file readLine() gives an empty string, so store still runs for all lines
  // up to count and missing fields convert to 0.
  for (unsigned int line = 0; line < count; ++line)
    store(line, text.readLine().split(' '));
}
}

ObjectVisualization::ObjectVisualization(const LocalCoordinateFramePtr& frame, const std::string& type, double red,
                                         double green, double blue)
  : mLocalCoordinateFrame(frame),
    mType(type),
    mRed(new DoubleParameter(this, "red RGB color", red, 0, 1)),
    mGreen(new DoubleParameter(this, "green RGB color", green, 0, 1)),
    mBlue(new DoubleParameter(this, "blue RGB color", blue, 0, 1)),
    mResolution(new IntParameter(this, "resolution", 10)),
    mAxisLength(new DoubleParameter(this, "axis length", 0.03)),
    mDrawAsWireFrame(new BoolParameter(this, "draw as wire frame", false)),
    mDrawLocalCoordinateFrame(new BoolParameter(this, "draw local coordinate frame", false)),
    mVisible(new BoolParameter(this, "visible", true))
{
  mDrawLocalCoordinateFrame->markAdvanced(true);
  mResolution->markAdvanced(true);
  mAxisLength->markAdvanced(true);
  mDrawAsWireFrame->markAdvanced(true);
}

void ObjectVisualization::setColor(double red, double green, double blue)
{
  mRed->setValue(red);
  mGreen->setValue(green);
  mBlue->setValue(blue);
}

void ObjectVisualization::prepareDraw()
{
  // The scene has pushed the matrix from which every object begins.
  glPopMatrix();
  // Keeps a copy of that matrix for the next object; without it the frames of successive objects
  // would multiply up.
  glPushMatrix();
  // OpenCV stores row by row, OpenGL reads column by column: once transposed, the translation lies
  // in elements 12 to 14. The matrix must hold floats, as ptr<float>() does not convert.
  const cv::Mat columnByColumn = mLocalCoordinateFrame->getTransformation().t();
  glMultMatrixf(columnByColumn.ptr<float>());
  drawLocalCoordinateFrame();
}

void ObjectVisualization::drawLocalCoordinateFrame()
{
  if (isDrawingLocalCoordinateFrame())
    drawAxes(getAxisLength());
}

void ObjectVisualization::setMaterial(int number)
{
  // While this is on, ambient and diffuse follow glColor and the values set below would have no
  // effect. A number outside the table, such as -1 or 8, leaves it off and the last material in
  // force.
  glDisable(GL_COLOR_MATERIAL);
  if (number < 0 || number >= static_cast<int>(std::size(MATERIALS)))
    return;
  const Material& material = MATERIALS[number];
  glMaterialfv(GL_FRONT, GL_SPECULAR, material.specular);
  glMaterialf(GL_FRONT, GL_SHININESS, material.shininess);
  // Row 0 supplies only the gloss; ambient and diffuse follow glColor again.
  if (number == CURRENT_COLOR)
    return glEnable(GL_COLOR_MATERIAL);
  glMaterialfv(GL_FRONT, GL_AMBIENT, material.ambient);
  glMaterialfv(GL_FRONT, GL_DIFFUSE, material.diffuse);
}

void ObjectVisualization::drawElement(unsigned int vertexBuffer, unsigned int indexBuffer, unsigned int numberOfFaces)
{
  // 0 is never the name of a buffer, and buffer objects belong to OpenGL since 1.5.
  if (!vertexBuffer || !indexBuffer || !GLEW_VERSION_1_5)
    return;
  glBindBuffer(GL_ARRAY_BUFFER, vertexBuffer);
  glBindBuffer(GL_ELEMENT_ARRAY_BUFFER, indexBuffer);
  // With a buffer bound, the pointer arguments count bytes from its start: 0 for the position, 12
  // for the texture, 20 for the normal, 32 for the colour.
  const auto at = [](size_t offset) { return reinterpret_cast<const void*>(offset); };
  glTexCoordPointer(2, GL_FLOAT, sizeof(Vertex), at(offsetof(Vertex, textureCoordinates)));
  glNormalPointer(GL_FLOAT, sizeof(Vertex), at(offsetof(Vertex, normal)));
  glColorPointer(4, GL_FLOAT, sizeof(Vertex), at(offsetof(Vertex, color)));
  glVertexPointer(3, GL_FLOAT, sizeof(Vertex), at(offsetof(Vertex, position)));
  const GLenum arrays[]{GL_TEXTURE_COORD_ARRAY, GL_NORMAL_ARRAY, GL_COLOR_ARRAY, GL_VERTEX_ARRAY};
  for (const GLenum array : arrays)
    glEnableClientState(array);
  // This mode outlasts the call; Scene::draw() returns to filling after each object.
  glPolygonMode(GL_FRONT_AND_BACK, isDrawnAsWireFrame() ? GL_LINE : GL_FILL);
  glShadeModel(GL_SMOOTH);
  // Indices of 16 bits reach at most 65536 corners. nullptr means the start of the index buffer.
  glDrawElements(GL_TRIANGLES, static_cast<GLsizei>(3 * numberOfFaces), GL_UNSIGNED_SHORT, nullptr);
  for (const GLenum array : arrays)
    glDisableClientState(array);
}

void ObjectVisualization::loadVertexData(const QString& path, unsigned int count, Vertex* vertices)
{
  readLines(path, "vertex", count, [&](unsigned int line, const QStringList& fields) {
    for (int i = 0; i < 3; ++i)
    {
      // 12.5 becomes .0125. Texture coordinates and colours stay as the caller has set them.
      vertices[line].position[i] = fields.value(i).toFloat() * .001f;
      vertices[line].normal[i] = fields.value(3 + i).toFloat();
    }
  });
}

void ObjectVisualization::loadIndexData(const QString& path, unsigned int count, unsigned short* indices)
{
  readLines(path, "index", count, [&](unsigned int line, const QStringList& fields) {
    for (int i = 0; i < 3; ++i)
      indices[3 * line + i] = fields.value(i).toUShort();
  });
}
}

#include "moc_ObjectVisualization.cpp"
