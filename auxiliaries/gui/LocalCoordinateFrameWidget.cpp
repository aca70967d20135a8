/*
 * Edits a coordinate frame through three position boxes and pairs of turn buttons, with its
 * rotation matrix shown below them. Edits go straight to the frame through move() and rotate(). In
 * the other direction a timer runs update() every 100 ms, which reads the whole transformation
 * back, so the controls also follow changes made elsewhere.
 */
#include "auxiliaries/gui/LocalCoordinateFrameWidget.h"

#include "auxiliaries/LocalCoordinateFrame.h"
#include "auxiliaries/gui/DecimalSpinBox.h"

namespace lirka::aux::gui
{
namespace
{
constexpr double ROTATION_STEP = .02;    // radians
// A held button turns by up to 100 steps per second, about 2 radians.
constexpr int AUTO_REPEAT_INTERVAL = 10; // milliseconds

// MATRIX stays last, since the matrix takes three grid rows from there on.
enum Row
{
  TITLES,
  POSITION,
  ROTATION,
  MATRIX
};

// Column 0 holds the row labels. Each axis spans two columns, one per turn button, so the axes
// begin at 1, 3 and 5.
int columnOf(int axis) { return 1 + 2 * axis; }

QLabel* makeLabel(const QString& text, Qt::Alignment alignment)
{
  auto* const label = new QLabel(text);
  label->setAlignment(alignment | Qt::AlignVCenter);
  return label;
}

/// Not so for a number that is complete, even while the box has the focus.
bool isBeingTypedIn(const QDoubleSpinBox& box) { return box.text() != box.textFromValue(box.value()); }
}

LocalCoordinateFrameWidget::LocalCoordinateFrameWidget(const LocalCoordinateFramePtr& frame, QWidget* parent)
  : QWidget(parent),
    mFrame(frame)
{
  setWindowTitle("Local Coordinate Frame");
  auto* const grid = new QGridLayout(this);
  grid->addWidget(makeLabel("pos", Qt::AlignRight), POSITION, 0);
  grid->addWidget(makeLabel("rot", Qt::AlignRight), ROTATION, 0);
  grid->addWidget(makeLabel("R", Qt::AlignRight), MATRIX + 1, 0);
  for (int axis = 0; axis < 3; ++axis)
  {
    grid->addWidget(makeLabel(QString("xyz"[axis]), Qt::AlignHCenter), TITLES, columnOf(axis), 1, 2);
    addPosition(*grid, axis);
    addRotation(*grid, axis);
  }
  addMatrix(*grid);
  // The column count is complete only once all rows are filled.
  for (int column = 0; column < grid->columnCount(); ++column)
    grid->setColumnStretch(column, column == 0 ? 1 : 2);
  connect(mDecimals.get(), &Parameter::valueChanged, this, &LocalCoordinateFrameWidget::decimalsChanged);
  update();
  startTimer(100, Qt::CoarseTimer);
}

void LocalCoordinateFrameWidget::addPosition(QGridLayout& grid, int axis)
{
  auto* const box = mPosition[static_cast<size_t>(axis)] = new DecimalSpinBox;
  box->setRange(-10, 10);
  box->setSingleStep(.1);
  connect(box, qOverload<double>(&QDoubleSpinBox::valueChanged), this,
          [this, axis](double value) { move(axis, value); });
  grid.addWidget(box, POSITION, columnOf(axis), 1, 2);
}

void LocalCoordinateFrameWidget::addRotation(QGridLayout& grid, int axis)
{
  for (const int direction : {-1, 1})
  {
    auto* const button = new QPushButton(direction < 0 ? "-" : "+");
    button->setMinimumWidth(0);
    // Lets the buttons shrink below their size hint, so that they don't widen the columns.
    button->setSizePolicy(QSizePolicy::Ignored, QSizePolicy::Preferred);
    button->setAutoRepeat(true);
    button->setAutoRepeatInterval(AUTO_REPEAT_INTERVAL);
    // A held button emits this signal again at each repeat, so a short press turns by one step.
    connect(button, &QPushButton::pressed, this, [this, axis, direction] { rotate(axis, direction); });
    grid.addWidget(button, ROTATION, columnOf(axis) + (direction < 0 ? 0 : 1));
  }
}

void LocalCoordinateFrameWidget::addMatrix(QGridLayout& grid)
{
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column)
    {
      auto* const label = makeLabel("0.00", Qt::AlignHCenter);
      mRotation[static_cast<size_t>(row)][static_cast<size_t>(column)] = label;
      grid.addWidget(label, MATRIX + row, columnOf(column), 1, 2);
    }
}

void LocalCoordinateFrameWidget::decimalsChanged()
{
  for (QDoubleSpinBox* box : mPosition)
    box->setDecimals(static_cast<int>(std::min(getDecimals(), 17u)));
}

void LocalCoordinateFrameWidget::update()
{
  setEnabled(mFrame != nullptr);
  if (!mFrame)
    return;
  const cv::Matx44f transformation = mFrame->getTransformation();
  for (int row = 0; row < 3; ++row)
  {
    for (int column = 0; column < 3; ++column)
    {
      const float entry = transformation(row, column);
      // Here the decimals count significant digits: with 2, an entry of 0.01234 reads 0.012. Tiny
      // remainders such as 3e-09 become 0.
      mRotation[row][column]->setText(
        QString::number(std::abs(entry) < 1e-8f ? 0 : entry, 'g', static_cast<int>(std::min(getDecimals(), 17u))));
    }
    QDoubleSpinBox& box = *mPosition[row];
    // Otherwise setValue() would call move(), and a frame at 12 would be pulled back to the box's
    // limit of 10.
    const QSignalBlocker blocker(box);
    // A tick would otherwise overwrite a half-typed number.
    if (!isBeingTypedIn(box))
      box.setValue(transformation(row, 3));
  }
}

void LocalCoordinateFrameWidget::move(int axis, double position)
{
  // The other boxes show their numbers rounded and limited.
  const cv::Matx44f transformation = mFrame->getTransformation();
  // Column 3 holds the translation. Setting y to 1 in a frame at (12.5, 0, 0) thus keeps x at
  // 12.5, though its box ends at 10.
  std::vector<float> translation{transformation(0, 3), transformation(1, 3), transformation(2, 3)};
  translation[axis] = static_cast<float>(position);
  mFrame->setTranslation(translation);
}

void LocalCoordinateFrameWidget::rotate(int axis, int direction)
{
  mFrame->rotate(static_cast<unsigned int>(axis), direction * ROTATION_STEP * unit::DEFAULT_PLANE_ANGLE_UNIT);
}
}

#include "moc_LocalCoordinateFrameWidget.cpp"
