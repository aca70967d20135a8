// The ready-made groups of fields that editors offer. Their files are read when one of them is used.
#include "auxiliaries/Log.h"
#include "processing/GroupDeclaration.h"

#include <boost/smart_ptr/make_shared.hpp>

namespace lirka::dyn
{
namespace
{
const char* const FIELDS = "resource://groupTemplates/fieldTemplates.json";
const char* const BEHAVIOR = "resource://groupTemplates/elementaryBehavior.json";

// The loop below unpacks these members by position. As all have the same type, a changed order
// would compile and mix up the texts.
struct Template
{
  const char* name;
  const char* file;
  const char* group;
  const char* category;
  const char* icon;
};
constexpr Template TEMPLATES[] = {
  {"two-layer field", FIELDS, "two-layer", "DFT Templates", "field_generic"},
  {"elementary behavior", BEHAVIOR, "Elementary behavior", "DFT Templates", "elementary_behavior"},
  {"one-dimensional field", FIELDS, "one-dimensional field", "DFT", "field_1d"},
  {"node", FIELDS, "node", "DFT", "field_0d"},
  {"self-sustained field (1D)", FIELDS, "1D sustained field", "DFT Templates", "field_1d_active"},
  {"selective field (1D)", FIELDS, "1D selective field", "DFT Templates", "field_1d_selective"}};

/// An exception would end the program before main().
bool declareTemplates()
{
  // The try block lies inside the loop, so a template that fails does not keep the later ones from
  // being declared.
  for (const auto& [name, file, group, category, icon] : TEMPLATES)
    try
    {
      const auto declaration = boost::make_shared<proc::GroupDeclaration>(name, file, group, category);
      // The table holds bare names: field_1d becomes :/lirka/dynamics/gui/steps/field_1d.svg.
      declaration->setIconPath(std::string(":/lirka/dynamics/gui/steps/") + icon + ".svg");
      declaration->declare();
    }
    catch (const std::exception& error)
    {
      // The name is passed along so that the log tells which template failed.
      aux::Singleton<aux::Log>::getInstance()->error(error.what(), "lirka::dyn::declareTemplates", name);
    }
  return true;
}

// The initialiser runs while the program or library is loaded, which is what declares the
// templates.
[[maybe_unused]] const bool declared = declareTemplates();
}
}
