/*
 * Draws an arm from nine meshes plus two shapes made in code, a pedestal and a flange. The
 * constructor loads the meshes; MeshChain then calls the drawing methods with the matrix already
 * in the frame of the root or the joint. From there each method turns the matrix until the mesh
 * fits and picks parts by their index.
 */
#include "devices/gl/KukaArm.h"

#include "auxiliaries/gl/drawingFunctions.h"
#include "devices/gl/drawPlate.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
namespace
{
constexpr int SEGMENT = 1, CHROME = 3, BLACK = 6;
// The order must match the list given to loadData, because drawPart takes these values as
// positions in it.
enum Part
{
  BASE_SEGMENT,
  BASE_RING,
  FORWARD_SEGMENT,
  FORWARD_RING,
  INVERSE_SEGMENT,
  INVERSE_RING,
  WRIST_SEGMENT,
  WRIST_SPHERE,
  WRIST_RING
};

/// A block whose upper edge is cut off at 60 degrees.
void drawPedestal(bool asWireFrame)
{
  // The cut rises at 60 degrees over a depth of .055 + .035 = .09, which is .09 * tan(60) = .1559
  // in height, so it begins at .22 - .1559 = .0641.
  constexpr float HALF_WIDTH = .09f, HALF_DEPTH = .055f, HEIGHT = .22f, CUT_HEIGHT = .0641154273f;
  // The plate lies along its own y axis.
  glRotatef(90, 0, 0, 1);
  drawPlate({{-HALF_DEPTH, 0}, {HALF_DEPTH, 0}, {HALF_DEPTH, HEIGHT}, {.035f, HEIGHT}, {-HALF_DEPTH, CUT_HEIGHT}},
            -HALF_WIDTH, HALF_WIDTH, asWireFrame);
}
}

KukaArm::KukaArm(const KinematicChainPtr& chain) : MeshChain(chain)
{
  loadData("meshes/kuka_lwr", {{"base_segment", mBaseSegmentVertexNumber, mBaseSegmentFacesNumber},
                               {"base_ring", mBaseRingVertexNumber, mBaseRingFacesNumber},
                               {"forward_segment", mForwardSegmentVertexNumber, mForwardSegmentFacesNumber},
                               {"forward_ring", mForwardRingVertexNumber, mForwardRingFacesNumber},
                               {"inverse_segment", mInverseSegmentVertexNumber, mInverseSegmentFacesNumber},
                               {"inverse_ring", mInverseRingVertexNumber, mInverseRingFacesNumber},
                               {"wrist_segment", mWristSegmentVertexNumber, mWristSegmentFacesNumber},
                               {"wrist_sphere", mWristSphereVertexNumber, mWristSphereFacesNumber},
                               {"wrist_ring", mWristRingVertexNumber, mWristRingFacesNumber}});
}

void KukaArm::drawBaseMeshes()
{
  drawPart(BASE_SEGMENT, SEGMENT);
  drawPart(BASE_RING, CHROME);
  glRotatef(90, 1, 0, 0);
  glRotatef(180, 0, 1, 0);
  // Counts along the turned axes: in the root's frame this is (0, -.13, -.055).
  glTranslatef(0, -.055f, -.13f);
  drawPedestal(isDrawnAsWireFrame());
}

void KukaArm::drawSegmentMeshes(unsigned int joint)
{
  if (joint == 1 || joint == 3 || joint == 5)
    glRotatef(90, 1, 0, 0);
  if (joint == 2)
    glRotatef(180, 0, 0, 1);
  // The turn about x has brought the y axis onto the joint's z axis, so this is the same half turn
  // that joint 2 gets.
  if (joint == 3)
    glRotatef(180, 0, 1, 0);
  switch (joint)
  {
  case 0:
  case 2: drawPart(FORWARD_SEGMENT, SEGMENT); return drawPart(FORWARD_RING, CHROME);
  case 1:
  case 3: drawPart(INVERSE_SEGMENT, SEGMENT); return drawPart(INVERSE_RING, CHROME);
  case 4: return drawPart(WRIST_SEGMENT, SEGMENT);
  case 5: return drawPart(WRIST_SPHERE, CHROME);
  case 6: return drawFlange();
  default: return;
  }
}

void KukaArm::drawFlange()
{
  constexpr float RADIUS = .0315f, HEIGHT = .02f;
  constexpr int SLICES = 45;
  drawPart(WRIST_RING, BLACK);
  setMaterial(CHROME);
  // The tube runs from -.0071 to .0129, where the disk closes it.
  glTranslatef(0, 0, -.007099966f);
  aux::gl::drawCone(0, HEIGHT, RADIUS, RADIUS, SLICES, isDrawnAsWireFrame());
  glTranslatef(0, 0, HEIGHT);
  aux::gl::drawDisk(0, RADIUS, SLICES, 10, false, isDrawnAsWireFrame());
}
}
