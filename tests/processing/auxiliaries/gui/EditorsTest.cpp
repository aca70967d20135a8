#include "auxiliaries/stringFunctions.h"
#include "processing/Element.h"
#include "processing/ElementDeclaration.h"
#include "processing/auxiliaries/gui/Parameter.h"
#include "tests/LogRecorder.h"

#include <QLabel>
#include <gtest/gtest.h>

using namespace lirka;

TEST(Editors, existForTheParametersOfAllElements)
{
  const LogRecorder log;
  std::set<std::string> without;
  const auto factory = aux::Singleton<proc::ElementFactory>::getInstance();
  for (const std::string& classId : factory->listTypes())
  {
    const proc::ElementPtr element(factory->allocate(classId));
    for (const aux::ParameterPtr& parameter : element->getParameters())
    {
      QWidget parent;
      const auto* const label = dynamic_cast<const QLabel*>(proc::aux::gui::makeEditorFor(parameter, false, &parent));
      if (label && !parameter->isHidden())
        without.insert(aux::objectTypeToString(*parameter) + " of " + classId);
    }
  }
  EXPECT_EQ(std::set<std::string>(), without);
}
