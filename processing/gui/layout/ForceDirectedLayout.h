#pragma once

#include "processing/gui/layout/Layout.h"
#include "processing/gui/layout/places.h"

namespace lirka::proc::gui::layout
{
/// Lets connected elements attract and all elements repel each other. What is not connected stays in its place.
/// The same group with the same factor always gets the same picture.
class ForceDirectedLayout : public Layout
{
public:
  void setGroup(Group* group) override;
  void arrange() override;
  /// Puts the elements back to where they were when the group was set.
  void reset();
  /// Whether nobody has moved anything since.
  bool isAsArranged() const;

  double getAttractionForceFactor() const { return mAttractionForceFactor; }
  void setAttractionForceFactor(double factor) { mAttractionForceFactor = factor; }

private:
  void arrangeConnected();

  double mAttractionForceFactor = 6;
  Places mSavedPositions, mArrangedPositions;
};
}
