#include "auxiliaries/gui/Viewer.h"

#include "auxiliaries/Exceptions.h"
#include "auxiliaries/SettingsFile.h"
#include "auxiliaries/gl/ObjectVisualization.h"
#include "auxiliaries/gl/Scene.h"
#include "auxiliaries/gui/hasOpenGL.h"
#include "auxiliaries/gui/windowGeometry.h"
#include "auxiliaries/numberText.h"

#include <QCloseEvent>
#include <QDateTime>
#include <QDir>
#include <QGLViewer/manipulatedCameraFrame.h>
#include <QOpenGLFramebufferObject>
#include <QWindow>
#include <iostream>
#include <opencv2/imgproc.hpp>

namespace lirka::aux::gui
{
namespace
{
const qglviewer::Vec UPWARDS(0, 0, 1);

bool areDifferent(const qglviewer::Vec& first, const qglviewer::Vec& second)
{
  return !((first - second).squaredNorm() < 1e-10);
}

/// Tells viewers apart that are stored together.
std::string uniqueLabel(const QRect& place)
{
  std::ostringstream label;
  label << place.x() << place.y() << place.width() << place.height() << QDateTime::currentSecsSinceEpoch();
  return label.str();
}

QString stateDirectory() { return QString::fromStdString(SettingsFile::directory()); }
}

Viewer::Viewer(const boost::shared_ptr<gl::Scene>& scene, bool readsStateFromFile)
  : mScene(scene),
    mReadsStateFromFile(readsStateFromFile)
{
  setAttribute(Qt::WA_QuitOnClose, false); // It is never the program's main window.
  setStateFileName(stateDirectory() + "/viewer.xml");
  setShortcut(EXIT_VIEWER, 0); // It would close all windows of the program.
  camera()->setUpVector(UPWARDS, true);
  if (!mReadsStateFromFile)
  {
    changeCameraPosition(0, -3, 1);
    camera()->lookAt({0, 0, .5}); // where robots are that stand in the middle
  }
  mLastPosition = camera()->position();
  mLastViewDirection = camera()->viewDirection();
  mScene->addViewer(this);
}

Viewer::Viewer(bool readsStateFromFile) : Viewer(boost::make_shared<gl::Scene>(), readsStateFromFile) {}

Viewer::~Viewer()
{
  mScene->removeViewer(this);
  makeCurrent(); // which the hidden picture needs for its end
}

bool Viewer::canDraw() { return hasOpenGL(); }

void Viewer::startRedrawing()
{
  setSceneRadius(mScene->getSceneLimit());
  startTimer(25, Qt::CoarseTimer);
}

void Viewer::changeCameraPosition(double x, double y, double z) { camera()->setPosition({x, y, z}); }

void Viewer::changeCameraOrientation(double azimuth, double elevation)
{
  camera()->setUpVector(UPWARDS, true);
  const qglviewer::Vec level(std::cos(azimuth), std::sin(azimuth), 0), right = level ^ UPWARDS;
  const qglviewer::Vec view = std::cos(elevation) * level + std::sin(elevation) * UPWARDS;
  // The view direction alone does not tell how a camera is turned that looks straight down.
  qglviewer::Quaternion orientation;
  orientation.setFromRotatedBasis(right, right ^ view, -view);
  camera()->frame()->setOrientation(orientation);
}

qglviewer::Vec Viewer::findPointUnder(const QPoint& pixel)
{
  // The camera looks at the depths of the picture that is bound.
  makeCurrent();
  if (!canGrabFromScreen() && mHiddenPicture)
    mHiddenPicture->bind();
  bool isFound = false;
  const qglviewer::Vec point = camera()->pointUnderPixel(pixel, isFound);
  QOpenGLFramebufferObject::bindDefault();
  return point;
}

// Drawing

void Viewer::init()
{
  // A viewer that moves to another window gets a new context, but keeps its camera.
  if (!mIsInitialized.exchange(true) && mReadsStateFromFile)
    restoreStateFromFile();
  // The floor would tilt with every turn, and go on turning when users let go.
  camera()->frame()->setRotatesAroundUpVector(true);
  camera()->frame()->setSpinningSensitivity(1000);
  mHiddenPicture.reset();
  mScene->initGl();
}

void Viewer::initGl(const boost::shared_ptr<gl::ObjectVisualization>& object)
{
  if (!mIsInitialized)
    return; // init() prepares all objects.
  if (QThread::currentThread() == thread())
  {
    makeCurrent();
    return object->initializeGl();
  }
  const std::lock_guard locker(mMutex);
  mNewObjects.push_back(object);
}

void Viewer::draw()
{
  ++mBegunPicture;
  std::vector<boost::shared_ptr<gl::ObjectVisualization>> newObjects;
  {
    const std::lock_guard locker(mMutex);
    newObjects.swap(mNewObjects);
  }
  for (const auto& object : newObjects)
    object->initializeGl();
  mScene->draw();
  if (!hasGrabber())
    lookForChange();
  else if (canGrabFromScreen())
    exchangePicture(grabFramebuffer());
}

void Viewer::timerEvent(QTimerEvent*)
{
  if (!canDraw())
    return;
  if (isOnScreen() && isDue())
    update();
  if (!canGrabFromScreen() && hasGrabber())
    drawHidden();
  announceCamera();
}

/// Without a graphics card, 40 pictures a second take a whole core. Only the picture itself tells of all that moves,
/// also in objects of plug-ins.
bool Viewer::isDue()
{
  constexpr int PATIENCE = 20, LONGEST_REST = 8;
  if (mEqualPictures >= PATIENCE && ++mSkippedPictures < LONGEST_REST && !hasGrabber())
    return false;
  mSkippedPictures = 0;
  return true;
}

/// Fetching a large picture from a graphics card takes long. One in ten tells whether something still moves.
void Viewer::lookForChange()
{
  if (mPicturesToPassOver > 0)
  {
    --mPicturesToPassOver;
    return;
  }
  const QImage picture = grabFramebuffer();
  const bool isEqual = picture == mLastPicture;
  mEqualPictures = isEqual ? mEqualPictures + 1 : 0;
  mPicturesToPassOver = isEqual ? 0 : 9;
  mLastPicture = picture;
}

bool Viewer::isOnScreen() const
{
  // Minimized windows and those on other desktops count as visible, but are not painted.
  const QWindow* const handle = window()->windowHandle();
  return isVisible() && handle && handle->isExposed();
}

bool Viewer::canGrabFromScreen() const
{
  // Desktops that enlarge everything draw more pixels than the grabber has asked for.
  return isOnScreen() && devicePixelRatioF() == 1;
}

void Viewer::drawHidden()
{
  if (!isValid())
    grabFramebuffer(); // makes the context of a viewer that was never shown
  if (!isValid())
    return;
  makeCurrent();
  if (!mHiddenPicture || mHiddenPicture->size() != size())
    mHiddenPicture = std::make_unique<QOpenGLFramebufferObject>(size(), QOpenGLFramebufferObject::CombinedDepthStencil);
  resizeGL(width(), height()); // The picture on the screen may have had more pixels.
  mHiddenPicture->bind();
  paintGL();
  exchangePicture(mHiddenPicture->toImage());
  QOpenGLFramebufferObject::bindDefault();
}

void Viewer::announceCamera()
{
  const qglviewer::Vec position = camera()->position(), viewDirection = camera()->viewDirection();
  if (!areDifferent(position, mLastPosition) && !areDifferent(viewDirection, mLastViewDirection))
    return;
  mLastPosition = position;
  mLastViewDirection = viewDirection;
  mEqualPictures = 0;
  Q_EMIT cameraMoved();
  Q_EMIT updated();
}

// Pictures for grabbers

QReadWriteLock* Viewer::registerGrabber()
{
  const std::lock_guard locker(mMutex);
  if (mGrabberLock)
    return nullptr;
  mGrabberLock = std::make_unique<QReadWriteLock>();
  return mGrabberLock.get();
}

void Viewer::deregisterGrabber(QReadWriteLock* lock)
{
  const std::lock_guard locker(mMutex);
  if (!lock || lock != mGrabberLock.get())
    LIRKA_THROW(NotFoundException, "Lock address does not match the stored address.");
  mGrabberLock.reset();
}

bool Viewer::hasGrabber()
{
  const std::lock_guard locker(mMutex);
  return mGrabberLock != nullptr;
}

void Viewer::exchangePicture(const QImage& picture)
{
  const cv::Mat pixels(picture.height(), picture.width(), CV_8UC4, const_cast<uchar*>(picture.constBits()),
                       static_cast<size_t>(picture.bytesPerLine()));
  cv::Mat colors;
  cv::cvtColor(pixels, colors, cv::COLOR_BGRA2BGR);
  const std::lock_guard locker(mMutex);
  if (!mGrabberLock)
    return;
  const QWriteLocker pictureLocker(mGrabberLock.get());
  cv::swap(mPicture, colors);
  mFinishedPicture = mBegunPicture.load();
}

void Viewer::awaitPicture() const
{
  const size_t former = mBegunPicture;
  for (int i = 0; i < 500 && mFinishedPicture <= former && QThread::currentThread() != thread(); ++i)
    std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

// The window

void Viewer::closeEvent(QCloseEvent* event)
{
  event->setAccepted(!isVisible());
  hide();
}

void Viewer::keyPressEvent(QKeyEvent* event)
{
  if (event->key() != Qt::Key_Escape)
    return QGLViewer::keyPressEvent(event);
  QDir().mkpath(stateDirectory());
  saveStateToFile();
  hideWindow();
}

void Viewer::help()
{
  QGLViewer::help();
  // Else an architecture would go on driving robots after its editor has been closed.
  helpWidget()->setAttribute(Qt::WA_QuitOnClose, false);
}

void Viewer::hideWindow()
{
  // One that is part of a larger window could not be brought back.
  if (isWindow())
    hide();
  else if (auto* const dock = qobject_cast<QDockWidget*>(parentWidget()))
    dock->hide();
}

void Viewer::writeToConfiguration(ConfigurationNode& node, const QPoint& editorSize)
{
  const QWidget* const window = parentWidget() ? parentWidget() : this;
  const QRect place(window->pos(), window->size());
  const QSize editor(editorSize.x(), editorSize.y());
  if (editor.isEmpty())
    std::cout << "Not adding because the Ide Size is Zeros? Adding relative Viewer Positions" << std::endl;
  writeGeometry(node, place, editor, mFile);
  if (mLabel.empty())
    mLabel = uniqueLabel(place);
  node.put("viewerLabel", mLabel);
  const qglviewer::Vec position = camera()->position();
  for (int axis = 0; axis < 3; ++axis)
    node.put("camera position " + std::string(1, "xyz"[axis]), numberToText(position[axis]));
  const qglviewer::Quaternion orientation = camera()->orientation();
  for (int i = 0; i < 4; ++i)
    node.put("camera orientation " + std::to_string(i), numberToText(orientation[i]));
}
}

#include "moc_Viewer.cpp"
