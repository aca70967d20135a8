#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/FactoryManager.h"

namespace lirka::aux
{
/// Keeps two parameters in step: each change of the source sets the target, and each change of the target the source.
/// What an end cannot hold, such as a number outside its limits, comes back to the other one as it was stored. Changes
/// made in other threads, or while the thread holds locks of parameters, follow later in the link's thread.
///
/// When a link comes from a file, let it read its configuration before setting its ends: the source's value is pushed
/// to the target as soon as both are set.
class ParameterLink : public QObject, public Configurable
{
public:
  ParameterLink() = default;
  /// Marks both parameters unlinked.
  ~ParameterLink() override;

  /// Throws ParameterLinkingException, and keeps its ends, when it cannot link the two.
  void setLinkedParameters(const ParameterPtr& source, const ParameterPtr& target);
  bool canLink(const ConstParameterPtr& source, const ConstParameterPtr& target) const;

  /// These two do not check whether the parameters fit together.
  void setSource(const ParameterPtr& source);
  void setTarget(const ParameterPtr& target);
  /// The link forgets nothing, but no longer follows the parameter.
  void unsetSource() { disconnectEnd(mSource); }
  void unsetTarget() { disconnectEnd(mTarget); }
  /// Lets go of both parameters.
  void unlink();
  ParameterPtr getSource() const { return mSource.parameter; }
  ParameterPtr getTarget() const { return mTarget.parameter; }

  void callSourceChanged() { push(mSource, &ParameterLink::sourceChanged, &ParameterLink::targetChanged); }
  void callTargetChanged() { push(mTarget, &ParameterLink::targetChanged, &ParameterLink::sourceChanged); }
  virtual void sourcePropertiesChanged();
  virtual void targetPropertiesChanged();

protected:
  /// Set the other end, and return whether it holds what it was given. Both ends are set when these are called.
  virtual bool sourceChanged() = 0;
  virtual bool targetChanged() = 0;
  virtual bool checkIfLinkable(const ConstParameterPtr& source, const ConstParameterPtr& target) const = 0;
  void configurationLoaded() override;

private:
  struct End
  {
    ParameterPtr parameter;
    std::vector<QMetaObject::Connection> connections;
  };

  void connectEnd(End& end, const ParameterPtr& parameter, void (ParameterLink::*valueChanged)(),
                  void (ParameterLink::*propertiesChanged)());
  static void disconnectEnd(End& end);
  void applyProperties(const ConstParameterPtr& from, const ParameterPtr& to);
  /// An experiment takes its changes back, and what they are to one end they are to the other.
  static void takeBackMark(const End& from, const End& to);
  void push(const End& from, bool (ParameterLink::*change)(), bool (ParameterLink::*changeBack)());

  End mSource;
  End mTarget;
  bool mIsPushing = false;
};

using ParameterLinkPtr = boost::shared_ptr<ParameterLink>;

extern template class FactoryManager<ParameterLinkPtr>;
extern template class Singleton<FactoryManager<ParameterLinkPtr>>;
}
