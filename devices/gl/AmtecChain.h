#pragma once

#include "devices/gl/KinematicChain.h"

namespace lirka::dev::gl
{
/// Base of models of robots that are built from PowerCube modules, drawn as blocks, tubes and rings.
class AmtecChain : public KinematicChain
{
protected:
  enum Material
  {
    CURRENT_COLOR,
    DARK_BLUE_METAL,
    LIGHT_BLUE_METAL,
    BRASS,
    ARTIFICIAL_SKIN,
    WHITE_PLASTIC,
    BLACK_METAL,
    CHROME
  };

  /// Something to draw, or a change of the place or the material of all that follows.
  class Piece
  {
  public:
    static Piece move(float x, float y, float z) { return {MOVE, x, y, z}; }
    /// By degrees about an axis.
    static Piece turn(float angle, float x, float y, float z) { return {TURN, x, y, z, angle}; }
    static Piece paint(Material material) { return {PAINT, static_cast<float>(material)}; }
    static Piece box(float length, float width, float height) { return {BOX, length, width, height}; }
    /// Open at both ends.
    static Piece tube(float floor, float ceiling, float floorRadius, float ceilingRadius)
    {
      return {TUBE, floor, ceiling, floorRadius, ceilingRadius};
    }
    static Piece ring(float innerRadius, float outerRadius) { return {RING, innerRadius, outerRadius}; }
    /// Faces the other way.
    static Piece floor(float innerRadius, float outerRadius) { return {FLOOR, innerRadius, outerRadius}; }

  private:
    friend class AmtecChain;
    enum Kind
    {
      MOVE,
      TURN,
      PAINT,
      BOX,
      TUBE,
      RING,
      FLOOR
    };
    Piece(Kind kind, float first, float second = 0, float third = 0, float fourth = 0)
      : mKind(kind),
        mValues{first, second, third, fourth}
    {}

    Kind mKind;
    float mValues[4];
  };

  using KinematicChain::KinematicChain;

  void drawBase() override = 0;
  void drawSegment(unsigned int joint) override = 0;
  void drawEndEffector() override = 0;

  /// Does nothing for a number that no material has.
  void setMaterial(int number);
  void build(std::initializer_list<Piece> pieces);

private:
  void build(const Piece& piece);
};
}
