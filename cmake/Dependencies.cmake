find_package(Threads REQUIRED)
find_package(Qt5 5.15 REQUIRED COMPONENTS Core Gui Widgets Svg OpenGL Charts DataVisualization)

# OpenCV and other packages can bring Debian's default Boost headers along; ours is pinned,
# since two versions in one process would mix their inline functions.
set(Boost_NO_WARN_NEW_VERSIONS ON)
find_package(Boost 1.81 EXACT REQUIRED COMPONENTS filesystem regex thread date_time)
find_package(OpenCV 4.6 REQUIRED COMPONENTS core imgproc imgcodecs videoio dnn calib3d)

find_library(LIRKA_FFTW fftw3 REQUIRED)
find_library(LIRKA_FFTW_THREADS fftw3_threads REQUIRED)

add_library(lirkadependencies INTERFACE)
target_include_directories(lirkadependencies INTERFACE ${CMAKE_SOURCE_DIR} ${CMAKE_BINARY_DIR}/generated)
target_compile_definitions(lirkadependencies INTERFACE
  BOOST_ALL_DYN_LINK BOOST_BIND_GLOBAL_PLACEHOLDERS BOOST_ALLOW_DEPRECATED_HEADERS QT_NO_KEYWORDS QT_NO_DEBUG)
target_link_libraries(lirkadependencies INTERFACE
  Threads::Threads Qt5::Core Qt5::Gui Qt5::Widgets Qt5::Svg
  Boost::filesystem Boost::regex Boost::thread Boost::date_time
  opencv_core opencv_imgproc opencv_imgcodecs opencv_videoio opencv_calib3d
  ${LIRKA_FFTW} ${LIRKA_FFTW_THREADS} ${CMAKE_DL_LIBS})
