/*
 * Declares a chain of meshes for two joints, with its own turn from the joint to the mesh.
 */
#pragma once

#include "devices/gl/MeshChain.h"

namespace lirka::dev::gl
{
/// A wrist with two joints.
class PowerCubeWrist90 : public MeshChain
{
public:
  explicit PowerCubeWrist90(const KinematicChainPtr& chain);

private:
  // Must agree with the mesh files, as the counts size the buffers for reading; 1116 faces take
  // 3348 indices.
  static constexpr unsigned int mProximalLinkVertexNumber = 1882, mProximalLinkFacesNumber = 1116;
  static constexpr unsigned int mDistalLinkVertexNumber = 2000, mDistalLinkFacesNumber = 988;
  static constexpr unsigned int mWristLinkVertexNumber = 1088, mWristLinkFacesNumber = 628;
  static constexpr unsigned int mBoxVertexNumber = 1128, mBoxFacesNumber = 762;
  static constexpr unsigned int mConnectorVertexNumber = 1128, mConnectorFacesNumber = 762;

  void drawBaseMeshes() override;
  void drawSegmentMeshes(unsigned int joint) override;
  void turnToSegment() const override;
};
}
