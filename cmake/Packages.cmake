# What Lirka stands on; plug-ins that are built against an installed Lirka look for the same.
find_package(Threads REQUIRED)
find_package(Qt5 5.15 REQUIRED COMPONENTS Core Gui Widgets Svg Xml OpenGL PrintSupport Charts DataVisualization)
find_package(OpenGL REQUIRED)
find_package(GLEW REQUIRED)

# OpenCV and other packages can bring Debian's default Boost headers along; ours is pinned,
# since two versions in one process would mix their inline functions.
set(Boost_NO_WARN_NEW_VERSIONS ON)
find_package(Boost 1.81 EXACT REQUIRED COMPONENTS filesystem regex thread date_time)
find_package(OpenCV 4.6 REQUIRED COMPONENTS core imgproc imgcodecs videoio dnn calib3d)

find_library(LIRKA_FFTW fftw3 REQUIRED)
find_library(LIRKA_FFTW_THREADS fftw3_threads REQUIRED)
find_library(LIRKA_QGLVIEWER QGLViewer-qt5 REQUIRED)
find_library(LIRKA_QCUSTOMPLOT QCustomPlot REQUIRED)
