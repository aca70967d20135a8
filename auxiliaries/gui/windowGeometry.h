#pragma once

#include <QRect>
#include <boost/property_tree/ptree_fwd.hpp>

namespace lirka::aux::gui
{
/// Stores where a window is, also in relation to the editor's size: "position_x" to "height_relative". The relative
/// values are left out as long as the editor has no size.
void writeGeometry(boost::property_tree::ptree& node, const QRect& window, const QSize& editor);
/// Leaves a place as a file held it while the window is still there. Colleagues who share the file have editors of
/// other sizes: otherwise each of them would change it, and windows would grow.
void writeGeometry(boost::property_tree::ptree& node, const QRect& window, const QSize& editor,
                   const boost::property_tree::ptree& file);
/// Where the window belongs in an editor that may have another size by now. Its shape stays as it was.
QRect readGeometry(const boost::property_tree::ptree& node, const QSize& editor);
}
