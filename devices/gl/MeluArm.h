/*
 * Declares an arm whose segments are put together from simple pieces, one method for each shape.
 */
#pragma once

#include "devices/gl/AmtecChain.h"

namespace lirka::dev::gl
{
/// An arm with eight joints.
class MeluArm : public AmtecChain
{
public:
  using AmtecChain::AmtecChain;

private:
  void drawBase() override;
  void drawSegment(unsigned int joint) override;
  // The segment of the last joint already draws the hand.
  void drawEndEffector() override {}

  void drawLinkedModule(double size);
  void drawTriangleLink(int kind);
  void drawElbow();
  void drawForearm();
  void drawWristLink();
  void drawWrist();
  void drawFork();
  void drawHand();
};
}
