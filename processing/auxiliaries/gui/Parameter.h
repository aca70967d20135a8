#pragma once

#include "auxiliaries/Parameter.h"
#include "auxiliaries/Singleton.h"
#include "processing/auxiliaries/TypeBasedFactory.h"
#include "processing/gui/Relay.h"
#include "processing/gui/classes.h"

#include <QWidget>

namespace lirka::proc::aux::gui
{
/// Base of the widgets that edit one parameter each. Hosts ask for one by makeEditorFor(), never by its class; the last
/// line of an editor's source registers it: const bool isRegistered = registerEditor<aux::FooParameter, FooEditor>();
class Parameter : public QWidget
{
  Q_OBJECT

public:
  explicit Parameter(QWidget* parent = nullptr);

  const lirka::aux::ParameterPtr& getParameter() const { return mParameter; }
  void setParameter(const lirka::aux::ParameterPtr& parameter);
  virtual void setReadOnly(bool readOnly);

Q_SIGNALS:
  void parameterPointerChanged();
  /// The editor needs more or less room than before.
  void heightChanged();

protected:
  // On the GUI thread, also when another one has changed the parameter. What an editor shows here must not come back as
  // an edit of the user.
  virtual void parameterChanged()
  {
    propertiesChanged();
    valueChanged();
  }
  virtual void propertiesChanged() {}
  virtual void valueChanged() {}

private:
  lirka::aux::ParameterPtr mParameter;
  std::unique_ptr<proc::gui::Relay> mRelay;
};

using ParameterWidgetFactory = TypeBasedFactory<lirka::aux::ParameterPtr, boost::shared_ptr<Parameter>>;

/// A new editor that is bound to the parameter; a label that says so where there is none for its kind. The parent owns
/// it.
QWidget* makeEditorFor(const lirka::aux::ParameterPtr& parameter, bool readOnly, QWidget* parent);

template<class P, class Editor> bool registerEditor()
{
  return lirka::aux::Singleton<ParameterWidgetFactory>::getInstance()->template add<P, Editor>();
}
template<class P, class Editor> bool registerEditorOfDerived()
{
  return lirka::aux::Singleton<ParameterWidgetFactory>::getInstance()->template addDerived<P, Editor>();
}
}

extern template class lirka::aux::Singleton<lirka::proc::aux::gui::ParameterWidgetFactory>;
