#include "auxiliaries/gui/windowGeometry.h"

#include "auxiliaries/numberText.h"

#include <boost/property_tree/ptree.hpp>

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

QRect readGeometry(const boost::property_tree::ptree& node, const QSize& editor)
{
  const QRect window(node.get<int>("position_x"), node.get<int>("position_y"), node.get<int>("width"),
                     node.get<int>("height"));
  const auto x = node.get_optional<double>("position_relative_x"), y = node.get_optional<double>("position_relative_y"),
             width = node.get_optional<double>("width_relative"), height = node.get_optional<double>("height_relative");
  if (!x || !y || !width || !height || editor.isEmpty() || window.isEmpty())
    return window;
  const int newWidth = static_cast<int>(editor.width() * *width);
  const int newHeight = static_cast<int>(editor.height() * *height);
  const double ratio = static_cast<double>(window.width()) / window.height();
  const QSize size = newWidth < newHeight ? QSize(static_cast<int>(newHeight * ratio), newHeight)
                                          : QSize(newWidth, static_cast<int>(newWidth / ratio));
  return {QPoint(static_cast<int>(editor.width() * *x), static_cast<int>(editor.height() * *y)), size};
}
}
