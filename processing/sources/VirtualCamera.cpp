#include "auxiliaries/GlobalClock.h"
#include "auxiliaries/Log.h"
#include "auxiliaries/LoopMode.h"
#include "auxiliaries/MatData.h"
#include "auxiliaries/VectorParameter.h"
#include "auxiliaries/annotation/ColorSpace.h"
#include "auxiliaries/gl/GlobalScene.h"
#include "auxiliaries/gui/Viewer.h"
#include "auxiliaries/lockedValue.h"
#include "processing/ElementDeclarationTemplate.h"
#include "processing/ExternalData.h"
#include "processing/OwnedData.h"
#include "processing/Step.h"
#include "processing/matrices.h"

#include <QAction>
#include <QApplication>
#include <QMainWindow>
#include <QTimer>
#include <future>

namespace lirka::proc::sources
{
namespace
{
using aux::gui::Viewer;
using ViewerPtr = boost::shared_ptr<Viewer>;

bool canOpenWindows()
{
  const auto* const application = qobject_cast<QApplication*>(QCoreApplication::instance());
  return application && application->thread() == QThread::currentThread() && Viewer::canDraw();
}

/// Null where there is no OpenGL, of which the user is told once.
ViewerPtr openViewer()
{
  // The step may end on the thread that drives it, or in a call from the viewer.
  if (canOpenWindows())
    return {new Viewer(aux::Singleton<aux::gl::GlobalScene>::getInstance(), false), std::mem_fn(&QObject::deleteLater)};
  [[maybe_unused]] static const bool isTold = [] {
    aux::Singleton<aux::Log>::getInstance()->warning(
      "There is no display with OpenGL here. The pictures of virtual cameras stay black.",
      "lirka::proc::sources::VirtualCamera");
    return true;
  }();
  return nullptr;
}

/// Null in programs without one.
QWidget* findEditor()
{
  const QWidgetList windows = QApplication::topLevelWidgets();
  const auto editor = std::find_if(windows.begin(), windows.end(), [](const QWidget* window) {
    return window->isVisible() && qobject_cast<const QMainWindow*>(window);
  });
  return editor == windows.end() ? nullptr : *editor;
}

/// Another one. Null where the screen is free.
const QWidget* findViewerIn(const QRect& place, const QWidget* own)
{
  const QWidgetList windows = QApplication::topLevelWidgets();
  const auto viewer = std::find_if(windows.begin(), windows.end(), [&](const QWidget* window) {
    return window->isVisible() && window != own && dynamic_cast<const Viewer*>(window)
           && window->frameGeometry().intersects(place);
  });
  return viewer == windows.end() ? nullptr : *viewer;
}
}

/// Films the scene in which other steps show shapes and robots. Its window stays on top of others, and the user can
/// move the camera there.
class VirtualCamera : public Step
{
public:
  VirtualCamera() : Step(true)
  {
    mPicture->setAnnotation(aux::annotation::ColorSpace::bgr());
    mPosition->setValue(2, 1);
    mPairCount->markAdvanced(true);
    declareSizing({mSizes, mPairCount});
    onChangeOf({mSizes}, &VirtualCamera::resizePicture);
    onChangeOf({mPosition}, &VirtualCamera::moveCamera);
    onChangeOf({mHorizontal, mVertical}, &VirtualCamera::turnCamera);
    onChangeOf({mPairCount}, &VirtualCamera::updatePairs);
    registerFunction(
      "show/hide viewport",
      [this] {
        if (mViewer) // Experiments call this on a thread of their own.
          QMetaObject::invokeMethod(mViewer.get(), &Viewer::toggleVisible);
      },
      false);
  }

  ~VirtualCamera() override
  {
    if (mViewer)
      mViewer->deregisterGrabber(mPictureLock);
  }

  void postConstructor() override
  {
    Step::postConstructor();
    mViewer = openViewer();
    if (mViewer)
      startFilming();
  }

private:
  void startFilming()
  {
    mPictureLock = mViewer->registerGrabber();
    mPointTimer = new QTimer(mViewer.get()); // which ends on the thread of the timer
    onSignal(mViewer.get(), &Viewer::cameraMoved, &VirtualCamera::followCamera);
    onSignal(mViewer.get(), &Viewer::updated, &VirtualCamera::showPicture);
    onSignal(mPointTimer, &QTimer::timeout, &VirtualCamera::findPoints);
    mViewer->setWindowTitle("virtual camera");
    mViewer->setWindowFlags(Qt::WindowStaysOnTopHint);
    mViewer->setAttribute(Qt::WA_ShowWithoutActivating); // so that the user can go on typing in the editor
    mViewer->setFixedSize(pictureSize());
    joinEditor();
    mViewer->show();
    mViewer->startRedrawing();
    moveCamera();
    turnCamera();
  }

  void joinEditor()
  {
    const QWidget* const editor = findEditor();
    if (!editor)
      return;
    placeWindow(*editor);
    // Users who have moved the camera press Space to run the architecture, or save it.
    mViewer->addActions(editor->findChildren<QAction*>());
  }

  /// At the lower right of the editor, beside those of other cameras or above them. Desktops would put it over a
  /// maximised editor's menu.
  void placeWindow(const QWidget& editor)
  {
    constexpr int MENUS = 80, TITLE = 40, GAP = 20;
    const QRect area = editor.geometry();
    const int width = mViewer->width();
    int bottom = area.bottom() - 60;
    do
    {
      mPlace = QPoint(area.right() - width - GAP, std::max(bottom - mViewer->height(), area.top() + MENUS));
      while (const auto* other = findViewerIn({mPlace, QPoint(mPlace.x() + width, bottom)}, mViewer.get()))
        mPlace.setX(other->x() - width - GAP);
      bottom = mPlace.y() - TITLE;
    } while (mPlace.x() < area.left() && bottom > area.top() + MENUS);
    mPlace.setX(std::max(mPlace.x(), area.left()));
    mViewer->move(mPlace);
  }

  /// The step lives until the reaction is over, though another thread may drop it meanwhile.
  template<class Sender, class Signal> void onSignal(Sender* sender, Signal signal, void (VirtualCamera::*react)())
  {
    connect(sender, signal, sender, [this, react, self = weak_from_this()] {
      if (const aux::ConfigurablePtr isAlive = self.lock())
        (this->*react)();
    });
  }

  // The picture

  QSize pictureSize() const
  {
    const std::vector<unsigned int> sizes = aux::lockedValue(mSizes);
    const auto sizeAt = [&](size_t i) {
      return static_cast<int>(i < sizes.size() ? std::clamp(sizes[i], 1u, LARGEST_SIZE) : USUAL_SIZE);
    };
    return {sizeAt(1), sizeAt(0)};
  }

  void resizePicture()
  {
    const QSize size = pictureSize();
    changeData([&] { mPicture->setData(cv::Mat::zeros(size.height(), size.width(), CV_8UC3)); });
    if (mViewer)
      resizeWindow(size);
  }

  /// Files tell the size only after the window has opened. Later on it stays where users have put it.
  void resizeWindow(const QSize& size)
  {
    mViewer->setFixedSize(size);
    const QWidget* const editor = findEditor();
    if (editor && mViewer->pos() == mPlace)
      placeWindow(*editor);
  }

  /// The last picture may show what a former trial has left in the scene. It would end this one, or mislead the steps
  /// that compute before this one.
  void onStart() override
  {
    if (!mViewer)
      return;
    mViewer->awaitPicture();
    publish();
    if (aux::lockedValue(mPairCount) == 0)
      return;
    awaitPoints(); // Other steps may have looked for the pixels in this picture, under which there are places
    publish();     // that arms may reach for at once.
  }

  /// Returns soon without them when the thread with the window waits for this one.
  void awaitPoints()
  {
    if (QThread::currentThread() == mViewer->thread())
      return reset();
    const auto found = std::make_shared<std::promise<void>>();
    const std::future<void> end = found->get_future();
    QMetaObject::invokeMethod(mViewer.get(), [found, owner = weak_from_this()] {
      if (const auto self = boost::dynamic_pointer_cast<VirtualCamera>(owner.lock()))
        self->findPoints();
      found->set_value();
    });
    end.wait_for(std::chrono::milliseconds(500));
  }

  void publish() { Step::onTrigger(ArgumentsPtr(), TriggerPtr()); }

  /// In batch mode, a hundred cycles would see the same picture.
  void onTrigger(ArgumentsPtr arguments, TriggerPtr trigger) override
  {
    const auto clock = aux::globalClock();
    if (mViewer && clock->isBatchMode() && clock->getLoopMode() == aux::LoopMode::FakeDT)
      mViewer->awaitPicture();
    Step::onTrigger(arguments, trigger);
  }

  void compute(const Arguments&) override
  {
    if (!mViewer)
      return;
    showPicture();
    findNewPoints();
  }

  void showPicture()
  {
    cv::Mat picture;
    {
      const QReadLocker locker(mPictureLock);
      picture = mViewer->grabImage().clone();
    }
    if (picture.empty()) // Nothing has been drawn yet.
      return;
    // Not every desktop gives a window the size that it wants.
    const int rows = pictureSize().height(), missing = std::max(0, rows - picture.rows);
    cv::copyMakeBorder(picture, picture, 0, missing, 0, 0, cv::BORDER_CONSTANT);
    changeData([&] { mPicture->setData(picture.rowRange(0, rows)); });
  }

  // The camera

  static double angleIn(const aux::DoubleVectorParameter& parameter)
  {
    const std::vector<double> angles = aux::lockedValue(&parameter);
    // 1.5708 is more than a right angle: it would look backwards.
    return angles.empty() ? 0 : std::clamp(angles.front(), parameter.getLowerLimit(), parameter.getUpperLimit());
  }

  void moveCamera()
  {
    std::vector<double> position = aux::lockedValue(mPosition);
    position.resize(3);
    if (mViewer)
      mViewer->changeCameraPosition(position[0], position[1], position[2]);
  }

  void turnCamera()
  {
    if (mViewer)
      mViewer->changeCameraOrientation(angleIn(*mHorizontal), angleIn(*mVertical));
  }

  void followCamera()
  {
    const qglviewer::Camera& camera = *mViewer->camera();
    // Each change of a parameter moves the camera, so all are read first.
    const qglviewer::Vec position = camera.position();
    const double vertical = std::asin(std::clamp<double>(camera.viewDirection().z, -1, 1));
    const double horizontal = horizontalAngleOf(camera);
    store({position.x, position.y, position.z}, *mPosition);
    moveCamera(); // The parameter may have been at its limit before, and so have announced no change.
    store({vertical}, *mVertical);
    store({horizontal}, *mHorizontal);
  }

  /// One that looks straight down is turned as well, but looks in no such direction.
  static double horizontalAngleOf(const qglviewer::Camera& camera)
  {
    const qglviewer::Vec direction = camera.viewDirection(), right = camera.rightVector();
    return std::hypot(direction.x, direction.y) > 1e-6 ? std::atan2(direction.y, direction.x)
                                                       : std::atan2(right.x, -right.y);
  }

  /// Within the parameter's limits. A file may have left it with another number of entries.
  static void store(std::vector<double> values, aux::DoubleVectorParameter& parameter)
  {
    for (double& value : values) // as typed, without the rounding errors of rotations; 0 in place of -0
      value = std::clamp(std::round(value * 1e9) / 1e9 + 0., parameter.getLowerLimit(), parameter.getUpperLimit());
    std::vector<double> before = aux::lockedValue(&parameter);
    before.resize(values.size());
    parameter.setValue(values, true);
    // Nobody shall be asked to save what only rounding has changed.
    if (QWidget* const editor = findEditor(); editor && cv::norm(before, values, cv::NORM_INF) > 1e-5)
      editor->setWindowModified(true);
  }

  // Places in the scene under given pixels

  static std::string nameOfPoint(size_t i) { return "trafo" + std::to_string(i + 1); }
  static std::string nameOfPixel(size_t i) { return nameOfPoint(i) + " in"; }

  void updatePairs()
  {
    const size_t count = aux::lockedValue(mPairCount), before = mPoints.size();
    resizeOutputs(mPoints, count, nameOfPoint);
    changeData([&] {
      for (size_t i = before; i < count; ++i)
        mPoints[i]->setData(cv::Mat::zeros(3, 1, CV_32F));
    });
    resizeInputs(mPixels, count, nameOfPixel, DataSlot::Check());
    if (mPointTimer && count > 0)
      mPointTimer->start(500);
    else if (mPointTimer)
      mPointTimer->stop();
  }

  void inputConnectionChanged(const std::string& name) override
  {
    changeData([&] {
      for (size_t i = 0; i < mPoints.size(); ++i)
        if (name == nameOfPixel(i) && mPoints[i]->isEmpty() == bool(getMatrixInput(name)))
          mPoints[i]->setData(getMatrixInput(name) ? cv::Mat::zeros(3, 1, CV_32F) : cv::Mat());
    });
  }

  void reset() override
  {
    if (mViewer && !mPoints.empty())
      findPointsSoon();
  }

  /// The thread with the window does it.
  void findPointsSoon()
  {
    const auto findIfAlive = [this, owner = weak_from_this()] {
      if (const auto self = owner.lock()) // Events that hold a step would end it when the program has no windows left.
        findPoints();
    };
    QMetaObject::invokeMethod(this, findIfAlive, Qt::QueuedConnection);
  }

  /// A field may have got its peak only now. Until the next search, an arm would reach for a place without anything.
  void findNewPoints()
  {
    size_t pixels = 0;
    for (size_t i = 0; i < std::min(mPoints.size(), mPixels.size()); ++i) // Users may just be changing their number.
      pixels += pixelAt(i, pictureSize()).has_value();
    if (pixels > std::exchange(mPixelCount, pixels))
      findPointsSoon();
  }

  /// Nothing for an input that holds none within a picture of this size.
  std::optional<QPoint> pixelAt(size_t i, const QSize& size) const
  {
    const aux::ConstMatDataPtr input = getMatrixInput(nameOfPixel(i));
    if (!input) // The first pixel stands for an input that was never connected.
      return mPoints[i]->isEmpty() ? std::nullopt : std::make_optional(QPoint(0, 0));
    if (input->getData().dims != 2 || input->getData().channels() != 1 || input->getData().total() < 2)
      return std::nullopt;
    cv::Mat_<double> numbers = asColumn(input->getData());
    const double column = std::trunc(numbers(0)), row = std::trunc(numbers(1));
    const bool isInPicture = column >= 0 && column < size.width() && row >= 0 && row < size.height();
    return isInPicture ? std::make_optional(QPoint(static_cast<int>(column), static_cast<int>(row))) : std::nullopt;
  }

  void findPoints()
  {
    if (!mViewer || !mViewer->isValid())
      return;
    std::map<size_t, QPoint> pixels;
    changeData([&] {
      for (size_t i = 0; i < mPoints.size(); ++i)
        if (const std::optional<QPoint> pixel = pixelAt(i, mViewer->size()))
          pixels[i] = *pixel;
    });
    // Nobody waits for the data while the graphics card answers.
    std::map<size_t, qglviewer::Vec> points;
    for (const auto& [i, pixel] : pixels)
      points[i] = mViewer->findPointUnder(pixel);
    changeData([&] {
      for (const auto& [i, point] : points)
        if (!mPoints[i]->isEmpty())
          for (int axis = 0; axis < 2; ++axis)
            writable(*mPoints[i]).at<float>(axis) = static_cast<float>(point[axis]);
    });
  }

  static constexpr unsigned int USUAL_SIZE = 256, LARGEST_SIZE = 1024;

  const aux::MatDataPtr mPicture =
    declareMatrixOutput("Image Matrix (RGB)", cv::Mat::zeros(USUAL_SIZE, USUAL_SIZE, CV_8UC3));
  const boost::intrusive_ptr<aux::UIntVectorParameter> mSizes =
    new aux::UIntVectorParameter(this, "output sizes", 2, USUAL_SIZE, 0, LARGEST_SIZE, 10);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mPosition =
    new aux::DoubleVectorParameter(this, "camera position", 3, 0, -10, 10, .1);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mHorizontal =
    new aux::DoubleVectorParameter(this, "camera horizontal", 1, 0, -CV_PI, CV_PI, .01);
  const boost::intrusive_ptr<aux::DoubleVectorParameter> mVertical =
    new aux::DoubleVectorParameter(this, "camera vertical", 1, 0, -CV_PI / 2, CV_PI / 2, .01);
  const boost::intrusive_ptr<aux::UIntParameter> mPairCount =
    new aux::UIntParameter(this, "provide pixel to world transformation input/output pairs", 0, 0, 1000, .1);
  std::vector<aux::MatDataPtr> mPoints;
  std::vector<ExternalDataPtr> mPixels;
  size_t mPixelCount = 0; // in the last computation

  ViewerPtr mViewer;                      // null where there is no OpenGL
  QReadWriteLock* mPictureLock = nullptr; // This and the timer are the viewer's.
  QTimer* mPointTimer = nullptr;
  QPoint mPlace; // where the window has opened
};

namespace
{
[[maybe_unused]] const bool declared =
  declareElement<VirtualCamera>({"lirka.processing.sources.VirtualCamera", "Sources", ":/steps/virtual_camera.svg",
                                 "Outputs a matrix with a camera view (picture) of the virtual scene. NOTE: The "
                                 "separately opened viewer window can be "
                                 "closed, and reopened via the context menu."});
}
}
