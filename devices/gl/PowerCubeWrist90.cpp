/*
 * Draws a wrist from brass meshes: one link stays with the root, and each of the two joints moves
 * one more.
 */
#include "devices/gl/PowerCubeWrist90.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
namespace
{
constexpr int BRASS = 5;
// The values are positions in the list given to loadData, so both must begin in the same order.
enum Part
{
  PROXIMAL_LINK,
  DISTAL_LINK,
  WRIST_LINK
};
}

PowerCubeWrist90::PowerCubeWrist90(const KinematicChainPtr& chain) : MeshChain(chain)
{
  loadData("meshes/PowerCubeWrist90", {{"proximal_link", mProximalLinkVertexNumber, mProximalLinkFacesNumber},
                                       {"distal_link", mDistalLinkVertexNumber, mDistalLinkFacesNumber},
                                       {"wrist_link", mWristLinkVertexNumber, mWristLinkFacesNumber},
                                       {"box", mBoxVertexNumber, mBoxFacesNumber},
                                       {"connector", mConnectorVertexNumber, mConnectorFacesNumber}});
}

void PowerCubeWrist90::drawBaseMeshes()
{
  glRotatef(-90, 1, 0, 0);
  drawPart(WRIST_LINK, BRASS);
}

void PowerCubeWrist90::turnToSegment() const
{
  // Together the turns point the y axis of the mesh against the joint's z axis.
  glRotatef(-90, 1, 0, 0);
  glRotatef(-90, 0, 1, 0);
}

void PowerCubeWrist90::drawSegmentMeshes(unsigned int joint)
{
  if (joint == 0)
    drawPart(DISTAL_LINK, BRASS);
  if (joint == 1)
    drawPart(PROXIMAL_LINK, BRASS);
}
}
