/*
 * Picks one quantity of a joint by its number; the joint is checked first, so an unknown quantity
 * throws only for a joint that exists.
 */
#include "devices/gui/jointValue.h"

#include "devices/KinematicChain.h"

namespace lirka::dev::gui
{
float jointValue(const KinematicChain& chain, int quantity, unsigned int joint)
{
  if (joint >= chain.getNumberOfJoints())
    return 0;
  switch (quantity)
  {
  case 0: return chain.getJointAngle(joint);
  case 1: return chain.getJointVelocity(joint);
  case 2: return chain.getJointAcceleration(joint);
  default: LIRKA_THROW(aux::UnhandledValueException, "This is not a handled case.");
  }
}
}
