#pragma once

#include "auxiliaries/Configurable.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QTableWidget>

class QCheckBox;
class QLabel;

namespace lirka::proc::aux::gui
{
/// Shows the parameters of one object as a table with an editor in each row, and below them those of the objects inside
/// it, each under a heading. It never keeps the object alive.
class PropertyPane : public QTableWidget
{
  Q_OBJECT

public:
  explicit PropertyPane(QWidget* parent = nullptr);
  ~PropertyPane() override;

  void display(const lirka::aux::ConfigurablePtr& configurable);
  void resetContents();
  /// Builds all rows anew.
  void redraw();
  void showAdvanced(bool show);

Q_SIGNALS:
  /// Somebody, not only the user, has changed a shown parameter.
  void settingsChanged();
  /// Besides: one that holds objects, which may be more or fewer now.
  void objectsChanged();

protected:
  /// The text above the parameters.
  virtual std::string getInstanceTypeId(const lirka::aux::ConfigurablePtr& configurable) const;

private:
  bool showAdvanced() const;
  void redrawLater();
  void append(const std::string& name, const lirka::aux::ConfigurablePtr& configurable);
  void append(const lirka::aux::Configurable::Parameters& parameters);
  void addPropertyRow(const lirka::aux::ParameterPtr& parameter);
  int addRow();
  void addHeadingRow(const std::string& text);
  void follow(const lirka::aux::ParameterPtr& parameter, QLabel* name);
  void appendObjects(const lirka::aux::ParameterPtr& parameter);

  QCheckBox* const mpAdvanced;
  boost::weak_ptr<lirka::aux::Configurable> mDisplayed;
  // These end the connections to what was shown before.
  std::unique_ptr<QObject> mContext;
  std::unique_ptr<proc::gui::Relay> mRelay;
};
}
