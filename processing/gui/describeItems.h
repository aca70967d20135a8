#pragma once

#include "processing/gui/classes.h"

#include <boost/property_tree/ptree_fwd.hpp>
#include <functional>
#include <vector>

class QPointF;

/// What architecture files and the clipboard hold of items that stand for no element.
namespace lirka::proc::gui
{
boost::property_tree::ptree describe(const StickyNote& note);
/// Of a line between data slots. Empty for other lines.
boost::property_tree::ptree describeEnds(const Connection& line);
/// The lines between slots. Asking the scene for all items would sort these, which takes long for each edit of many.
std::vector<Connection*> listLines(const Scene& scene);
/// Null when no line has these ends by now.
Connection* findLine(const Scene& scene, const boost::property_tree::ptree& ends);
/// Files and the clipboard hold whole numbers. Edits need all digits, else drag nodes creep on whenever users undo and
/// redo.
enum class Digits
{
  WHOLE,
  ALL
};
/// The drag nodes of a line between data slots and, for edits, whether users have deactivated it. Empty for other
/// lines, and without any of this.
boost::property_tree::ptree describe(const Connection& line, Digits digits = Digits::WHOLE);
/// The same for all lines that the scene holds.
boost::property_tree::ptree describeLines(const Scene& scene, Digits digits = Digits::WHOLE);
/// The same for all lines at a step, with all digits.
boost::property_tree::ptree describeLinesOf(const StepItem& step);

/// Puts a note where it was, or a distance away from there.
StickyNote* restoreNote(Scene& scene, const boost::property_tree::ptree& stored, const QPointF& distance);
/// Drag nodes belong to the beginning of their line, and need no distance.
void restoreLines(Scene& scene, const boost::property_tree::ptree& stored);
/// Those that the file of a linked or imported group tells of the lines inside.
void restoreLinesInside(Scene& scene, const GroupPtr& group);

/// Moving elements into another group draws their lines anew. The result gives these the drag nodes of the former ones.
std::function<void()> keepLines(Scene& scene);
/// Edits let lines end at the borders of other groups. The result gives these the drag nodes of the former ones, where
/// they were.
std::function<void()> keepNodes(Scene& scene);
/// Edits draw lines anew. The result deactivates those that were so before. When the edit leads lines through other
/// connectors, it also deactivates those that would bring an input what a deactivated line kept from it.
std::function<void()> keepDeactivated(const Scene& scene, bool leadsLinesElsewhere);
}
