#pragma once

#include "processing/pointers.h"

/// The classes of the editor, for all who only pass them on.
///
/// Editors of parameters and devices live in lirka::proc::aux::gui and lirka::proc::dev::gui. Once such a namespace is
/// declared, "aux::" means it everywhere below lirka::proc, so it has to show what lirka::aux holds: declare these
/// classes through this header only.
namespace lirka::dev
{}
namespace lirka::proc::aux
{
using namespace lirka::aux;
namespace gui
{
class Configurable;
}
}
namespace lirka::proc::dev
{
using namespace lirka::dev;
}

namespace lirka::proc::gui
{
class CodeWidget;
class CommentWidget;
class Connectable;
class Connection;
class CouplingCollection;
class DataSlotItem;
class Element;
class GraphicsBase;
class Group;
class MissingStepItem;
class RecorderWidget;
class ResizeHandle;
class Scene;
class StepItem;
class StickyNote;
class TriggerItem;
class View;
struct Note;
}
