/*
 * Tries to create a context at the first call and remembers the answer from then on.
 */
#include "auxiliaries/gui/hasOpenGL.h"

#include <QOpenGLContext>

namespace lirka::aux::gui
{
bool hasOpenGL()
{
  static const bool canCreateContext = QOpenGLContext().create();
  return canCreateContext;
}
}
