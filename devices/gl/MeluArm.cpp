/*
 * Builds an arm from painted boxes, tubes, disks and plates, without mesh files. Each segment
 * starts with moveTo in the frame of its joint and then runs through lists of pieces. Moves and
 * turns add up, within a list and from one list to the next, so each offset counts from the piece
 * before it and changing one shifts all that follows in the segment. Paint also stays until the
 * next paint, which is why the lists end by going back to CURRENT_COLOR.
 */
#include "devices/gl/MeluArm.h"

#include "devices/KinematicChain.h"
#include "devices/gl/drawPlate.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
void MeluArm::drawBase()
{
  moveTo(mKinematicChain->getRootTransformation());
  // Boxes are centred on the current position. The heights stack without gaps: the plate fills 0
  // to .01, the middle box .01 to .15 and the upper one .15 to .24.
  build({Piece::paint(DARK_BLUE_METAL), Piece::move(-.04f, 0, .005f), Piece::box(.2f, .2f, .01f),
         Piece::move(.025f, 0, .075f), Piece::box(.15f, .09f, .14f), Piece::move(.015f, 0, .115f),
         Piece::paint(LIGHT_BLUE_METAL), Piece::box(.09f, .09f, .09f), Piece::paint(CURRENT_COLOR)});
}

// Two cubes joined by plate, tube and plate along z. For size .09 the parts meet at .045, .052,
// .083 and .09, and the second cube is centred at .135. The offsets are fixed and fit this size
// only: .0485 is half of .09 plus half of the plate's .007.
void MeluArm::drawLinkedModule(double size)
{
  const float s = static_cast<float>(size);
  build({Piece::paint(LIGHT_BLUE_METAL), Piece::box(s, s, s), Piece::paint(BRASS), Piece::move(0, 0, .0485f),
         Piece::box(.09f, .09f, .007f), Piece::move(0, 0, .019f), Piece::tube(-.0155f, .0155f, .04f, .04f),
         Piece::move(0, 0, .019f), Piece::box(s, .09f, .007f), Piece::move(0, 0, .0485f),
         Piece::paint(LIGHT_BLUE_METAL), Piece::box(s, s, s), Piece::paint(CURRENT_COLOR)});
}

// Draws a plate .008 thick in the current paint, with the corner at the origin cut off. Kinds
// other than 1 and 2 draw nothing.
void MeluArm::drawTriangleLink(int kind)
{
  constexpr float HALF_THICKNESS = .004f;
  if (kind == 1)
    drawPlate({{.096f, 0}, {0, -.071f}, {0, -.01f}, {.01f, 0}}, -HALF_THICKNESS, HALF_THICKNESS, isDrawnAsWireFrame());
  if (kind == 2)
    drawPlate({{0, .062f}, {.092f, 0}, {.015f, 0}, {0, .01f}}, -HALF_THICKNESS, HALF_THICKNESS, isDrawnAsWireFrame());
}

void MeluArm::drawSegment(unsigned int joint)
{
  moveTo(mKinematicChain->getJointTransformation(joint));
  switch (joint)
  {
  case 0:
    // Starts .135 below, so that the second cube of the module is centred on the joint.
    build({Piece::move(0, 0, -.135f)});
    drawLinkedModule(.09);
    break;
  case 1:
    // The turn lays the module's z axis along the joint's x axis, so its cubes are centred at x =
    // .0905 and .2255.
    build({Piece::move(.0905f, 0, 0), Piece::turn(90, 0, 1, 0)});
    drawLinkedModule(.09);
    break;
  case 2: return drawElbow();
  case 3: return drawForearm();
  case 4: return drawWristLink();
  case 5: return drawWrist();
  case 6: return drawFork();
  case 7: return drawHand();
  default: break;
  }
}

void MeluArm::drawElbow()
{
  // An angle of brass joins two cubes. Its upright plate touches the first cube at x = .045, and
  // its flat plate ends at z = -.045, where the second cube stands. The last move goes to the
  // outer corner of the angle, (.054, 0, -.0545), from which the triangle is drawn. The list ends
  // in brass because the triangle sets no paint.
  build({Piece::move(0, 0, -.0905f), Piece::paint(LIGHT_BLUE_METAL), Piece::box(.09f, .09f, .09f), Piece::paint(BRASS),
         Piece::move(.0495f, 0, 0), Piece::box(.009f, .09f, .09f), Piece::move(.0125f, 0, .0405f),
         Piece::box(.016f, .051f, .009f), Piece::move(.0505f, 0, .00025f), Piece::box(.086f, .09f, .0095f),
         Piece::move(-.0585f, 0, -.00475f)});
  drawTriangleLink(1);
  // Counted from that corner, this centres the second cube at (.111, 0, 0), level with the joint.
  build({Piece::paint(LIGHT_BLUE_METAL), Piece::move(.057f, 0, .0545f), Piece::box(.09f, .09f, .09f),
         Piece::paint(CURRENT_COLOR)});
}

void MeluArm::drawForearm()
{
  // After the turn, z runs along the joint's x axis. The cylinder reaches from -.043 to .045 and
  // hides most of the cube, whose edges lie only .064 from the axis. Behind it the parts meet at
  // .053, .083 and .09. A tube spans half its length to either side, hence the equal moves before
  // and after it.
  build({Piece::turn(90, 0, 1, 0),
         Piece::paint(LIGHT_BLUE_METAL),
         Piece::box(.09f, .09f, .09f),
         Piece::paint(WHITE_PLASTIC),
         Piece::move(0, 0, -.043f),
         Piece::floor(0, .0785f),
         Piece::paint(ARTIFICIAL_SKIN),
         Piece::floor(.0785f, .0825f),
         Piece::move(0, 0, .044f),
         Piece::tube(-.044f, .044f, .0825f, .0825f),
         Piece::move(0, 0, .044f),
         Piece::ring(.0785f, .0825f),
         Piece::paint(WHITE_PLASTIC),
         Piece::ring(0, .0785f),
         Piece::paint(BRASS),
         Piece::move(0, 0, .004f),
         Piece::box(.09f, .09f, .008f),
         Piece::move(0, 0, .019f),
         Piece::tube(-.015f, .015f, .04f, .03f),
         Piece::move(0, 0, .0185f),
         Piece::box(.07f, .07f, .007f),
         Piece::paint(LIGHT_BLUE_METAL),
         Piece::move(0, 0, .0385f),
         Piece::box(.07f, .07f, .07f),
         Piece::paint(CURRENT_COLOR)});
}

void MeluArm::drawWristLink()
{
  // Ends at (.045, 0, .0425), on the outer face of the brass plate, where the triangle begins.
  // Brass stays on for the triangle and for the next list.
  build({Piece::move(.002f, 0, .0705f), Piece::paint(LIGHT_BLUE_METAL), Piece::box(.07f, .07f, .07f),
         Piece::paint(BRASS), Piece::move(.039f, 0, 0), Piece::box(.008f, .07f, .07f), Piece::move(.004f, 0, -.028f)});
  drawTriangleLink(2);
  // The wide plate has its underside at z = .035, the upper face of the cube that is centred at
  // (.102, 0, 0).
  build({Piece::move(.006f, 0, -.0035f), Piece::box(.012f, .04f, .007f), Piece::move(.012f, 0, -.00025f),
         Piece::box(.012f, .04f, .0075f), Piece::move(.04f, 0, 0), Piece::box(.068f, .07f, .0075f),
         Piece::paint(LIGHT_BLUE_METAL), Piece::move(-.001f, 0, -.03875f), Piece::box(.07f, .07f, .07f),
         Piece::paint(CURRENT_COLOR)});
}

void MeluArm::drawWrist()
{
  // Along the turned z axis come the cylinder, a brass neck from .035 to .07 and a fork. The arms
  // of the fork are centred at x = -.0485 and .0485 and end at z = .14. The turn by -90 then
  // points z from one arm to the other, so that a disk of radius .035 rounds the end of each: the
  // first covers 0 to .006, the second .097 to .103, just as thick as the arms.
  build({Piece::turn(90, 0, 1, 0),
         Piece::paint(LIGHT_BLUE_METAL),
         Piece::box(.07f, .07f, .07f),
         Piece::move(0, 0, -.0285f),
         Piece::paint(WHITE_PLASTIC),
         Piece::floor(0, .055f),
         Piece::paint(ARTIFICIAL_SKIN),
         Piece::floor(.055f, .062f),
         Piece::move(0, 0, .035f),
         Piece::tube(-.035f, .035f, .062f, .062f),
         Piece::move(0, 0, .035f),
         Piece::floor(.055f, .062f),
         Piece::paint(WHITE_PLASTIC),
         Piece::ring(0, .055f),
         Piece::move(0, 0, -.003f),
         Piece::paint(BRASS),
         Piece::box(.07f, .07f, .007f),
         Piece::move(0, 0, .014f),
         Piece::tube(-.0105f, .0105f, .03f, .03f),
         Piece::move(0, 0, .014f),
         Piece::box(.07f, .07f, .007f),
         Piece::move(0, 0, .0065f),
         Piece::paint(LIGHT_BLUE_METAL),
         Piece::box(.103f, .07f, .006f),
         Piece::move(-.0485f, 0, .035f),
         Piece::box(.006f, .07f, .064f),
         Piece::move(.097f, 0, 0),
         Piece::box(.006f, .07f, .064f),
         Piece::move(.003f, 0, .032f),
         Piece::turn(-90, 0, 1, 0),
         Piece::floor(0, .035f),
         Piece::move(0, 0, .003f),
         Piece::tube(-.003f, .003f, .035f, .035f),
         Piece::move(0, 0, .003f),
         Piece::ring(0, .035f),
         Piece::move(0, 0, .091f),
         Piece::floor(0, .035f),
         Piece::move(0, 0, .003f),
         Piece::tube(-.003f, .003f, .035f, .035f),
         Piece::move(0, 0, .003f),
         Piece::ring(0, .035f),
         Piece::paint(CURRENT_COLOR)});
}

void MeluArm::drawFork()
{
  // The disks mirror each other at z = .053 and -.053: .053 + .0015 - .1075 = -.053.
  build({Piece::move(.0025f, 0, 0), Piece::paint(LIGHT_BLUE_METAL), Piece::move(.001f, 0, 0),
         Piece::box(.119f, .07f, .09f), Piece::move(-.001f, 0, .053f), Piece::paint(DARK_BLUE_METAL),
         Piece::tube(-.0015f, .0015f, .035f, .035f), Piece::move(0, 0, .0015f), Piece::ring(0, .035f),
         Piece::move(0, 0, -.1075f), Piece::tube(-.0015f, .0015f, .035f, .035f), Piece::move(0, 0, -.0015f),
         Piece::floor(0, .035f), Piece::paint(CURRENT_COLOR)});
}

void MeluArm::drawHand()
{
  // A stack of tubes along the joint's x axis. Where the radius changes, a flat ring closes the
  // step, such as .017 to .0315 at z = .0075; its two radii must match the tubes on either side.
  // The box at the end begins at .0685, where the last tube stops.
  build({Piece::turn(90, 0, 1, 0),
         Piece::paint(LIGHT_BLUE_METAL),
         Piece::move(0, 0, -.02075f),
         Piece::tube(-.00075f, .00075f, .02f, .02f),
         Piece::move(0, 0, .00075f),
         Piece::floor(.02f, .026f),
         Piece::move(0, 0, .00675f),
         Piece::tube(-.00675f, .00675f, .026f, .026f),
         Piece::move(0, 0, .00675f),
         Piece::ring(.017f, .026f),
         Piece::move(0, 0, .007f),
         Piece::tube(-.007f, .007f, .017f, .017f),
         Piece::move(0, 0, .007f),
         Piece::paint(CHROME),
         Piece::floor(.017f, .0315f),
         Piece::move(0, 0, .0095f),
         Piece::tube(-.0095f, .0095f, .0315f, .0315f),
         Piece::move(0, 0, .0095f),
         Piece::paint(BLACK_METAL),
         Piece::floor(.0315f, .07f),
         Piece::move(0, 0, .016f),
         Piece::paint(DARK_BLUE_METAL),
         Piece::tube(-.016f, .016f, .07f, .07f),
         Piece::move(0, 0, .016f),
         Piece::paint(BLACK_METAL),
         Piece::ring(.035f, .07f),
         Piece::move(0, 0, .005f),
         Piece::paint(CHROME),
         Piece::tube(-.005f, .005f, .035f, .035f),
         Piece::move(0, 0, .05f),
         Piece::paint(DARK_BLUE_METAL),
         Piece::box(.07f, .103f, .09f),
         Piece::paint(CURRENT_COLOR)});
}
}
