#pragma once

#include <QWidget>
#include <map>

class QGridLayout;
class QToolButton;

namespace lirka::proc::gui
{
/// Square buttons, one of which is selected. Each carries a text that tells what it stands for. As many stand in a row
/// as there is room for.
class ToolBox : public QWidget
{
  Q_OBJECT

public:
  explicit ToolBox(unsigned int columns = 5, QWidget* parent = nullptr);

  /// Buttons with an icon or a text. The first one is selected at once.
  void addItem(const std::string& icon, const std::string& data, const std::string& toolTip);
  void addStringItem(const std::string& text, const std::string& data, const std::string& toolTip);
  void selectMode(const std::string& data);
  /// Empty while there are no buttons.
  std::string getCurrentItemData() const { return mSelected; }

  /// As wide as one button, so that the others can move below it.
  QSize minimumSizeHint() const override;

Q_SIGNALS:
  void selectionChanged(const QString& data);

protected:
  void resizeEvent(QResizeEvent* event) override;

private:
  /// Returns a button without a face.
  QToolButton* add(const std::string& data, const std::string& toolTip);
  void relayout();

  int mColumns;
  QGridLayout* const mpLayout;
  std::map<std::string, QToolButton*> mButtons;
  std::string mSelected;
};
}
