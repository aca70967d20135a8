#pragma once

#include "processing/gui/classes.h"

#include <boost/property_tree/ptree_fwd.hpp>

namespace lirka::proc::gui
{
// Steps and scripts whose classes are missing, such as those of a plug-in that is not there, wait in the group for the
// next file.

/// Call this when the group has been read from a file.
void keepMissingSteps(proc::Group& group);
/// The same for what such steps have learned, which stands in a file of its own.
void keepDataOfMissingSteps(proc::Group& group, const boost::property_tree::ptree& data);

/// Names the elements whose data this is, but which the group lacks or calls otherwise.
std::string listStrangers(const proc::Group& group, const boost::property_tree::ptree& data);

/// Those of one group, by the ids of their classes.
boost::property_tree::ptree& getMissingSteps(proc::Group& group);

/// Whether a connection joins one of them with the element of that name. Nobody could lead it into another group.
bool isJoinedToMissingStep(proc::Group& group, const std::string& name);

/// Adds them to what is written of the group, with their places, connections and triggers. Returns how many entries of
/// the file nobody could read for now.
size_t addMissingSteps(proc::Group& group, boost::property_tree::ptree& node);

/// How many errors an architecture that has just been read owes to missing classes and to the files of linked groups.
/// Saving loses nothing of what they are about.
size_t countWaiting(proc::Group& root);

/// For copies and edits, which make elements anew: these write and read one with such steps in it, if it is a group.
void writeWithMissingSteps(const ElementPtr& element, boost::property_tree::ptree& node);
void readWithMissingSteps(const ElementPtr& element, const boost::property_tree::ptree& node);
}
