#pragma once

namespace lirka::dev
{
class KinematicChain;
}

namespace lirka::dev::gui
{
/// The angle (0), velocity (1) or acceleration (2) of a joint as measured last. It is 0 for a joint that the chain has
/// lost since a panel was built for it.
float jointValue(const KinematicChain& chain, int quantity, unsigned int joint);
}
