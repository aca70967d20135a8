#pragma once

#include "auxiliaries/Configurable.h"
#include "auxiliaries/Grabbable.h"

#include <QGLViewer/qglviewer.h>
#include <atomic>
#include <boost/property_tree/ptree.hpp>
#include <opencv2/core/mat.hpp>

class QOpenGLFramebufferObject;

namespace lirka::aux::gl
{
class ObjectVisualization;
class Scene;
}

namespace lirka::aux::gui
{
/// Shows a 3-D scene and lets the user move the camera. A hidden viewer goes on drawing, for those who grab its
/// picture.
///
/// On machines without OpenGL it stays empty.
class Viewer : public QGLViewer, public Grabbable
{
  Q_OBJECT

public:
  /// With the flag, the camera begins where it was when a viewer was left by Escape.
  Viewer(const boost::shared_ptr<gl::Scene>& scene, bool readsStateFromFile);
  /// Shows a scene of its own.
  explicit Viewer(bool readsStateFromFile = true);
  ~Viewer() override;

  /// Whether there is OpenGL, as there is none on machines without a display.
  static bool canDraw();

  /// Looks as far as the scene reaches, and draws it again and again from now on, though seldom while nothing moves.
  void startRedrawing();
  void toggleVisible() { setVisible(!isVisible()); }

  void changeCameraPosition(double x, double y, double z);
  /// Both angles are radians. The camera stays upright.
  void changeCameraOrientation(double azimuth, double elevation);

  /// The place in the scene that is seen at a pixel, counted from the top left. Call it after the first picture.
  qglviewer::Vec findPointUnder(const QPoint& pixel);

  /// Names the viewer in stored configurations.
  std::string getViewerLabel() const { return mLabel; }
  void setViewerLabel(const std::string& label) { mLabel = label; }
  /// Stores the place of the window around the viewer, also in relation to the size of the editor, and the camera.
  /// Gives the viewer a label if it has none.
  void writeToConfiguration(ConfigurationNode& node, const QPoint& editorSize);
  void setFile(const ConfigurationNode& node) { mFile = node; }

  /// Prepares an object that has joined the scene: at once, or before the next picture when called on another thread.
  void initGl(const boost::shared_ptr<gl::ObjectVisualization>& object);

  // Blue, green, red; the first row lies at the top.
  cv::Mat& grabImage() override { return mPicture; }
  QReadWriteLock* registerGrabber() override;
  void deregisterGrabber(QReadWriteLock* lock) override;
  /// Returns once there is a picture that was begun after the call, or soon without one: the thread that draws may wait
  /// for this one.
  void awaitPicture() const;

Q_SIGNALS:
  void cameraMoved();
  void updated();

protected:
  void init() override;
  void draw() override;
  /// Draws the next picture.
  void timerEvent(QTimerEvent* event) override;
  /// Hides a visible viewer instead of closing it.
  void closeEvent(QCloseEvent* event) override;
  void keyPressEvent(QKeyEvent* event) override;
  void help() override;

private:
  bool isOnScreen() const;
  bool canGrabFromScreen() const;
  bool isDue();
  void lookForChange();
  void drawHidden();
  void exchangePicture(const QImage& picture);
  bool hasGrabber();
  void announceCamera();
  void hideWindow();

  const boost::shared_ptr<gl::Scene> mScene;
  const bool mReadsStateFromFile;
  std::string mLabel;
  ConfigurationNode mFile; // that it was opened from
  qglviewer::Vec mLastPosition;
  qglviewer::Vec mLastViewDirection;
  std::unique_ptr<QOpenGLFramebufferObject> mHiddenPicture;
  QImage mLastPicture;
  int mEqualPictures = 0, mSkippedPictures = 0; // since the last change, and since the last picture
  int mPicturesToPassOver = 0;

  std::atomic<bool> mIsInitialized{false};
  std::mutex mMutex; // guards the new objects, and the grabber's lock while it comes and goes
  std::vector<boost::shared_ptr<gl::ObjectVisualization>> mNewObjects;
  std::unique_ptr<QReadWriteLock> mGrabberLock;              // null without a grabber
  cv::Mat mPicture;                                          // guarded by the grabber's lock
  std::atomic<size_t> mBegunPicture{0}, mFinishedPicture{0}; // by their numbers
};
}
