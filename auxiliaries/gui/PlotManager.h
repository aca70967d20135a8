#pragma once

#include "auxiliaries/gui/PlotDeclaration.h"

#include <boost/smart_ptr/owner_less.hpp>
#include <map>
#include <set>

namespace lirka::aux::gui
{
/// Knows all plot classes and chooses among them by the type of the data. Filled while libraries load, and only read
/// by the GUI thread afterwards. Class names may be written with "::" or ".".
class PlotManager
{
public:
  using ConstDataPtr = boost::shared_ptr<const Data>;
  using Declarations = std::set<ConstPlotDeclarationPtr, boost::owner_less<ConstPlotDeclarationPtr>>;

  /// The plot class that opens for data of this type unless users choose another one.
  template<class D, class P> void setDefault()
  {
    mDefaultPlots[getNormalizedTypeName(unmangleName(typeid(D)))] = getNormalizedTypeName(unmangleName(typeid(P)));
  }
  /// Throws NotFoundException.
  ConstPlotDeclarationPtr getDeclaration(const std::string& className) const;
  /// Throws UnknownTypeException or NotFoundException for data that nothing can show.
  ConstPlotDeclarationPtr getDefaultDeclarationFor(const ConstDataPtr& data) const;
  /// Adds one declaration for each plot class that can show the data.
  void getPlotClassesFor(const ConstDataPtr& data, Declarations& declarations) const;

private:
  friend class Singleton<PlotManager>;
  template<class D, class P> friend class PlotDeclarationTemplate;

  PlotManager() = default;
  void declare(const ConstPlotDeclarationPtr& declaration);
  static std::string getNormalizedTypeName(const std::string& name) { return replaceAll(name, "::", "."); }
  ConstPlotDeclarationPtr findDefault(const std::string& typeName) const;

  std::map<std::string, std::string> mDefaultPlots;
  std::map<std::string, ConstPlotDeclarationPtr> mDeclarations;
};
}

namespace lirka::aux
{
extern template class Singleton<gui::PlotManager>;
}
