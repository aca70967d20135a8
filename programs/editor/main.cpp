// The graphical editor.
#include "processing/gui/IdeApplication.h"

int main(int argc, char** argv)
{
  QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts); // so that all viewers of a scene use the same meshes
  return lirka::proc::gui::IdeApplication(argc, argv).exec();
}
