#pragma once

#include "processing/gui/classes.h"

#include <boost/property_tree/ptree.hpp>

namespace lirka::proc::gui
{
/// The drag nodes of lines that robot steps keep for a former component, or that are missing for a trial, and whether
/// users have deactivated these. They come back with their line.
class NodesOfFormerLines
{
public:
  explicit NodesOfFormerLines(Scene& scene) : mScene(scene) {}

  /// For a line that goes, or one that a file tells of. Others than those above are left out.
  void keep(const Connection& line);
  void keep(const boost::property_tree::ptree& line);
  void giveTo(const Connection& line);
  /// As files hold them, where all lines are activated.
  std::vector<boost::property_tree::ptree> list() const;

private:
  bool isKept(const boost::property_tree::ptree& line) const;

  Scene& mScene;
  std::vector<boost::property_tree::ptree> mLines;
};
}
