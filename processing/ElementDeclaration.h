#pragma once

#include "auxiliaries/DeclarationManagerTemplate.h"
#include "processing/pointers.h"

namespace lirka::proc
{
namespace gui
{
class ConnectableIconView;
class DefaultConnectableIconView;
ConnectableIconView* makeDefaultIconView();
}

/// Describes an element class for the registry, the palette and the plots.
/// The constructors of element declarations take the category first and the class identifier second.
class ElementDeclaration : public aux::PluginDeclarationBaseTemplate<ElementPtr>
{
public:
  /// A predefined plot: which slots it shows.
  class PlotDefinition
  {
  public:
    PlotDefinition(const std::string& name, const std::string& iconPath);
    /// Without a plot class the data's type decides.
    void appendData(unsigned int role, const std::string& name, bool ignoreIfMissing = false,
                    const std::string& plotClass = "");

    const std::string& getName() const { return mName; }
    const std::string& getIconPath() const { return mIconPath; }
    const std::vector<PlotDataPtr>& getData() const { return mData; }

  private:
    std::string mName;
    std::string mIconPath;
    std::vector<PlotDataPtr> mData;
  };

  /// An identifier holds a dot, or is empty for one made from the class name.
  ElementDeclaration(const std::string& category, const std::string& classId);

  virtual gui::ConnectableIconView* makeIconView() const = 0;
  std::string getPluginType() const override { return "processing step"; }

  void definePlot(const PlotDefinition& plot) { mPlots.push_back(plot); }
  const std::vector<PlotDefinition>& definedPlots() const { return mPlots; }
  void setDefaultPlot(const std::string& name) { mDefaultPlot = name; }
  const std::string& getDefaultPlot() const { return mDefaultPlot; }

private:
  void customRead(const aux::ConfigurationNode& node) override;

  std::vector<PlotDefinition> mPlots;
  std::string mDefaultPlot;
};

using ElementFactory = aux::FactoryManager<ElementPtr>;
using ElementDeclarationManager = aux::DeclarationManagerTemplate<ElementPtr>;

/// The identifier under which the element's class is registered.
std::string getElementTypeId(ConstElementPtr element);
}

extern template class lirka::aux::FactoryManager<lirka::proc::ElementPtr>;
extern template class lirka::aux::DeclarationManagerTemplate<lirka::proc::ElementPtr>;
extern template class lirka::aux::Singleton<lirka::proc::ElementFactory>;
extern template class lirka::aux::Singleton<lirka::proc::ElementDeclarationManager>;
