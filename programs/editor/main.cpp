// The graphical editor.
#include "processing/gui/IdeApplication.h"
#include "programs/replaceClosedStreams.h"

int main(int argc, char** argv)
{
  lirka::replaceClosedStreams();
  QCoreApplication::setAttribute(Qt::AA_ShareOpenGLContexts); // so that all viewers of a scene use the same meshes
  return lirka::proc::gui::IdeApplication(argc, argv).exec();
}
