#include "processing/CppScript.h"

#include "auxiliaries/CallFunctionInThread.h"
#include "auxiliaries/Log.h"

template class lirka::aux::FactoryManager<lirka::proc::CppScriptPtr>;
template class lirka::aux::DeclarationManagerTemplate<lirka::proc::CppScriptPtr>;
template class lirka::aux::Singleton<lirka::proc::CppScriptFactory>;
template class lirka::aux::Singleton<lirka::proc::CppScriptDeclarationManager>;

namespace lirka::proc
{
CppScriptDeclaration::CppScriptDeclaration(const std::string& category, const std::string& classId)
  : PluginDeclarationBaseTemplate(classId, category)
{
  LIRKA_ASSERT(classId.empty() || classId.find('.') != std::string::npos);
}

bool declareScript(const CppScriptDeclaration& declaration)
{
  try
  {
    declaration.declare();
    return true;
  }
  catch (const std::exception& error)
  {
    aux::Singleton<aux::Log>::getInstance()->error(error.what(), "lirka::proc::declareScript",
                                                   declaration.getClassName());
    return false;
  }
}

CppScript::CppScript() : mThread(new aux::CallFunctionInThread([this] { runContained(); }))
{
  mThread->connectToStartSignal([this] {
    setStatus("Script started.");
    Q_EMIT scriptStarted();
  });
  connect(mThread.get(), &aux::ThreadWrapper::finishedThread, this, &CppScript::threadStopped);
}

CppScript::~CppScript() { finish(); }

void CppScript::finish()
{
  requestStop();
  mThread->stop();
}

void CppScript::callRun()
{
  if (mThread->isRunning())
    return;
  {
    const std::lock_guard<std::mutex> guard(mSelfMutex);
    mSelf = weak_from_this().lock();
  }
  mThread->start();
}

bool CppScript::isRunning() const { return mThread->isRunning(); }

void CppScript::runContained()
{
  try
  {
    run();
  }
  catch (const std::exception& error)
  {
    aux::Singleton<aux::Log>::getInstance()->error(error.what(), "lirka::proc::CppScript::run()", getName());
  }
  catch (...)
  {
    aux::Singleton<aux::Log>::getInstance()->error("An exception of unknown type ended the script.",
                                                   "lirka::proc::CppScript::run()", getName());
  }
  mStopRequested = false; // Here, since the next run may begin before the end of this one is announced.
}

void CppScript::threadStopped()
{
  if (mThread->isRunning()) // A new run has begun.
    return;
  setStatus("Script stopped.");
  Q_EMIT scriptStopped();
  boost::shared_ptr<aux::Configurable> self;
  const std::lock_guard<std::mutex> guard(mSelfMutex);
  self.swap(mSelf);
}

std::string CppScript::getStatus() const
{
  const QReadLocker locker(&mStatusLock);
  return mStatus;
}

void CppScript::setStatus(const std::string& status)
{
  {
    const QWriteLocker locker(&mStatusLock);
    mStatus = status;
  }
  Q_EMIT statusChanged(QString::fromStdString(status));
}

std::string CppScript::getType() const { return aux::Singleton<CppScriptFactory>::getInstance()->getTypeId(this); }
}

#include "moc_CppScript.cpp"
