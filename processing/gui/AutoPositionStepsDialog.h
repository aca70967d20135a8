#pragma once

#include "auxiliaries/NumericParameter.h"
#include "processing/gui/classes.h"
#include "processing/gui/layout/ForceDirectedLayout.h"

#include <QWidget>

class QPushButton;

namespace lirka::proc::gui
{
/// Arranges the elements of the architecture and lets users try how strongly connected ones attract each other.
class AutoPositionStepsDialog : public QWidget
{
public:
  explicit AutoPositionStepsDialog(QWidget* parent = nullptr);
  void setGroup(const boost::shared_ptr<Group>& group);

private:
  void arrange();
  void reset();
  void edit(const QString& text, void (layout::ForceDirectedLayout::*place)());

  boost::shared_ptr<Group> mGroup;
  std::vector<layout::ForceDirectedLayout> mLayouts; // one for each state to come back to
  const boost::intrusive_ptr<lirka::aux::DoubleParameter> mAttraction;
  QPushButton* const mpResetBtn;
};
}
