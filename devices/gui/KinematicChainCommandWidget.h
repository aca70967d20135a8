#pragma once

#include "devices/pointers.h"

#include <QBasicTimer>
#include <QWidget>
#include <vector>

class QCheckBox;
class QComboBox;
class QDoubleSpinBox;
class QGridLayout;
class QLineEdit;
class QPushButton;

namespace lirka::dev::gui
{
/// Commands the joints of a chain by hand, and keeps its initial configurations. It sends nothing while it is hidden.
class KinematicChainCommandWidget : public QWidget
{
  Q_OBJECT

public:
  explicit KinematicChainCommandWidget(const KinematicChainPtr& chain, QWidget* parent = nullptr,
                                       Qt::WindowFlags flags = {});

  void setDecimals(unsigned int decimals);
  void setSingleStep(double step);

public Q_SLOTS:
  /// Takes over what the chain has measured.
  void update();

Q_SIGNALS:
  /// Architectures keep them, and which one is the current.
  void initialConfigurationsChanged();

protected:
  void timerEvent(QTimerEvent*) override;
  void enterEvent(QEvent*) override { loadInitialConfigurations(); } // Other windows of the arm may have changed them.
  void hideEvent(QHideEvent* event) override;

private Q_SLOTS:
  void changeWorkingMode(int index);
  void copyJoints();
  void commandJoints();
  void stopMovement();
  void setKeepSendingState(int state);
  void saveInitialConfiguration();
  void loadInitialConfigurations();
  void changeInitialConfig();
  void applyInitialConfig();
  void deleteInitialConfig();

private:
  static constexpr int mUpdateInterval = 100; // milliseconds

  void initWindow();
  void addCommands();
  void addJoints();
  void addInitialConfigurations(int row);
  QPushButton* addButton(const char* text, int row, int column, int columns,
                         void (KinematicChainCommandWidget::*slot)());
  void sendCommand();
  /// Whatever drives or brakes the chain, users want to command it now.
  void takeOver();
  void remindOfConnecting(const std::string& operation) const;
  std::string getSelectedConfiguration() const;
  /// Reports a name that the chain does not know (any more).
  bool checkSelectedConfiguration(const std::string& operation) const;

  const KinematicChainPtr mChain;
  std::vector<QDoubleSpinBox*> mJoints;
  QGridLayout* const mLayout;
  QComboBox* const mWorkingMode;
  QCheckBox* const mKeepSending;
  QComboBox* const mInitialConfigurations;
  QLineEdit* const mConfigurationName;
  QBasicTimer mSendTimer;
  unsigned int mBrakesBefore = 0; // those that users have seen when they took over
};
}
