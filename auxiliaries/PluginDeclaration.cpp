/*
 * Derives names, the short description and the icon of a plug-in class from the texts stored in
 * its declaration, anew at each call.
 */
#include "auxiliaries/PluginDeclaration.h"

#include "auxiliaries/contains.h"

#include <QIcon>
#include <QResource>
#include <algorithm>

namespace lirka::aux
{
PluginDeclaration::PluginDeclaration(const std::string& className, const std::string& category)
  : mClassName(className),
    mCategory(category)
{}

// Without a full stop find() gives npos, and substr() then returns the whole description.
std::string PluginDeclaration::getShortDescription() const { return mDescription.substr(0, mDescription.find('.')); }

QString PluginDeclaration::determinedIconPath() const
{
  const QString path = QString::fromStdString(mIconPath);
  // The path of an ordinary file on disk counts as broken too, since QResource knows only
  // compiled-in resources.
  if (!QResource(path).isValid())
    return ":/steps/broken_icon.svg";
  return QIcon(path).isNull() ? ":/steps/no_icon.svg" : path;
}

QIcon PluginDeclaration::getIcon() const { return QIcon(determinedIconPath()); }

void PluginDeclaration::deprecate(const std::string& description)
{
  mDeprecated = true;
  mDeprecationDescription = description;
}

bool PluginDeclaration::isDeprecatedName(const std::string& name) const { return contains(mDeprecatedNames, name); }

std::string PluginDeclaration::getClassNameWithoutNamespace() const
{
  const std::string name = getClassName();
  return name.substr(name.rfind('.') + 1); // npos + 1 is 0: the whole name
}

std::string PluginDeclaration::getNamespaceName() const
{
  const std::string name = getClassName();
  // "a.b.C" gives "a.b"; a name without a dot comes back whole.
  return name.substr(0, name.rfind('.'));
}
}
