/*
 * Declares the scene item that stands for one step, bound to it for the item's whole life. The
 * slots carry changes of the step into the item, and the overrides adapt size, drawing, menu and
 * stored settings.
 */
#pragma once

#include "processing/gui/Connectable.h"

namespace lirka::proc::gui
{
/// The item of a step. Its colours tell the step's state.
class StepItem : public Connectable
{
  Q_OBJECT

public:
  StepItem(const StepPtr& step, QMainWindow* mainWindow);
  ~StepItem() override;

  StepPtr getStep() const { return mStep; }
  bool hasGuiConnection(const std::string& output, const StepItem* other, const std::string& input) const;

  void sizeChanged() override;
  void updateToolTip() override;
  void readConfiguration(const lirka::aux::ConfigurationNode& node) override;
  void writeConfiguration(lirka::aux::ConfigurationNode& node) const override;

public Q_SLOTS:
  void updateStepState();
  void handleStepNameChanged();
  void reset();

protected:
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;
  void contextMenuEvent(QGraphicsSceneContextMenuEvent* event) override;
  void displayModeChanged() override;
  void positionHasChanged() override;

private:
  double getContentsPadding() const { return showsText() ? 5 : 0; }
  // An item exactly as wide as the icon shows no text, and so has no padding either.
  bool showsText() const { return width() > M_ICON_SIZE; }
  void fillActionsMenu(QMenu* menu);
  void openActionsDock();
  QString measurementRow(unsigned int id) const;

  const StepPtr mStep;
  QString mName; // what painting needs, so that it asks the step for nothing
  const QString mClassName;
  // Declared last and so destroyed first, while mStep and mName, which its callback works with,
  // still exist.
  Relay mStateRelay;
};
}
