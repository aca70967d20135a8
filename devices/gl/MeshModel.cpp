/*
 * Reads triangle meshes from text files, copies them into OpenGL buffers and draws them by index.
 * Reading needs no context, so loadData can run in a constructor; initializeGl uploads later, once
 * a context exists. drawPart relies on both having happened.
 */
#include <GL/glew.h> // before all that brings OpenGL along

#include "auxiliaries/gl/drawingFunctions.h"
#include "auxiliaries/systemFunctions.h"
#include "devices/KinematicChain.h"
#include "devices/gl/MeshModel.h"

#include <QDir>
#include <QFile>

// The header declares these two as extern, so their code comes from here. Another base class needs
// a line in both places.
template class lirka::dev::gl::MeshModel<lirka::aux::gl::ObjectVisualization>;
template class lirka::dev::gl::MeshModel<lirka::dev::gl::KinematicChain>;

namespace lirka::dev::gl
{
namespace
{
/// Robots are also built where nothing is shown, and OpenGL has no version without a context.
bool canUseBuffers() { return GLEW_VERSION_1_5 && glGetString(GL_VERSION); }

template<class T> void fill(GLenum target, unsigned int& buffer, const std::vector<T>& data)
{
  glGenBuffers(1, &buffer);
  glBindBuffer(target, buffer);
  glBufferData(target, static_cast<GLsizeiptr>(data.size() * sizeof(T)), data.data(), GL_STATIC_DRAW);
}
}

// Without a context there is nothing to delete. Buffers that were never made have the name 0,
// which OpenGL ignores.
template<class Base> MeshModel<Base>::~MeshModel()
{
  if (!canUseBuffers())
    return;
  for (const Part& part : mParts)
    for (const unsigned int buffer : {part.vertexBuffer, part.indexBuffer})
      glDeleteBuffers(1, &buffer);
}

template<class Base> void MeshModel<Base>::loadData(const std::string& folder, const std::vector<PartSize>& sizes)
{
  const std::string directory = aux::locateResource(folder);
  mHasMeshes = QDir(QString::fromStdString(directory)).exists();
  if (!mHasMeshes)
    return; // Many have no meshes at all, and need not hear of each file.
  for (const PartSize& size : sizes)
  {
    // The position in the list becomes the number by which drawPart finds the part.
    Part& part = mParts.emplace_back();
    part.vertices.resize(size.numberOfVertices);
    part.indices.resize(3 * size.numberOfFaces);
    const QString path = QString::fromStdString(directory + "/" + size.name);
    const QString vertexPath = path + "_vertex.txt", indexPath = path + "_index.txt";
    this->loadVertexData(vertexPath, size.numberOfVertices, part.vertices.data());
    this->loadIndexData(indexPath, size.numberOfFaces, part.indices.data());
    // A single missing file turns off the whole model.
    mHasMeshes = mHasMeshes && QFile::exists(vertexPath) && QFile::exists(indexPath);
    // OpenGL would read behind the buffer.
    std::replace_if(
      part.indices.begin(), part.indices.end(), [&](unsigned short index) { return index >= size.numberOfVertices; },
      static_cast<unsigned short>(0));
  }
}

template<class Base> void MeshModel<Base>::initializeGl()
{
  if (canUseBuffers() && mHasMeshes)
    for (Part& part : mParts)
      upload(part);
}

template<class Base> void MeshModel<Base>::upload(Part& part)
{
  // Is false for the name 0, so the first call uploads and later ones return here.
  if (glIsBuffer(part.vertexBuffer) && glIsBuffer(part.indexBuffer))
    return; // Viewers share them.
  fill(GL_ARRAY_BUFFER, part.vertexBuffer, part.vertices);
  fill(GL_ELEMENT_ARRAY_BUFFER, part.indexBuffer, part.indices);
}

template<class Base> void MeshModel<Base>::drawPart(unsigned int part, int material)
{
  // Throws std::out_of_range for a part that was not loaded.
  const Part& mesh = mParts.at(part);
  this->setMaterial(material);
  this->drawElement(mesh.vertexBuffer, mesh.indexBuffer, static_cast<unsigned int>(mesh.indices.size() / 3));
}
}
