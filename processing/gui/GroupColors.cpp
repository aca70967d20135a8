/*
 * Gives looped triggers their colours by their rank in a sorted list and passes colour changes on
 * to the items. A group asks the root group of the main scene, whose table then serves all groups
 * that can reach it. The table is filled when a trigger is missing from it, and clearing it makes
 * the next request number the triggers anew.
 */
#include "processing/LoopedTrigger.h"
#include "processing/gui/Group.h"
#include "processing/gui/Scene.h"

#include <QGraphicsTextItem>

namespace lirka::proc::gui
{
namespace
{
/// The first nine are pure colours, the next ones have patterns, and all later ones are paler.
QBrush brushFor(int index)
{
  static const QRgb COLORS[] = {0x6FEB00, 0x6100EB, 0xEBA900, 0x00C2EB, 0xEB6C00,
                                0x008CEB, 0xC7EB00, 0x00EB71, 0xEB00C5};
  static const Qt::BrushStyle STYLES[] = {Qt::SolidPattern, Qt::BDiagPattern, Qt::Dense7Pattern};
  constexpr int NUMBER_OF_COLORS = 9, NUMBER_OF_STYLES = 3, LEAST = 30;
  // Each full round of 27 brushes takes 60 off saturation and value, though neither falls below
  // 30. Index 30, for example, has a loss of 60, colour 30 % 9 = 3 and style 30 / 9 % 3 = 0, which
  // is solid.
  const int loss = 60 * (index / (NUMBER_OF_COLORS * NUMBER_OF_STYLES));
  const QColor color(COLORS[index % NUMBER_OF_COLORS]);
  return QBrush(QColor::fromHsv(color.hsvHue(), std::max(color.hsvSaturation() - loss, LEAST),
                                std::max(color.value() - loss, LEAST)),
                STYLES[index / NUMBER_OF_COLORS % NUMBER_OF_STYLES]);
}
}

QBrush Group::getColorFor(const ConstLoopedTriggerPtr& trigger) const
{
  // Without a scene, the group answers from its own table. The root finds itself here and goes on,
  // which ends the recursion.
  const Group* const root = mpScene ? mpScene->getMainScene()->getRootGroup().get() : nullptr;
  if (root && root != this)
    return root->getColorFor(trigger);
  // One unknown trigger renumbers all of them, so colours handed out earlier can change.
  if (mTriggerColors.count(trigger.get()) == 0)
    assignColors();
  const auto iter = mTriggerColors.find(trigger.get());
  LIRKA_ASSERT(iter != this->mTriggerColors.end());
  return iter->second;
}

void Group::assignColors() const
{
  std::vector<LoopedTriggerPtr> triggers = mGroup->listLoopedTriggers(true);
  const auto keyOf = [](const LoopedTriggerPtr& trigger) {
    // The full path decides between equal names, so that their order does not hang on the order of
    // the listing.
    return std::pair(trigger->getName(), trigger->getFullPath());
  };
  std::sort(triggers.begin(), triggers.end(), [&](const LoopedTriggerPtr& first, const LoopedTriggerPtr& second) {
    return keyOf(first) < keyOf(second);
  });
  mTriggerColors.clear();
  for (size_t i = 0; i < triggers.size(); ++i)
    mTriggerColors[triggers[i].get()] = brushFor(static_cast<int>(i));
}

void Group::toggleTriggerColors(bool show)
{
  mShowTriggerColors = show;
  updateAllElementsTriggerColorState();
  if (mpScene)
    Q_EMIT mpScene->displayChanged();
}

void Group::clearTriggerColorCache()
{
  const boost::shared_ptr<Group> root = mpScene ? mpScene->getRootGroup() : nullptr;
  if (!root)
    return;
  root->mTriggerColors.clear();
  if (root->showsTriggerColors())
    root->toggleTriggerColors(true); // Others may have changed theirs.
  Q_EMIT root->triggerColorsChanged();
}

void Group::updateTriggerColorState()
{
  Connectable::updateTriggerColorState();
  mpNameDisplay->setDefaultTextColor(getTextColor());
  updateAllElementsTriggerColorState();
}

void Group::updateAllElementsTriggerColorState()
{
  if (!mpScene || !mGroup)
    return;
  for (const auto& [name, element] : mGroup->getElements())
    if (auto* const item = dynamic_cast<Connectable*>(mpScene->getGraphicsItemFor(element)))
      item->updateTriggerColorState();
}
}
