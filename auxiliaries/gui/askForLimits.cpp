/*
 * Builds a small dialog with two number boxes and returns while it is still open. Only its
 * acceptance leads to the callback, which gets both numbers in ascending order by way of
 * PlotInterface::choose.
 */
#include "auxiliaries/gui/askForLimits.h"

#include "auxiliaries/gui/DecimalSpinBox.h"
#include "auxiliaries/gui/PlotInterface.h"

#include <QDialogButtonBox>
#include <QFormLayout>
#include <algorithm>

namespace lirka::aux::gui
{
namespace
{
/// Takes small limits such as 0.001, and shows no zeros behind them.
class LimitBox : public DecimalSpinBox
{
public:
  explicit LimitBox(double value)
  {
    // The decimals come before the value, since a spin box rounds to them: with two decimals,
    // 0.001 would become 0.
    setDecimals(10);
    setRange(ALL_NUMBERS.lower, ALL_NUMBERS.upper);
    setValue(value);
  }

  QString textFromValue(double value) const override
  {
    return locale().toString(value, 'f', QLocale::FloatingPointShortest).remove(locale().groupSeparator());
  }
};
}

void askForLimits(QWidget* plot, const math::Limits<double>& present,
                  const std::function<void(const math::Limits<double>&)>& accept)
{
  auto* const dialog = new QDialog(plot);
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setWindowTitle("fixed scaling");
  auto* const layout = new QFormLayout(dialog);
  auto* const lower = new LimitBox(present.lower);
  auto* const upper = new LimitBox(present.upper);
  auto* const buttons = new QDialogButtonBox(QDialogButtonBox::Ok | QDialogButtonBox::Cancel);
  layout->addRow("lower limit:", lower);
  layout->addRow("upper limit:", upper);
  layout->addRow(buttons);
  QObject::connect(buttons, &QDialogButtonBox::accepted, dialog, &QDialog::accept);
  QObject::connect(buttons, &QDialogButtonBox::rejected, dialog, &QDialog::reject);
  // With the plot as context, nothing is called once it is gone. The boxes still exist here, as
  // closing deletes the dialog only later, from the event loop.
  QObject::connect(dialog, &QDialog::accepted, plot, [=] {
    // Limits typed the wrong way round are swapped: 5 and 2 become 2 and 5.
    const auto [least, most] = std::minmax({lower->value(), upper->value()});
    PlotInterface::choose(plot, [&] { accept({least, most}); });
  });
  lower->selectAll(); // What users type replaces it.
  dialog->open();
}
}
