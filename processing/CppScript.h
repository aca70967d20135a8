#pragma once

#include "auxiliaries/DeclarationManagerTemplate.h"
#include "auxiliaries/NamedConfigurable.h"
#include "processing/pointers.h"

#include <QObject>
#include <atomic>
#include <mutex>

namespace lirka::aux
{
class CallFunctionInThread;
}

namespace lirka::proc
{
/// A piece of code that belongs to an architecture and runs on demand in a thread of its own.
/// Derived classes implement run(), return from it soon after stopRequested() is true, and call finish() first thing in
/// their destructor, since run() uses them.
class CppScript : public QObject, public aux::NamedConfigurable
{
  Q_OBJECT

public:
  CppScript();
  ~CppScript() override;

  /// Does nothing while the script runs.
  void callRun();
  bool isRunning() const;
  bool stopRequested() const { return mStopRequested; }
  std::string getStatus() const;
  GroupPtr getGroup() const { return mGroup.lock(); }
  void setGroup(GroupPtr group) { mGroup = group; }
  /// The identifier under which the script's class is registered.
  std::string getType() const;

public Q_SLOTS:
  /// Stays in force until the script's next run has ended.
  void requestStop() { mStopRequested = true; }

Q_SIGNALS:
  void scriptStarted();
  void scriptStopped();
  void statusChanged(QString status);

protected:
  void setStatus(const std::string& status);
  /// Asks the script to stop and waits for it.
  void finish();

private Q_SLOTS:
  void threadStopped();

private:
  virtual void run() = 0;
  void runContained();

  GroupWeakPtr mGroup;
  std::atomic<bool> mStopRequested{false};
  std::string mStatus;
  mutable QReadWriteLock mStatusLock;
  boost::shared_ptr<aux::CallFunctionInThread> mThread;
  boost::shared_ptr<aux::Configurable> mSelf; // keeps the script alive while it runs
  std::mutex mSelfMutex;
};

/// Describes a script class. The constructors take the category first and the class identifier second.
class CppScriptDeclaration : public aux::PluginDeclarationBaseTemplate<CppScriptPtr>
{
public:
  CppScriptDeclaration(const std::string& category, const std::string& classId);
  std::string getPluginType() const override { return "c++ script"; }
};

template<class T>
using CppScriptDeclarationTemplate =
  aux::PluginDeclarationTemplate<CppScriptPtr, boost::shared_ptr<T>, CppScriptDeclaration>;
using CppScriptFactory = aux::FactoryManager<CppScriptPtr>;
using CppScriptDeclarationManager = aux::DeclarationManagerTemplate<CppScriptPtr>;

/// A failure is logged and answered with false, since load-time initialisers must not throw.
bool declareScript(const CppScriptDeclaration& declaration);

/// Registers a script class under its own name, normally as the last line of its source.
template<class T> bool declareScript()
{
  return declareScript(*boost::make_shared<CppScriptDeclarationTemplate<T>>("", ""));
}
}

extern template class lirka::aux::FactoryManager<lirka::proc::CppScriptPtr>;
extern template class lirka::aux::DeclarationManagerTemplate<lirka::proc::CppScriptPtr>;
extern template class lirka::aux::Singleton<lirka::proc::CppScriptFactory>;
extern template class lirka::aux::Singleton<lirka::proc::CppScriptDeclarationManager>;
