# One precompiled header for all libraries and programs, one for those of their sources that are about widgets, and one
# for all tests, which differ in optimisation.
# They hold only headers of other projects, so editing our own never invalidates them.
set(LIRKA_HEAVY_HEADERS
  <algorithm> <atomic> <chrono> <cmath> <condition_variable> <fstream> <functional> <list> <map> <memory> <mutex>
  <optional> <set> <sstream> <string> <thread> <vector>
  <boost/enable_shared_from_this.hpp> <boost/function.hpp> <boost/intrusive_ptr.hpp> <boost/make_shared.hpp>
  <boost/noncopyable.hpp> <boost/property_tree/ptree.hpp> <boost/shared_ptr.hpp> <boost/signals2.hpp>
  <boost/weak_ptr.hpp>
  <QMutex> <QObject> <QReadWriteLock> <QString> <QThread>
  <opencv2/core.hpp>)

function(lirka_precompiled_header target)
  file(WRITE ${CMAKE_BINARY_DIR}/${target}.cpp "// Exists so that the precompiled header has a target.\n")
  add_library(${target} OBJECT ${CMAKE_BINARY_DIR}/${target}.cpp)
  target_link_libraries(${target} PRIVATE lirkadependencies)
  target_precompile_headers(${target} PRIVATE ${LIRKA_HEAVY_HEADERS} ${ARGN})
  string(SHA256 known_by "${CMAKE_CXX_COMPILER_VERSION} ${Qt5_VERSION} ${Boost_VERSION} ${OpenCV_VERSION}
    ${CMAKE_CXX_FLAGS} ${CMAKE_CXX_FLAGS_${CMAKE_BUILD_TYPE}} ${LIRKA_SANITIZE} ${LIRKA_HEAVY_HEADERS} ${ARGN}")
  file(WRITE ${CMAKE_CURRENT_BINARY_DIR}/CMakeFiles/${target}.dir/cmake_pch.hxx.gch.sum ${known_by})
endfunction()

lirka_precompiled_header(lirkapch)

lirka_precompiled_header(lirkaguipch <QAction> <QApplication> <QBoxLayout> <QCheckBox> <QComboBox> <QDialog> <QDockWidget>
  <QFileDialog> <QGraphicsScene> <QGraphicsSceneMouseEvent> <QGraphicsTextItem> <QGraphicsView> <QGridLayout> <QLabel>
  <QLineEdit> <QMainWindow> <QMenu> <QMenuBar> <QMessageBox> <QPainter> <QPointer> <QPushButton> <QScrollArea> <QSpinBox>
  <QStatusBar> <QTabWidget> <QTimer> <QToolBar> <QTreeWidget> <QUndoStack>)

# A library has one precompiled header; sources about widgets bring their own, which saves half of their time.
function(lirka_precompile_widget_sources)
  set(header ${CMAKE_BINARY_DIR}/CMakeFiles/lirkaguipch.dir/cmake_pch.hxx)
  list(FILTER ARGN INCLUDE REGEX "/(gui|gl|undoRedo)/")
  set_source_files_properties(${ARGN} PROPERTIES SKIP_PRECOMPILE_HEADERS ON
    COMPILE_OPTIONS "-Winvalid-pch;-include;${header}" OBJECT_DEPENDS ${header}.gch)
endfunction()
