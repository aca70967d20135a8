/*
 * Builds a stand, a neck and a carrier with two cameras from simple pieces. Moves, turns and paint
 * carry over from piece to piece and into the methods called in between. Where two things start
 * from the same place, the matrix is therefore pushed before the first and popped after it.
 * Between such a pair moveTo must not be called, as it would pop the wrong matrix.
 */
#include "devices/gl/MeluHead.h"

#include "devices/KinematicChain.h"
#include "devices/gl/drawPlate.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
void MeluHead::drawBase()
{
  moveTo(mKinematicChain->getRootTransformation());
  // The column fills z = .01 to .475, and the parts above it meet at .483, .509 and .555. The turn
  // by -45 undoes the one by 45, so that the top plate lies along the root's x axis again.
  build({Piece::paint(CHROME),           Piece::move(-.115f, 0, .08f),    Piece::box(.05f, .05f, .14f),
         Piece::paint(DARK_BLUE_METAL),  Piece::move(-.035f, 0, 0),       Piece::box(.02f, .05f, .14f),
         Piece::move(-.035f, 0, .1625f), Piece::box(.05f, .05f, .465f),   Piece::paint(CHROME),
         Piece::move(0, 0, .2365f),      Piece::box(.05f, .05f, .008f),   Piece::move(0, 0, .017f),
         Piece::turn(45, 0, 0, 1),       Piece::box(.031f, .031f, .026f), Piece::turn(-45, 0, 0, 1),
         Piece::move(0, 0, .036f),       Piece::box(.05f, .05f, .046f),   Piece::move(.0925f, 0, .028f),
         Piece::box(.235f, .05f, .01f),  Piece::paint(CURRENT_COLOR)});
}

void MeluHead::drawSegment(unsigned int joint)
{
  moveTo(mKinematicChain->getJointTransformation(joint));
  if (joint == 0)
    drawNeck();
  if (joint == 1)
    drawCameraCarrier();
}

void MeluHead::drawNeck()
{
  // These tubes begin at the current position instead of being centred on it. The parts meet at z
  // = .004, .017 and .0285, where the box begins.
  build({Piece::paint(DARK_BLUE_METAL), Piece::tube(0, .004f, .025f, .025f), Piece::move(0, 0, .004f),
         Piece::ring(.017f, .025f), Piece::tube(0, .013f, .017f, .017f), Piece::move(0, 0, .013f),
         Piece::floor(.017f, .026f), Piece::tube(0, .0115f, .026f, .026f), Piece::move(0, 0, .071f),
         Piece::box(.09f, .07f, .119f), Piece::paint(CURRENT_COLOR)});
}

void MeluHead::drawCameraCarrier()
{
  // After the turn, -x points along the joint's z axis. Two side plates with round ends stand at z
  // = -.049 and .049, and a cross plate joins them at x = -.067. Four black spacers sit at the
  // corners of a square with sides of .055. The last move returns to its middle, so that the top
  // plate is centred and both mounts can start from there.
  build({Piece::paint(DARK_BLUE_METAL),
         Piece::turn(90, 0, 1, 0),
         Piece::move(0, 0, -.055f),
         Piece::floor(0, .035f),
         Piece::tube(0, .009f, .035f, .035f),
         Piece::move(0, 0, .009f),
         Piece::ring(0, .035f),
         Piece::move(0, 0, .092f),
         Piece::floor(0, .035f),
         Piece::tube(0, .009f, .035f, .035f),
         Piece::move(0, 0, .009f),
         Piece::ring(0, .035f),
         Piece::move(-.032f, 0, -.006f),
         Piece::box(.064f, .07f, .006f),
         Piece::move(0, 0, -.098f),
         Piece::box(.064f, .07f, .006f),
         Piece::move(-.035f, 0, .049f),
         Piece::paint(LIGHT_BLUE_METAL),
         Piece::box(.006f, .07f, .104f),
         Piece::paint(BLACK_METAL),
         Piece::move(-.013f, -.0275f, -.0275f),
         Piece::box(.02f, .015f, .015f),
         Piece::move(0, .055f, 0),
         Piece::box(.02f, .015f, .015f),
         Piece::move(0, 0, .055f),
         Piece::box(.02f, .015f, .015f),
         Piece::move(0, -.055f, 0),
         Piece::box(.02f, .015f, .015f),
         Piece::move(-.014f, .0275f, -.0275f),
         Piece::box(.008f, .07f, .122f)});
  glPushMatrix();
  drawCameraMount();
  // The first mount ends in CURRENT_COLOR. Popping restores the matrix but not the paint, so black
  // is set again for the second.
  build({Piece::paint(BLACK_METAL)});
  glPopMatrix();
  // A half turn about x swaps the ends of the top plate and puts the second mount on the other
  // one.
  build({Piece::turn(180, 1, 0, 0)});
  drawCameraMount();
}

void MeluHead::drawCameraMount()
{
  // Moves to the end of the top plate, .061 from its middle, and to its lower face. The disk is
  // .008 thick like the plate and rounds it off. The last move goes to the outer edge of the
  // angle, and to y = -.015 because the hold is .03 wide from there.
  build({Piece::turn(-90, 0, 1, 0), Piece::move(.061f, 0, -.004f), Piece::floor(0, .035f),
         Piece::tube(0, .008f, .035f, .035f), Piece::move(0, 0, .008f), Piece::ring(0, .035f), Piece::move(0, 0, .015f),
         Piece::tube(-.015f, .015f, .0125f, .0125f), Piece::move(.025f, 0, .02f), Piece::box(.08f, .03f, .01f),
         Piece::move(.035f, 0, .045f), Piece::box(.01f, .03f, .08f), Piece::move(.005f, -.015f, -.05f)});
  drawCameraHold();
}

void MeluHead::drawCameraHold()
{
  // It is bent, so it consists of several plates.
  static const std::vector<cv::Point2f> OUTLINES[]{
    {{-.08f, .021f}, {-.08f, .031f}, {-.055f, .031f}, {-.055f, .021f}},
    {{-.08f, .031f}, {-.08f, .041f}, {-.059f, .041f}, {-.059f, .031f}},
    {{-.059f, .031f}, {-.059f, .041f}, {-.055f, .032f}, {-.055f, .031f}},
    {{-.055f, .021f}, {-.055f, .032f}, {-.02f, .042f}, {-.01f, .034f}},
    {{-.01f, .034f}, {-.02f, .042f}, {-.02f, .09f}, {-.01f, .09f}},
  };
  setMaterial(BLACK_METAL);
  // Neighbouring outlines touch along their edges; moving a shared corner in just one of them
  // opens a gap.
  for (const std::vector<cv::Point2f>& outline : OUTLINES)
    drawPlate(outline, 0, .03f, isDrawnAsWireFrame());
  setMaterial(CURRENT_COLOR);
}

void MeluHead::drawCamera()
{
  // The housing is .11 long and its front lies at z = .075 of the camera's frame. There the second
  // turn undoes the first, so the lens faces along z. The disk lies .0001 before the front, so
  // that the two do not share a plane, and .0029 behind the rim.
  build({Piece::paint(WHITE_PLASTIC), Piece::turn(90, 1, 0, 0), Piece::move(0, .02f, -.005f),
         Piece::box(.06f, .11f, .06f), Piece::move(0, .055f, 0), Piece::paint(BLACK_METAL), Piece::turn(-90, 1, 0, 0),
         Piece::tube(0, .003f, .0185f, .0185f), Piece::tube(0, .003f, .0225f, .0225f), Piece::move(0, 0, .0001f),
         Piece::ring(0, .0185f), Piece::move(0, 0, .0029f), Piece::ring(.0185f, .0225f), Piece::paint(CURRENT_COLOR)});
}

void MeluHead::drawEndEffector()
{
  constexpr float HALF_DISTANCE = .061f;
  moveTo(mKinematicChain->getEndEffectorTransformation());
  for (const float x : {HALF_DISTANCE, -HALF_DISTANCE})
  {
    // Keeps the middle between the cameras, as drawCamera leaves the matrix moved and turned.
    glPushMatrix();
    glTranslatef(x, 0, 0);
    drawCamera();
    glPopMatrix();
  }
}
}
