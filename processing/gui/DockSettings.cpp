/*
 * Keeps the visibility, floating state and geometry of a dock widget as parameters of the
 * settings, and applies them to a widget again.
 */
#include "processing/gui/Settings.h"

#include <QDockWidget>
#include <iostream>

namespace lirka::proc::gui
{
Settings::DockSettings::DockSettings(bool isVisible)
  : mVisible(new aux::BoolParameter(this, "visible", isVisible)),
    mFloating(new aux::BoolParameter(this, "floating", false)),
    mGeometry(new aux::StringParameter(this, "geometry", ""))
{}

void Settings::DockSettings::storeDockWidget(QDockWidget* widget)
{
  // Qt reports a widget as not visible while its window is hidden, so store the state while the
  // main window still shows.
  mVisible->setValue(widget->isVisible());
  mFloating->setValue(widget->isFloating());
  // The geometry is binary, so it is kept as hexadecimal text, two digits a byte, which
  // restoreDockWidget() turns back.
  mGeometry->setValue(widget->saveGeometry().toHex().toStdString());
}

void Settings::DockSettings::restoreDockWidget(QDockWidget* widget) const
{
  widget->setFloating(mFloating->getValue()); // first, since the desktop chooses a new place for windows after it
  const std::string& geometry = mGeometry->getValue();
  if (!geometry.empty() && !widget->restoreGeometry(QByteArray::fromHex(QByteArray::fromStdString(geometry))))
    std::cout << "Could not restore geometry of dock widget." << std::endl;
  // Comes last so that the stored visibility holds, whatever the steps before did to it.
  widget->setVisible(mVisible->getValue());
}
}
