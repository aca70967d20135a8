/*
 * Draws a hand with three fingers in OpenGL, moving the matrix from joint to joint by the angles
 * of its chains. draw() sets up colour and resolution, then shows the meshes if they are there, or
 * else plain figures of the four chains. For the meshes, drawHand() places the palm and the finger
 * roots, and drawFinger() walks outwards from one root. The matrix stack is shared state:
 * drawHand() pushes and pops around each finger, because drawFinger() leaves the matrix at the
 * last joint.
 */
#include "devices/gl/Sdh.h"

#include "auxiliaries/gl/drawingFunctions.h"
#include "devices/KinematicChain.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
namespace
{
constexpr int CURRENT_COLOR = 0, CHROME = 3, BLACK = 6;
// In the same order as the list that the constructor gives to loadData(). A new part belongs at
// the same place in both.
enum Part
{
  PALM,
  ROOT,
  KNUCKLE,
  PROXIMAL_LINK,
  PROXIMAL_SKIN,
  DISTAL_LINK,
  DISTAL_SKIN
};

// A joint that the chain lacks counts as 0 degrees, so a shorter chain still gives a figure. An
// angle of 1.5708 becomes about 90.
float degreesOf(const KinematicChainPtr& chain, unsigned int joint)
{
  return joint < chain->getNumberOfJoints() ? chain->getJointAngle(joint) * 180 / static_cast<float>(CV_PI) : 0;
}

/// Calls the function in the frame of the meshes of fingers, which lies below the joint.
template<class Function> void inFrameOfMesh(float depth, const Function& draw)
{
  glPushMatrix();
  glTranslatef(0, 0, -depth);
  glRotatef(90, 1, 0, 0);
  glRotatef(90, 0, 1, 0);
  draw();
  glPopMatrix();
}
}

Sdh::Sdh(const KinematicChainPtr& fingerOne, const KinematicChainPtr& fingerTwo, const KinematicChainPtr& fingerThree,
         const KinematicChainPtr& base)
  : MeshModel(base->getRootCoordinateFrame(), "no type", 1, 0, 0),
    mFingerOne(fingerOne),
    mFingerTwo(fingerTwo),
    mFingerThree(fingerThree),
    mBase(base)
{
  loadData("meshes/sdh", {{"palm", mPalmVertexNumber, mPalmFacesNumber},
                          {"root", mRootVertexNumber, mRootFacesNumber},
                          {"knuckle", mKnuckleVertexNumber, mKnuckleFacesNumber},
                          {"proximal_link", mProximalLinkVertexNumber, mProximalLinkFacesNumber},
                          {"proximal_skin", mProximalSkinVertexNumber, mProximalSkinFacesNumber},
                          {"distal_link", mDistalLinkVertexNumber, mDistalLinkFacesNumber},
                          {"distal_skin", mDistalSkinVertexNumber, mDistalSkinFacesNumber}});
}

void Sdh::draw()
{
  setAxisLength(0);
  setResolution(20);
  setColor(.5, .5, .5);
  prepareDraw();
  if (isVisible() && hasMeshes())
    drawHand();
  else if (isVisible())
    drawSticks();
  glPolygonMode(GL_FRONT_AND_BACK, GL_FILL);
}

void Sdh::drawSticks() const
{
  for (const KinematicChainPtr& chain : {mBase, mFingerOne, mFingerTwo, mFingerThree})
    KinematicChain(chain).draw();
}

void Sdh::drawHand()
{
  struct Finger
  {
    KinematicChainPtr chain;
    float x, y, angle;
  };
  // The first finger turns by the negative angle and the third by the positive one: at 30 degrees
  // they stand at -30 and 30, while the second stays at 180.
  const float turn = degreesOf(mBase, 0);
  drawAxesIfWanted();
  drawPalm();
  for (const Finger& finger : {Finger{mFingerOne, .019053f, -.033f, -turn}, Finger{mFingerTwo, -.038105f, 0, 180},
                               Finger{mFingerThree, .019053f, .033f, turn}})
  {
    glPushMatrix();
    glTranslatef(finger.x, finger.y, .098f);
    glRotatef(finger.angle, 0, 0, 1);
    drawAxesIfWanted();
    drawFinger(finger.chain);
    glPopMatrix();
  }
}

void Sdh::drawPalm()
{
  glPushMatrix();
  glTranslatef(0, 0, .0555f);
  drawPart(PALM, CHROME);
  drawPart(ROOT, BLACK);
  glPopMatrix();
}

void Sdh::drawFinger(const KinematicChainPtr& finger)
{
  constexpr float JOINT_HEIGHT = .0175f, LINK_LENGTH = .0865f;
  inFrameOfMesh(JOINT_HEIGHT, [this] { drawPart(KNUCKLE, CHROME); });
  glRotatef(degreesOf(finger, 0), 0, -1, 0);
  drawAxesIfWanted();
  inFrameOfMesh(JOINT_HEIGHT, [this] {
    drawPart(PROXIMAL_LINK, CHROME);
    drawPart(PROXIMAL_SKIN, BLACK);
  });
  glTranslatef(0, 0, LINK_LENGTH);
  glRotatef(degreesOf(finger, 1), 0, -1, 0);
  drawAxesIfWanted();
  // The origin has moved up by one link, so the mesh must go down by .0175 + .0865 = .104. With
  // the second joint at 0 it then lies in the same frame as the proximal mesh.
  inFrameOfMesh(JOINT_HEIGHT + LINK_LENGTH, [this] {
    drawPart(DISTAL_LINK, CHROME);
    drawPart(DISTAL_SKIN, BLACK);
  });
  setMaterial(CURRENT_COLOR);
}

void Sdh::drawAxesIfWanted()
{
  setMaterial(CURRENT_COLOR);
  if (isDrawingLocalCoordinateFrame())
    aux::gl::drawAxes(.05f);
}
}
