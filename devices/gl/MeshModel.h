#pragma once

#include "auxiliaries/gl/ObjectVisualization.h"
#include "devices/gl/KinematicChain.h"

namespace lirka::dev::gl
{
/// Adds parts to a drawing that are triangle meshes of real hardware, each in two text files.
template<class Base> class MeshModel : public Base
{
public:
  ~MeshModel() override;

  /// Hands the meshes to OpenGL, if there is any by now.
  void initializeGl() override;

protected:
  using Base::Base;

  struct PartSize
  {
    const char* name;
    unsigned int numberOfVertices;
    unsigned int numberOfFaces;
  };

  /// Reads the files of all parts from a folder of the resources.
  void loadData(const std::string& folder, const std::vector<PartSize>& sizes);
  /// False when files are missing: then the model cannot be drawn.
  bool hasMeshes() const { return mHasMeshes; }
  void drawPart(unsigned int part, int material);

private:
  struct Part
  {
    std::vector<typename Base::Vertex> vertices;
    std::vector<unsigned short> indices; // three for each face
    unsigned int vertexBuffer = 0;
    unsigned int indexBuffer = 0;
  };

  static void upload(Part& part);

  std::vector<Part> mParts;
  bool mHasMeshes = false;
};
}

extern template class lirka::dev::gl::MeshModel<lirka::aux::gl::ObjectVisualization>;
extern template class lirka::dev::gl::MeshModel<lirka::dev::gl::KinematicChain>;
