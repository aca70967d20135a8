#pragma once

#include "processing/gui/classes.h"

#include <QDialog>

class QLabel;
class QLineEdit;
class QPushButton;

namespace lirka::proc::gui
{
/// Leads to the elements whose names hold a text, one after the other.
class FindDialog : public QDialog
{
public:
  FindDialog(QWidget* parent, View* view);

  /// Takes the keyboard, also when it is open already: spaces in a name would start the simulation.
  void ask();

protected:
  void showEvent(QShowEvent* event) override;
  void closeEvent(QCloseEvent* event) override;

private:
  void searchStringChanged(const QString& text);
  void search();
  void findNext();
  void highlight(const std::string& path);

  View* const mView;
  QLineEdit* const mpElementName;
  QPushButton* const mpFindNext;
  QLabel* const mStatus;
  std::vector<std::string> mResults; // paths, since elements may go
  size_t mNext = 0;
  ElementWeakPtr mHighlighted; // whose name users may change meanwhile
};
}
