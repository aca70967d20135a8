#pragma once

#include "devices/gl/KinematicChain.h"
#include "devices/gl/MeshModel.h"

namespace lirka::dev::gl
{
/// Draws a chain from meshes, or as a stick figure as long as their files are missing.
class MeshChain : public MeshModel<KinematicChain>
{
protected:
  using MeshModel::MeshModel;

private:
  void drawBase() final;
  void drawSegment(unsigned int joint) final;
  void drawEndEffector() final;

  /// Begins in the frame of the chain's root.
  virtual void drawBaseMeshes() = 0;
  /// Begins in the frame of the joint.
  virtual void drawSegmentMeshes(unsigned int joint) = 0;
  /// Turns from the frame of a joint to that of its meshes.
  virtual void turnToSegment() const {}
};
}
