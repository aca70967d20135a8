/*
 * Turns lists of pieces into OpenGL calls, in the order given. Moves, turns and materials change
 * the state of the current context, so they act on all pieces after them and stay in force when
 * build() returns.
 */
#include "devices/gl/AmtecChain.h"

#include "auxiliaries/gl/drawingFunctions.h"

#include <GL/gl.h>

namespace lirka::dev::gl
{
namespace
{
struct Surface
{
  float ambient[4];
  float diffuse[4];
  float specular[4];
  float shininess;
};

// Indexed by Material, so both must keep the same order: entry 3 is BRASS. The first entry needs
// no ambient or diffuse colour, as setMaterial() returns before using them.
const Surface SURFACES[]{
  {{}, {}, {0, 0, 0, 1}, 0},
  {{.2f, .35f, .7f, 1}, {.2f, .35f, .7f, 1}, {.1f, .175f, .35f, 1}, 1},
  {{.2f, .35f, .7f, 1}, {.2f, .35f, .7f, 1}, {.2f, .35f, .7f, 1}, 1},
  {{.329412f, .223529f, .027451f, 1}, {.780392f, .568627f, .113725f, 1}, {.992157f, .941176f, .807843f, 1}, .8179487f},
  {{.2f, .2f, .2f, 1}, {.01f, .01f, .01f, 1}, {.04f, .04f, .04f, 1}, .078125f},
  {{0, 0, 0, 1}, {.55f, .55f, .55f, 1}, {.7f, .7f, .7f, 1}, .25f},
  {{.05f, .05f, .05f, 1}, {.05f, .05f, .05f, 1}, {.4f, .4f, .4f, 1}, .678125f},
  {{.25f, .25f, .25f, 1}, {.4f, .4f, .4f, 1}, {.774597f, .774597f, .774597f, 1}, .6f},
};
}

void AmtecChain::setMaterial(int number)
{
  if (number < 0 || number >= static_cast<int>(std::size(SURFACES)))
    return;
  const Surface& surface = SURFACES[number];
  glMaterialfv(GL_FRONT, GL_SPECULAR, surface.specular);
  glMaterialf(GL_FRONT, GL_SHININESS, surface.shininess);
  if (number == CURRENT_COLOR)
    return glEnable(GL_COLOR_MATERIAL);
  // Has to come first: while colour tracking is on, OpenGL ignores glMaterial for the colours that
  // are tracked.
  glDisable(GL_COLOR_MATERIAL);
  glMaterialfv(GL_FRONT, GL_AMBIENT, surface.ambient);
  glMaterialfv(GL_FRONT, GL_DIFFUSE, surface.diffuse);
}

void AmtecChain::build(std::initializer_list<Piece> pieces)
{
  for (const Piece& piece : pieces)
    build(piece);
}

void AmtecChain::build(const Piece& piece)
{
  const auto& [a, b, c, d] = piece.mValues;
  const int slices = getResolution();
  const bool asWireFrame = isDrawnAsWireFrame();
  switch (piece.mKind)
  {
  case Piece::MOVE: return glTranslatef(a, b, c);
  // The angle is stored last but passed first: turn(90, 0, 0, 1) holds 0, 0, 1, 90 and calls
  // glRotatef(90, 0, 0, 1).
  case Piece::TURN: return glRotatef(d, a, b, c);
  case Piece::PAINT: return setMaterial(static_cast<int>(a));
  case Piece::BOX: return aux::gl::drawBlock(a, b, c, asWireFrame);
  case Piece::TUBE: return aux::gl::drawCone(a, b, c, d, slices, asWireFrame);
  case Piece::RING: return aux::gl::drawDisk(a, b, slices, slices, false, asWireFrame);
  case Piece::FLOOR: return aux::gl::drawDisk(a, b, slices, slices, true, asWireFrame);
  }
}
}
