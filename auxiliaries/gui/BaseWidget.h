#pragma once

#include <QWidget>
#include <string>

class QSettings;

namespace lirka::aux::gui
{
/// A window that finds its place again: Ctrl+G stores position and size under the widget's name, and
/// readWindowSettings() restores them.
class BaseWidget : public QWidget
{
  Q_OBJECT

public:
  explicit BaseWidget(const std::string& name = "", QWidget* parent = nullptr);

Q_SIGNALS:
  void visibilityChanged(bool isVisible);

protected:
  void keyPressEvent(QKeyEvent* event) override;
  void showEvent(QShowEvent* event) override;
  void hideEvent(QHideEvent* event) override;

  /// What derived classes keep beside position and size.
  virtual void readCustomSettings(QSettings&) {}
  virtual void writeCustomSettings(QSettings&) {}
  virtual void readWindowSettings();
  virtual void writeWindowSettings();

private:
  const std::string mName;
};
}
