/*
 * Declares an arm whose nine meshes have sizes fixed at compile time, and which fills in the steps
 * that MeshChain leaves open for the base and the joints.
 */
#pragma once

#include "devices/gl/MeshChain.h"

namespace lirka::dev::gl
{
/// A light-weight arm with seven joints.
class KukaArm : public MeshChain
{
public:
  explicit KukaArm(const KinematicChainPtr& chain);

private:
  // These counts must fit the mesh files, since they size the buffers that the files are read
  // into. A face takes three indices, so 3738 faces need 11214. Indices are unsigned short, which
  // limits a mesh to 65536 vertices.
  static constexpr unsigned int mBaseSegmentVertexNumber = 2564, mBaseSegmentFacesNumber = 3738;
  static constexpr unsigned int mBaseRingVertexNumber = 590, mBaseRingFacesNumber = 590;
  static constexpr unsigned int mForwardSegmentVertexNumber = 8763, mForwardSegmentFacesNumber = 17400;
  static constexpr unsigned int mForwardRingVertexNumber = 590, mForwardRingFacesNumber = 590;
  static constexpr unsigned int mInverseSegmentVertexNumber = 8731, mInverseSegmentFacesNumber = 17234;
  static constexpr unsigned int mInverseRingVertexNumber = 676, mInverseRingFacesNumber = 590;
  static constexpr unsigned int mWristSegmentVertexNumber = 9836, mWristSegmentFacesNumber = 19448;
  static constexpr unsigned int mWristSphereVertexNumber = 3727, mWristSphereFacesNumber = 6388;
  static constexpr unsigned int mWristRingVertexNumber = 1937, mWristRingFacesNumber = 1630;

  void drawBaseMeshes() override;
  void drawSegmentMeshes(unsigned int joint) override;
  void drawFlange();
};
}
