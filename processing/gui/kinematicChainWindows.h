#pragma once

#include <boost/property_tree/ptree_fwd.hpp>
#include <string>

class QMenu;

namespace lirka::aux
{
using ConfigurationNode = boost::property_tree::ptree;
}

/// The windows that watch and command kinematic chains. Steps open them; files and plot groups bring them back.
namespace lirka::proc::gui
{
class Connectable;
class Group;

/// The key of such a window in files and plot groups.
inline const std::string KINEMATIC_CHAIN_WINDOW = "KinematicChainWidget";

/// Marks windows in files that wait for what they show, of which users have heard.
inline const std::string LOST_WINDOW = "lost";

/// Adds what the step of an item offers for its component, if that is a kinematic chain.
void fillKinematicChainMenu(QMenu* menu, Connectable& item);

/// For the item of the root group: adds an entry for each window of its architecture.
void writeKinematicChainWindows(const Group& root, lirka::aux::ConfigurationNode& node, bool onlyVisible);
/// Whether the window of an entry is closed since its robot lacks the arm, as while a file of it is missing.
bool isWaitingForArm(const Group& root, const lirka::aux::ConfigurationNode& stored);
/// Gives the entries of arms the names that their robots have now.
void followRenamedRobots(lirka::aux::ConfigurationNode& windows);
/// Hides the window of an entry when it is visible now, and else shows or opens it.
void toggleKinematicChainWindow(Group& root, bool visible, const lirka::aux::ConfigurationNode& stored);
}
