#pragma once

#include "processing/gui/GraphicsBase.h"

#include <QObject>

namespace lirka::proc::gui
{
/// Stands for a step whose class is missing, so that users see what the file still holds and can delete it.
class MissingStepItem : public QObject, public GraphicsBase
{
public:
  MissingStepItem(const GroupPtr& group, const std::string& name, const std::string& classId);

  const GroupPtr& getProcessingGroup() const { return mGroup; }
  const std::string& getName() const { return mName; }
  bool canDuplicate() const override { return false; }

protected:
  void paint(QPainter* painter, const QStyleOptionGraphicsItem* option, QWidget* widget) override;

private:
  const GroupPtr mGroup;
  const std::string mName;
};
}
