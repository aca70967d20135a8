/*
 * Draws a module with one joint from three brass meshes, two for the base and one that turns with
 * the joint.
 */
#include "devices/gl/PowerCube110.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
namespace
{
constexpr int BRASS = 5;
// Same order as the list in loadData.
enum Part
{
  PROXIMAL_LINK,
  DISTAL_LINK,
  CONNECTOR
};
}

PowerCube110::PowerCube110(const KinematicChainPtr& chain) : MeshChain(chain)
{
  loadData("meshes/PowerCube110", {{"proximal_link", mProximalLinkVertexNumber, mProximalLinkFacesNumber},
                                   {"distal_link", mDistalLinkVertexNumber, mDistalLinkFacesNumber},
                                   {"connector", mConnectorVertexNumber, mConnectorFacesNumber}});
}

void PowerCube110::drawBaseMeshes()
{
  glRotatef(90, 1, 0, 0);
  drawPart(PROXIMAL_LINK, BRASS);
  drawPart(CONNECTOR, BRASS);
}

void PowerCube110::turnToSegment() const
{
  // Together the turns bring the y axis of the mesh onto the joint's z axis.
  glRotatef(90, 1, 0, 0);
  glRotatef(-90, 0, 1, 0);
}

void PowerCube110::drawSegmentMeshes(unsigned int joint)
{
  if (joint == 0)
    drawPart(DISTAL_LINK, BRASS);
}
}
