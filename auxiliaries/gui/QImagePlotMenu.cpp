/*
 * Builds the context menu of image plots and saves their pictures. The entries act on the
 * parameters of the plot, and derived classes add their own by fillContextMenu(). The menu and the
 * windows created here are children of the plot, open without blocking and delete themselves when
 * closed, so that no function is still waiting when the plot is deleted.
 */
#include "auxiliaries/ColorGradient.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/gui/QImagePlot.h"
#include "auxiliaries/gui/addOption.h"
#include "auxiliaries/gui/askForLimits.h"

#include <QContextMenuEvent>
#include <QImageWriter>

namespace lirka::aux::gui
{
namespace
{
/// A window of its own, since plots may be replaced while it is open.
void showError(QWidget* plot, const QString& text)
{
  Singleton<Log>::getInstance()->error(text.toStdString(), "lirka::aux::gui::QImagePlot::saveImage()");
  auto* const box = new QMessageBox(QMessageBox::Critical, "save image", text, QMessageBox::Ok, plot);
  box->setAttribute(Qt::WA_DeleteOnClose);
  box->open();
}

// Shared by all image plots until the program ends. It has no lock, so it is for the GUI thread
// only.
QString& lastSaveLocation()
{
  static QString location;
  return location;
}
}

void QImagePlot::contextMenuEvent(QContextMenuEvent* event)
{
  auto* const menu = new QMenu(this); // Like all dialogs here it goes with the plot, which may be replaced meanwhile.
  menu->setAttribute(Qt::WA_DeleteOnClose);
  addOption(*menu, "smooth", isSmoothScaling(), [this](bool isOn) { setSmoothScaling(isOn); });
  addOption(*menu, "keep aspect ratio", keepAspectRatio(), [this](bool isOn) { setKeepAspectRatio(isOn); });
  addOption(*menu, "legend", mIsLegendAvailable && lockedValue(mShowLegend), [this](bool isOn) {
    showLegend(isOn);
  })->setEnabled(mIsLegendAvailable);
  addColorMenu(*menu->addMenu("color jet"));
  addScalingMenu(*menu->addMenu("value scaling"));
  fillContextMenu(*menu);
  menu->addSeparator();
  menu->addAction(QIcon(":/lirka/auxiliaries/gui/menu_save.svg"), "save image ...", [this] { saveImage(); })
    ->setEnabled(hasPicture());
  menu->popup(event->globalPos());
}

void QImagePlot::addColorMenu(QMenu& menu)
{
  // The entry is captured by value, since the loop variable is gone when the user clicks.
  for (const Enum& gradient : ColorGradient::StandardGradients::type().list())
    addOption(menu, QString::fromStdString(gradient.prettyString()), gradient.id() == getColorJet(),
              [this, gradient](bool) { mColorJet->setValue(gradient); });
}

void QImagePlot::addScalingMenu(QMenu& menu)
{
  menu.setEnabled(mIsValueScalingEnabled);
  addOption(menu, "automatic", isAutoScaling(), [this](bool) { mIsAutoScaling->setValue(true); });
  // The scaling stays as it is until askForLimits() delivers limits. Only setLimits() switches to
  // the fixed range.
  addOption(menu, "fixed ...", !isAutoScaling(), [this](bool) {
    askForLimits(this, getValueLimits(), [this](const auto& limits) { setLimits(limits.lower, limits.upper); });
  });
}

void QImagePlot::saveImage()
{
  auto* const dialog =
    new QFileDialog(this, "select a destination for the image", lastSaveLocation(), "Image (*.png *.jpg *.ppm)");
  dialog->setAttribute(Qt::WA_DeleteOnClose);
  dialog->setAcceptMode(QFileDialog::AcceptSave);
  // The writer takes the format from the suffix of the file name. A name without one, such as
  // "field", becomes "field.png".
  dialog->setDefaultSuffix("png");
  // The picture is captured when the dialog is created, so newer data does not change what is
  // saved. With the plot as context, the connection ends when the plot is deleted.
  connect(dialog, &QFileDialog::fileSelected, this, [this, image = getContent().image](const QString& file) {
    lastSaveLocation() = QFileInfo(file).absolutePath();
    if (QImageWriter writer(file); !writer.write(image))
      showError(this, "The image could not be saved as \"" + file + "\": " + writer.errorString());
  });
  dialog->open();
}
}
