/*
 * Passes each convolution on to the selected engine, together with border type, mode and kernel
 * centring. Edits arrive as signals of the parameters and are copied into mSetup under a mutex;
 * convolving threads take a copy of that and never read the parameters. A new engine first
 * receives the kernel list and narrows the choice of modes and border types before it is put to
 * use. Changes to the kernels lead to a new combined kernel for display.
 */
#include "auxiliaries/convolution/Convolution.h"

#include "auxiliaries/EnumParameter.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/convolution/BorderType.h"
#include "auxiliaries/convolution/Mode.h"
#include "auxiliaries/convolution/OpenCV.h"
#include "auxiliaries/kernel/Separable.h"

namespace lirka::aux::conv
{
Convolution::Convolution()
  : mCombinedKernel(new MatData()),
    mKernelList(new KernelList()),
    mSelectedEngine(new ObjectParameterTemplate<Engine>(this, "engine", boost::make_shared<OpenCV>())),
    mBorderType(new EnumParameter(this, "borderType", BorderType::typePtr(), BorderType::Zero)),
    mMode(new EnumParameter(this, "mode", Mode::typePtr(), Mode::Same)),
    mAlternateEvenKernelCenter(new BoolParameter(this, "alternate even kernel center", false))
{
  mSelectedEngine->markAdvanced(true);
  // Fills mSetup for the first time, as the signals are not connected yet; without it there would
  // be no engine to convolve with.
  selectedEngineChanged();
  // Direct, since the thread that made the convolution may never run an event loop.
  connect(mSelectedEngine.get(), &Parameter::valueChanged, this, &Convolution::selectedEngineChanged,
          Qt::DirectConnection);
  for (const Parameter* parameter :
       std::initializer_list<Parameter*>{mMode.get(), mBorderType.get(), mAlternateEvenKernelCenter.get()})
    connect(
      parameter, &Parameter::valueChanged, this,
      [this] {
        // The settings are taken over before the signal, so that a listener that convolves at once
        // already gets the new ones.
        useSettings();
        Q_EMIT configurationChanged();
      },
      Qt::DirectConnection);
  connect(mKernelList.get(), &KernelList::combinedKernelUpdated, this, &Convolution::updateCombinedKernel,
          Qt::DirectConnection);
}

Convolution::~Convolution() = default;

cv::Mat Convolution::convolve(const cv::Mat& matrix) const
{
  // The copy keeps the engine alive and the mutex is free again during the convolution, so a
  // change of engine need not wait for it.
  const Setup setup = getSetup();
  return setup.engine->convolve(matrix, setup.borderType, setup.mode, setup.alternateEvenCenter);
}

cv::Mat Convolution::convolve(const cv::Mat& matrix, kernel::ConstKernelPtr kernel) const
{
  const Setup setup = getSetup();
  return setup.engine->convolve(matrix, kernel, setup.borderType, setup.mode, setup.alternateEvenCenter);
}

cv::Mat Convolution::convolve(const cv::Mat& matrix, ConstKernelListPtr kernels) const
{
  const Setup setup = getSetup();
  return setup.engine->convolve(matrix, kernels, setup.borderType, setup.mode, setup.alternateEvenCenter);
}

cv::Mat Convolution::convolve(const cv::Mat& matrix, const cv::Mat& kernel, const std::vector<int>& anchor) const
{
  const Setup setup = getSetup();
  return setup.engine->convolve(matrix, kernel, setup.borderType, setup.mode, anchor, setup.alternateEvenCenter);
}

cv::Mat Convolution::convolveSeparable(const cv::Mat& matrix, boost::shared_ptr<const kernel::Separable> kernel) const
{
  const Setup setup = getSetup();
  return setup.engine->convolveSeparable(matrix, kernel, setup.borderType, setup.mode, setup.alternateEvenCenter);
}

bool Convolution::canConvolve(const cv::Mat& matrix, const cv::Mat& kernel) const
{
  const Setup setup = getSetup();
  return setup.engine->checkCapability(matrix, kernel, setup.borderType, setup.mode);
}

void Convolution::supportDimensionality(unsigned int dimensionality)
{
  const Setup setup = getSetup();
  // Asks for matrix and kernel of the same number of dimensions. An engine that can do this stays,
  // even if others could too.
  if (!setup.engine->checkCapability(dimensionality, dimensionality, setup.borderType, setup.mode))
    setEngine(ObjectTypes<Engine>::create("lirka.aux.conv.FFTW"));
}

unsigned int Convolution::getBorderType() const { return mBorderType->getValue().id(); }
void Convolution::setBorderType(unsigned int id) { mBorderType->setValue(id); }
unsigned int Convolution::getMode() const { return mMode->getValue().id(); }
void Convolution::setMode(unsigned int id) { mMode->setValue(id); }

void Convolution::setAllowedModes(const std::set<unsigned int>& modes)
{
  mAllowedModes = modes;
  updateEngineCapabilities();
}

Convolution::Setup Convolution::getSetup() const
{
  const std::lock_guard<std::mutex> guard(mMutex);
  return mSetup;
}

void Convolution::useSettings()
{
  // One lock around all three, so that no thread sees the new border type with the old mode.
  const std::lock_guard<std::mutex> guard(mMutex);
  mSetup.borderType = getBorderType();
  mSetup.mode = getMode();
  mSetup.alternateEvenCenter = getAlternateEvenKernelCenter();
}

void Convolution::selectedEngineChanged()
{
  EnginePtr engine = mSelectedEngine->getValue();
  // Needed because convolve() with a matrix alone hands the engine no kernels.
  engine->setKernelList(mKernelList);
  // Comes before useSettings(), which then reads a mode and a border type that have already been
  // moved to what this engine permits, where there is such a value.
  updateEngineCapabilities();
  useSettings();
  {
    const std::lock_guard<std::mutex> guard(mMutex);
    // The old engine ends up in the local pointer and is released when the function returns,
    // outside the lock.
    mSetup.engine.swap(engine);
  }
  updateCombinedKernel();
  Q_EMIT configurationChanged();
}

namespace
{
// The present value goes last: it then moves to a permitted one at once, or stays if there is none.
void permit(EnumParameter& parameter, const boost::function<bool(unsigned int)>& isPermitted)
{
  const unsigned int present = parameter.getValue().id();
  // Lifts what an earlier engine or set of modes ruled out; otherwise the bans would add up.
  parameter.enableAll();
  for (const Enum& value : parameter.getEnumDeclaration()->list())
    if (value.id() != present && !isPermitted(value.id()))
      parameter.disable(value.id());
  // Say 1 is present and only 2 and 3 are permitted: 0 is disabled first, then 1, which leaves
  // just 2 and 3 to move to. The other way round, the value could land on 0.
  if (!isPermitted(present))
    parameter.disable(present);
}
}

// Call this without holding mMutex: a value that moves here can signal a change, and the connected
// useSettings() locks that mutex itself.
void Convolution::updateEngineCapabilities()
{
  const EnginePtr engine = mSelectedEngine->getValue();
  permit(*mMode, [&](unsigned int id) {
    return (mAllowedModes.empty() || mAllowedModes.count(id)) && engine->checkModeCapability(id);
  });
  permit(*mBorderType, [&](unsigned int id) { return engine->checkBorderTypeCapability(id); });
}

void Convolution::updateCombinedKernel()
{
  // Summed up before the write lock is taken, so readers wait for the exchange alone. The signal
  // follows after the lock is released, as listeners called directly may want to read the data.
  const cv::Mat combined = mKernelList->getCombinedKernel();
  {
    const QWriteLocker locker(&mCombinedKernel->getLock());
    mCombinedKernel->setData(combined);
  }
  Q_EMIT combinedKernelUpdated();
}
}

#include "moc_Convolution.cpp"
