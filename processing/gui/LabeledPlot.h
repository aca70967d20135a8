#pragma once

#include "processing/pointers.h"

#include <QWidget>
#include <boost/smart_ptr/shared_ptr.hpp>
#include <string>
#include <vector>

class QLabel;
class QMenu;
class QVBoxLayout;

namespace lirka::aux::gui
{
class PlotInterface;
}

namespace lirka::proc::gui
{
/// One plot of a plot window, with its title and a menu of the plots that can show the same data. It may show several
/// data objects beside each other.
class LabeledPlot : public QWidget
{
  Q_OBJECT

public:
  using ConstDataPtr = lirka::aux::ConstDataPtr;

  LabeledPlot(const ConstDataPtr& data, const QString& title, const PlotDataPtr& entry);

  /// Returns false when the plot cannot show this one, too.
  bool append(const ConstDataPtr& data, const QString& title, const PlotDataPtr& entry);
  bool shows(const ConstDataPtr& data) const;
  struct Shown
  {
    ConstDataPtr data;
    QString title;
    PlotDataPtr entry;
  };
  const std::vector<Shown>& getShown() const { return mShown; }
  QString titleOf(const ConstDataPtr& data) const;
  void rename(const ConstDataPtr& data, const QString& title);
  /// The rest goes on being shown.
  void remove(const ConstDataPtr& data);
  bool isEmpty() const { return mShown.empty(); }
  lirka::aux::gui::PlotInterface* getPlot() const { return mPlot; }
  const std::string& getPlotClass() const { return mPlotClass; }
  /// Shows the same by another kind of plot. An empty class chooses the default for the data.
  void open(const std::string& plotClass);

Q_SIGNALS:
  /// The data have become different things, and need plots of their own.
  void dataDiffer();
  /// Users have chosen another kind or setting.
  void settingChosen();

private:
  void openContained(const std::string& plotClass);
  void fillMenu(QMenu* menu);
  void choose(const std::string& plotClass);
  void showText(const QString& text, const std::string& details);
  void updateTitle();

  std::vector<Shown> mShown; // Their entries remember the choice of the plot.
  std::string mPlotClass;
  lirka::aux::gui::PlotInterface* mPlot = nullptr;
  QWidget* mContent = nullptr; // the plot or a text
  QLabel* const mTitle;
  QVBoxLayout* const mLayout;
};
}
