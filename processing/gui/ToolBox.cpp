/*
 * Arranges checkable buttons in a grid that is filled row by row and filled anew whenever the
 * width changes. Clicks and selectMode() both end in the toggled signal of a button, the one place
 * where mSelected is set and selectionChanged sent.
 */
#include "processing/gui/ToolBox.h"

#include "auxiliaries/Exceptions.h"

#include <QToolButton>

namespace lirka::proc::gui
{
namespace
{
constexpr int BUTTON_SIZE = 32, MARGIN = 3;
}

ToolBox::ToolBox(unsigned int columns, QWidget* parent)
  : QWidget(parent),
    mColumns(std::max(1u, columns)),
    mpLayout(new QGridLayout)
{
  auto* const layout = new QVBoxLayout(this);
  layout->setContentsMargins(MARGIN, MARGIN, MARGIN, MARGIN);
  // Lets the box become narrower than its present columns need; resizeEvent() then reduces them.
  layout->setSizeConstraint(QLayout::SetNoConstraint);
  layout->addLayout(mpLayout, 1);
  layout->addStretch();
}

void ToolBox::addItem(const std::string& icon, const std::string& data, const std::string& toolTip)
{
  add(data, toolTip)->setIcon(QIcon(QString::fromStdString(icon)));
}

void ToolBox::addStringItem(const std::string& text, const std::string& data, const std::string& toolTip)
{
  add(data, toolTip)->setText(QString::fromStdString(text));
}

QToolButton* ToolBox::add(const std::string& data, const std::string& toolTip)
{
  // The data is the key of mButtons, so it may be used once only.
  LIRKA_ASSERT(mButtons.find(data) == mButtons.end());
  auto* const button = new QToolButton;
  button->setCheckable(true);
  button->setAutoExclusive(true);
  button->setFixedSize(BUTTON_SIZE, BUTTON_SIZE);
  button->setToolTip(QString::fromStdString(toolTip));
  connect(button, &QToolButton::toggled, this, [this, data](bool isChecked) {
    // A change toggles two buttons, the former one off and the new one on. Only the latter counts.
    if (!isChecked)
      return;
    mSelected = data;
    Q_EMIT selectionChanged(QString::fromStdString(data));
  });
  const int index = mpLayout->count();
  // With 5 columns, the seventh button has index 6 and goes to row 1, column 1.
  mpLayout->addWidget(button, index / mColumns, index % mColumns);
  mButtons[data] = button;
  // Checked after connecting, so that mSelected is set and the signal sent.
  if (mButtons.size() == 1)
    button->setChecked(true);
  return button;
}

void ToolBox::selectMode(const std::string& data)
{
  const auto button = mButtons.find(data);
  if (button == mButtons.end())
    LIRKA_THROW(lirka::aux::UnknownNameException, "The button \"" + data + "\" is not known.");
  button->second->setChecked(true);
}

QSize ToolBox::minimumSizeHint() const { return QSize(BUTTON_SIZE + 2 * MARGIN, QWidget::minimumSizeHint().height()); }

void ToolBox::resizeEvent(QResizeEvent*)
{
  // A width of 180 with a spacing of 6 gives 180 / 38 = 4 columns. At least one is kept, since
  // relayout() divides by it.
  mColumns = std::max(1, layout()->contentsRect().width() / (mpLayout->spacing() + BUTTON_SIZE));
  relayout();
}

void ToolBox::relayout()
{
  std::vector<QWidget*> buttons;
  // takeAt() returns null once the layout is empty. Deleting an item leaves its widget alive.
  while (const std::unique_ptr<QLayoutItem> item{mpLayout->takeAt(0)})
    buttons.push_back(item->widget());
  for (int i = 0; i < static_cast<int>(buttons.size()); ++i)
    mpLayout->addWidget(buttons[i], i / mColumns, i % mColumns);
}
}

#include "processing/gui/moc_ToolBox.cpp"
