/*
 * Keeps the row of small badges on an item in step with its element. A badge that follows a state
 * has a pointer of its own, while mDecorations holds those shown, in their order in the row;
 * showDecoration changes both together. The looped, device and comment badges are read from the
 * element in updateDecorations, whereas callers pass in whether it is recorded.
 */
#include "auxiliaries/gui/plainToolTip.h"
#include "processing/Connectable.h"
#include "processing/Triggerable.h"
#include "processing/gui/Connectable.h"
#include "processing/gui/Decoration.h"
#include "processing/gui/DeviceQualityDecoration.h"
#include "processing/steps/Component.h"

namespace lirka::proc::gui
{
void Connectable::addDecoration(const DecorationPtr& decoration)
{
  mDecorations.push_back(decoration);
  decoration->setVisible(true);
  updateDecorationPositions();
}

void Connectable::removeDecoration(const DecorationPtr& decoration)
{
  mDecorations.erase(std::remove(mDecorations.begin(), mDecorations.end(), decoration), mDecorations.end());
  decoration->setVisible(false);
  updateDecorationPositions();
}

void Connectable::showDecoration(DecorationPtr& decoration, bool isShown, const std::function<DecorationPtr()>& make)
{
  // The pointer itself is the state, so asking twice for the same one neither adds a second badge
  // nor replaces the first.
  if (isShown == static_cast<bool>(decoration))
    return;
  if (isShown)
    addDecoration(decoration = make());
  else
    removeDecoration(std::exchange(decoration, nullptr));
}

void Connectable::updateDecorations()
{
  // The inner function copies the icon and text because it runs after this one has returned.
  const auto make = [this](const char* icon, const QString& text) {
    return [=] { return boost::make_shared<Decoration>(this, icon, text, Qt::white); };
  };
  if (const auto triggerable = boost::dynamic_pointer_cast<Triggerable>(mConnectable))
  {
    showDecoration(mLoopedDecoration, triggerable->isLooped(),
                   make(":/decorations/looped.svg", "This element is looped."));
    setLoopedDecorationActive(triggerable->isStarted());
  }
  const auto component = boost::dynamic_pointer_cast<steps::Component>(mConnectable);
  showDecoration(mDeviceDecoration, component != nullptr,
                 [&] { return boost::make_shared<DeviceQualityDecoration>(this, component); });
  const QString comment = lirka::aux::gui::plainToolTip(mConnectable->getCommentString());
  showDecoration(mCommentDecoration, mConnectable->hasComment(), make(":/decorations/commented.svg", comment));
  // A badge that was there already has not been made anew, so a changed comment reaches it only
  // here.
  if (mCommentDecoration)
    mCommentDecoration->setToolTip(comment);
  updateDecorationPositions();
}

void Connectable::setRecorded(bool isRecorded)
{
  showDecoration(mRecordedDecoration, isRecorded, [this] {
    return boost::make_shared<Decoration>(this, ":/decorations/record.svg",
                                          "This step has one or more slots registered in the recorder.", Qt::white);
  });
}

void Connectable::setLoopedDecorationActive(bool isActive)
{
  if (mLoopedDecoration)
    mLoopedDecoration->setColor(isActive ? mValidityColorValid : QColor());
}

void Connectable::updateDecorationPositions()
{
  const bool isSmall = mDisplayMode == DisplayMode::ICON_ONLY;
  const double scale = isSmall ? 0.7 : 1;
  // In an item 100 wide the first badge gets x 85 and the next 70; with the icon only, these are
  // 92.5 and 82.
  double x = width() - (isSmall ? 0.5 : 1) * M_DECORATION_SIZE;
  for (const DecorationPtr& decoration : mDecorations)
  {
    decoration->place(x, height() - (isSmall ? 0 : 5), scale * 0.8 * 12);
    x -= scale * M_DECORATION_SIZE;
  }
  update(); // since the text beside them depends on their number
}
}
