#pragma once

#include "devices/gl/AmtecChain.h"

namespace lirka::dev::gl
{
/// A head with two joints that carries a pair of cameras.
class MeluHead : public AmtecChain
{
public:
  using AmtecChain::AmtecChain;

private:
  void drawBase() override;
  void drawSegment(unsigned int joint) override;
  void drawEndEffector() override;

  void drawNeck();
  void drawCameraCarrier();
  void drawCameraMount();
  void drawCameraHold();
  void drawCamera();
};
}
