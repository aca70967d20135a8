/*
 * Chooses for each part of a chain between its meshes and the stick figure of KinematicChain, by
 * whether all files were found.
 */
#include "devices/gl/MeshChain.h"

#include "auxiliaries/gl/drawingFunctions.h"
#include "devices/KinematicChain.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
void MeshChain::drawBase()
{
  if (!hasMeshes())
    return KinematicChain::drawBase();
  prepareDraw();
  drawBaseMeshes();
  // Ends the material of the last mesh before other things are drawn.
  setMaterial(0);
}

void MeshChain::drawSegment(unsigned int joint)
{
  if (!hasMeshes())
    return KinematicChain::drawSegment(joint);
  moveTo(mKinematicChain->getJointTransformation(joint));
  turnToSegment();
  if (isDrawingLocalCoordinateFrame())
    aux::gl::drawAxes(.2f);
  drawSegmentMeshes(joint);
  setMaterial(0);
}

void MeshChain::drawEndEffector()
{
  if (!hasMeshes())
    KinematicChain::drawEndEffector();
}
}
