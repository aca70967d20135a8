#pragma once

#include "auxiliaries/Configurable.h"

#include <QWidget>
#include <functional>

namespace lirka::aux
{
class Data;
using ConstDataPtr = boost::shared_ptr<const Data>;
}

namespace lirka::aux::gui
{
/// A widget that shows a data object and follows it. Its settings are its parameters. Plots belong to their parent
/// widget, like all widgets: never hold them by shared pointers.
class PlotInterface : public QWidget, public Configurable
{
  Q_OBJECT

public:
  explicit PlotInterface(QWidget* parent = nullptr) : QWidget(parent) {}

  /// Replaces what was shown before. Throws InvalidPlotData for data that it cannot show.
  virtual void plot(ConstDataPtr data, const std::string& title) = 0;
  /// The same for owners that keep the plot whatever the data is now, such as that of a source that has not begun. Some
  /// plots then explain what they lack, and show the data once they can.
  virtual void plotWhenPossible(ConstDataPtr data, const std::string& title) { plot(data, title); }
  /// Shows data at once that has come since, where a plot would notice it only after a while.
  virtual void lookAgain() {}

  /// Does what users have chosen in a plot, or in its menus and dialogs. Their settings belong to the architecture.
  static void choose(QObject* part, const std::function<void()>& change);

Q_SIGNALS:
  /// Users have changed a setting. Only the outermost of nested plots emits it.
  void settingChosen();
  /// The data has become something that this plot cannot show: its owner makes another one. The plot may be deleted by
  /// a receiver, so it emits this last, and holds no lock then.
  void dataChanged();
};
}
