/*
 * Stores a window's rectangle in pixels and as parts of the editor's size, and computes it again
 * for an editor of another size. Writing with a file first reads the place in that file for the
 * present editor: if the window is still there, the stored texts are kept, otherwise new values
 * are written.
 */
#include "auxiliaries/gui/windowGeometry.h"

#include "auxiliaries/numberText.h"

#include <boost/property_tree/ptree.hpp>
#include <cmath>

namespace lirka::aux::gui
{
void writeGeometry(boost::property_tree::ptree& node, const QRect& window, const QSize& editor)
{
  node.put("position_x", window.x());
  node.put("position_y", window.y());
  node.put("width", window.width());
  node.put("height", window.height());
  if (editor.isEmpty())
    return;
  const auto putRelative = [&](const char* key, double part, double whole) {
    node.put(key, numberToText(part / whole));
  };
  putRelative("position_relative_x", window.x(), editor.width());
  putRelative("position_relative_y", window.y(), editor.height());
  putRelative("width_relative", window.width(), editor.width());
  putRelative("height_relative", window.height(), editor.height());
}

namespace
{
/// The whole pixels in a length that was a part of the editor's and has lost its last digit by that: without the rest,
/// windows would get smaller by a pixel now and then when their file is opened.
int wholePixels(double length) { return static_cast<int>(length + std::copysign(1e-6, length)); }
}

QRect readGeometry(const boost::property_tree::ptree& node, const QSize& editor)
{
  const QRect window(node.get<int>("position_x"), node.get<int>("position_y"), node.get<int>("width"),
                     node.get<int>("height"));
  const auto x = node.get_optional<double>("position_relative_x"), y = node.get_optional<double>("position_relative_y"),
             width = node.get_optional<double>("width_relative"), height = node.get_optional<double>("height_relative");
  // The pixels serve as they are where a relative value is missing or the editor has no size. An
  // empty window has no usable shape: a height of 0 would be a divisor below.
  if (!x || !y || !width || !height || editor.isEmpty() || window.isEmpty())
    return window;
  const int newWidth = wholePixels(editor.width() * *width);
  const int newHeight = wholePixels(editor.height() * *height);
  // The larger new side counts and the other follows from the old shape. A window of 400 by 200 in
  // an editor of 1000 by 1000 has the parts 0.4 and 0.2. In an editor of 500 by 1000 these give
  // 200 by 200, and the ratio of 2 makes it 200 by 100.
  const double ratio = static_cast<double>(window.width()) / window.height();
  const QSize size = newWidth < newHeight ? QSize(wholePixels(newHeight * ratio), newHeight)
                                          : QSize(newWidth, wholePixels(newWidth / ratio));
  return {QPoint(wholePixels(editor.width() * *x), wholePixels(editor.height() * *y)), size};
}

void writeGeometry(boost::property_tree::ptree& node, const QRect& window, const QSize& editor,
                   const boost::property_tree::ptree& file)
{
  if (file.empty() || readGeometry(file, editor) != window)
    return writeGeometry(node, window, editor);
  // Copying the texts avoids rounding the numbers anew. Keys that the file lacks are not added.
  for (const char* key : {"position_x", "position_y", "width", "height", "position_relative_x", "position_relative_y",
                          "width_relative", "height_relative"})
    if (const auto value = file.get_optional<std::string>(key))
      node.put(key, *value);
}
}
