/*
 * Binds editors to parameters and picks the editor that fits a parameter. setParameter() connects
 * the parameter's signals to the virtual methods of the editor and then fills it once through
 * parameterChanged(). makeEditorFor() gets the editor from the factory and falls back to a
 * coloured label when the kind is not registered.
 */
#include "processing/auxiliaries/gui/Parameter.h"

#include "auxiliaries/gui/plainToolTip.h"
#include "processing/auxiliaries/gui/parameterSignals.h"

#include <QLabel>

template class lirka::aux::Singleton<lirka::proc::aux::gui::ParameterWidgetFactory>;

namespace lirka::proc::aux::gui
{
Parameter::Parameter(QWidget* parent) : QWidget(parent) {}

void Parameter::setParameter(const lirka::aux::ParameterPtr& parameter)
{
  // Replacing the relay ends the connections to the former parameter, whose changes would
  // otherwise still refresh this editor.
  mRelay = std::make_unique<proc::gui::Relay>();
  // Set before the methods below run, because editors read their values through getParameter().
  mParameter = parameter;
  ParameterSignals& changes = signalsOf(*parameter);
  mRelay->keep(changes.valueChanged.connect(mRelay->latest([this] { valueChanged(); })));
  mRelay->keep(changes.propertyChanged.connect(mRelay->latest([this] { propertiesChanged(); })));
  parameterChanged();
  Q_EMIT parameterPointerChanged();
}

void Parameter::setReadOnly(bool readOnly) { setEnabled(!readOnly); }

QWidget* makeEditorFor(const lirka::aux::ParameterPtr& parameter, bool readOnly, QWidget* parent)
{
  try
  {
    const auto factories = lirka::aux::Singleton<ParameterWidgetFactory>::getInstance();
    Parameter* const editor = factories->getFactoryFor(parameter)->allocateRaw();
    editor->setParent(parent);
    editor->setParameter(parameter);
    editor->setReadOnly(readOnly);
    return editor;
  }
  catch (const lirka::aux::UnknownTypeException& error)
  {
    auto* const label = new QLabel("(No widget for type)", parent);
    label->setToolTip(lirka::aux::gui::plainToolTip(error.exceptionInfo()));
    label->setAlignment(Qt::AlignCenter);
    label->setStyleSheet("background-color: rgb(255, 200, 137)");
    return label;
  }
}
}

#include "processing/auxiliaries/gui/moc_Parameter.cpp"
