/*
 * Deletes a stored script template in three steps: from the JSON file, from the declaration
 * manager, and from the views, which are told to reset. The file comes first, so when it cannot be
 * read or written, the exception leaves the declaration and the views as they were.
 */
#include "processing/gui/pythonTemplates.h"

#include "auxiliaries/Path.h"
#include "auxiliaries/jsonFile.h"
#include "auxiliaries/stringFunctions.h"
#include "processing/GroupDeclaration.h"
#include "processing/gui/Settings.h"

#include <boost/algorithm/string/trim.hpp>
#include <boost/property_tree/json_parser.hpp>

namespace lirka::proc::gui
{
namespace
{
void removeFromFile(const std::string& name)
{
  const lirka::aux::Path file("resource://pythonTemplates/python.json");
  lirka::aux::ConfigurationNode tree;
  lirka::aux::readJsonFile(file, tree);
  const auto steps = tree.find("steps");
  // Without this section the file is not written at all.
  if (steps == tree.not_found())
    return;
  // The loop goes on after a match, so several entries of that name all go. Erasing invalidates
  // the iterator, hence the step to the one that erase() returns.
  for (auto step = steps->second.begin(); step != steps->second.end();)
  {
    const std::string type = boost::trim_copy(step->first); // Blanks tell templates of the same class apart.
    const bool isScript =
      type == "lirka.processing.steps.PythonScript" || type == "lirka.processing.steps.PythonScriptLooped";
    step = isScript && step->second.get("name", "-") == name ? steps->second.erase(step) : std::next(step);
  }
  lirka::aux::writeJsonFile(file, tree);
}
}

void removePythonTemplate(const lirka::aux::PluginDeclaration& declaration)
{
  try
  {
    removeFromFile(declaration.getClassNameWithoutNamespace());
  }
  catch (const boost::property_tree::json_parser_error&)
  {
    LIRKA_THROW(lirka::aux::ParseException, "Error in removing declaration (json_parser_error)");
  }
  lirka::aux::Singleton<GroupDeclarationManager>::getInstance()->removeDeclaration(declaration.getClassName());
  lirka::aux::Singleton<Settings>::getInstance()->emitElementListViewResetSignal();
}
}
