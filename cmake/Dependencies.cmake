include(cmake/Packages.cmake)

add_library(lirkadependencies INTERFACE)
target_compile_features(lirkadependencies INTERFACE cxx_std_17)
target_include_directories(lirkadependencies INTERFACE
  $<BUILD_INTERFACE:${CMAKE_SOURCE_DIR}> $<BUILD_INTERFACE:${CMAKE_BINARY_DIR}/generated>
  $<INSTALL_INTERFACE:include/lirka>)
target_compile_definitions(lirkadependencies INTERFACE
  BOOST_ALL_DYN_LINK BOOST_BIND_GLOBAL_PLACEHOLDERS BOOST_ALLOW_DEPRECATED_HEADERS QT_NO_KEYWORDS QT_NO_DEBUG)
target_link_libraries(lirkadependencies INTERFACE
  Threads::Threads Qt5::Core Qt5::Gui Qt5::Widgets Qt5::Svg Qt5::Xml Qt5::OpenGL
  ${LIRKA_QGLVIEWER} GLEW::GLEW OpenGL::GL OpenGL::GLU
  Boost::filesystem Boost::regex Boost::thread Boost::date_time
  opencv_core opencv_imgproc opencv_imgcodecs opencv_videoio opencv_calib3d
  ${LIRKA_FFTW} ${LIRKA_FFTW_THREADS} ${CMAKE_DL_LIBS})
