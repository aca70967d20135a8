/*
 * Edits a projection mapping with a column of combo boxes, one for each input dimension, that
 * offer "drop" and the output dimensions. A change of properties adapts the boxes and their
 * entries and then selects the present values, while a change of the value alone only selects and
 * colours. What users choose goes into a changed copy of the mapping, which is handed to
 * changeValue() together with the former one.
 */
#include "processing/ProjectionMappingParameter.h"

#include "processing/auxiliaries/gui/Parameter.h"
#include "processing/auxiliaries/gui/editors.h"
#include "processing/undoRedo/commands/ChangeParameterValue.h"

#include <QComboBox>
#include <QLabel>
#include <QVBoxLayout>

namespace lirka::proc::undoRedo::commands
{
using ChangeMapping = ChangeParameterValue<ProjectionMapping, ProjectionMappingParameter>;

// A specialization must be declared before the first use that would instantiate it, so it stands
// ahead of the editor.
template<> void ChangeMapping::set(ProjectionMappingParameter& parameter, const ProjectionMapping& mapping)
{
  parameter.setValue(mapping);
}
}

namespace lirka::proc::gui
{
/// Lets users choose for each input dimension which output dimension it becomes, and colours the choices by whether
/// they fit together.
class ProjectionMappingParameter : public lirka::proc::aux::gui::Parameter
{
public:
  ProjectionMappingParameter() { (new QVBoxLayout(this))->setContentsMargins(0, 0, 0, 0); }

private:
  // The cast is unchecked and relies on the registration below, which pairs this editor with that
  // parameter type.
  proc::ProjectionMappingParameter& edit() const
  {
    return static_cast<proc::ProjectionMappingParameter&>(*getParameter());
  }

  void propertiesChanged() override
  {
    const ProjectionMapping mapping = edit().getCopy();
    // Without output dimensions there is nothing to choose from, so no boxes remain, however many
    // inputs there are.
    const size_t count = mapping.getOutputDimensionality() > 0 ? mapping.getNumberOfMappings() : 0;
    QStringList outputs{"drop"};
    for (unsigned int i = 0; i < mapping.getOutputDimensionality(); ++i)
      outputs.push_back(QString::number(i));
    // Boxes come and go at the end only, so that box i stays the one whose handler has captured
    // input i.
    for (; mBoxes.size() > count; mBoxes.pop_back())
      lirka::proc::aux::gui::removeControl(this, mBoxes.back());
    while (mBoxes.size() < count)
      addBox(static_cast<unsigned int>(mBoxes.size()));
    for (QComboBox* box : mBoxes) // The same ones, since users come here from the number of output dimensions.
    {
      box->clear();
      box->addItems(outputs);
      box->setEnabled(!getParameter()->isConstant());
    }
    // Clearing the boxes has lost their selection, so it is set again here.
    valueChanged();
    Q_EMIT heightChanged();
  }

  void addBox(unsigned int input)
  {
    auto* const box = lirka::proc::aux::gui::addControl(this, new QComboBox);
    box->setToolTip(QString("what becomes of input dimension %1").arg(input));
    // Unlike currentIndexChanged, activated comes only from users, so filling the boxes or
    // selecting a value in them makes no command.
    connect(box, QOverload<int>::of(&QComboBox::activated), this, [this, input](int choice) { choose(input, choice); });
    mBoxes.push_back(box);
  }
  void choose(unsigned int input, int choice)
  {
    const ProjectionMapping former = edit().getCopy();
    ProjectionMapping mapping = former;
    // Entry 0 is "drop", which shifts the outputs by one: entry 2 means output 1.
    if (choice == 0)
      mapping.drop(input);
    else
      mapping.changeMapping(input, choice - 1);
    undoRedo::commands::changeValue(edit(), former, mapping, this);
  }

  void valueChanged() override
  {
    static const std::map<unsigned int, const char*> colors = {{ProjectionMapping::VALIDITY_VALID, "#c8e6c9"},
                                                               {ProjectionMapping::VALIDITY_WARNING, "#fff3b0"},
                                                               {ProjectionMapping::VALIDITY_ERROR, "#ffcdd2"}};
    const ProjectionMapping mapping = edit().getCopy();
    if (mBoxes.size() > mapping.getNumberOfMappings()) // The boxes for another number of dimensions are on their way.
      return;
    for (unsigned int input = 0; input < mBoxes.size(); ++input)
    {
      const unsigned int output = mapping.isDropped(input) ? 0 : mapping.lookUp(input) + 1;
      // The mapping may name an output that has no entry. With two outputs there are three
      // entries, so output 2 gives index 3 and the box shows nothing.
      mBoxes[input]->setCurrentIndex(output < static_cast<unsigned int>(mBoxes[input]->count()) ? output : -1);
      // The validity is that of the whole mapping, so all boxes get the same colour. A further
      // validity needs an entry in the map, since at() throws without one.
      mBoxes[input]->setStyleSheet(
        QString("QComboBox { background-color: %1; }").arg(colors.at(mapping.getValidity())));
    }
  }

  std::vector<QComboBox*> mBoxes;
};

namespace
{
[[maybe_unused]] const bool isRegistered =
  lirka::proc::aux::gui::registerEditor<proc::ProjectionMappingParameter, ProjectionMappingParameter>();
}
}
