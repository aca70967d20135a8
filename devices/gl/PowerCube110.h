/*
 * Declares a chain of meshes that turns each joint's frame before drawing.
 */
#pragma once

#include "devices/gl/MeshChain.h"

namespace lirka::dev::gl
{
/// A module with one joint.
class PowerCube110 : public MeshChain
{
public:
  explicit PowerCube110(const KinematicChainPtr& chain);

private:
  // Must agree with the mesh files; 2580 faces stand for 7740 indices.
  static constexpr unsigned int mProximalLinkVertexNumber = 4299, mProximalLinkFacesNumber = 2580;
  static constexpr unsigned int mDistalLinkVertexNumber = 4080, mDistalLinkFacesNumber = 2524;
  static constexpr unsigned int mConnectorVertexNumber = 1128, mConnectorFacesNumber = 762;

  void drawBaseMeshes() override;
  void drawSegmentMeshes(unsigned int joint) override;
  void turnToSegment() const override;
};
}
