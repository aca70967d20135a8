# lirka_library(<name> <folder> [<libraries of the system it links>...]): a shared library of all sources below a folder.
# The sources are sorted by path, which is also the order of their load-time initialisers.
function(lirka_library name folder)
  file(GLOB_RECURSE sources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.cpp)
  file(GLOB_RECURSE resources CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.qrc)
  file(GLOB_RECURSE forms CONFIGURE_DEPENDS ${CMAKE_SOURCE_DIR}/${folder}/*.ui)
  if(NOT sources)
    return()
  endif()
  list(SORT sources)
  set(last ${CMAKE_SOURCE_DIR}/processing/DynamicsLibrary.cpp)
  if(last IN_LIST sources)
    list(REMOVE_ITEM sources ${last})
    list(APPEND sources ${last})
  endif()
  # The compiler may otherwise drop the test of "this" in an operation that editors call through null pointers.
  set_source_files_properties(${CMAKE_SOURCE_DIR}/auxiliaries/Parameter.cpp PROPERTIES
    COMPILE_OPTIONS "-fno-delete-null-pointer-checks;-Wno-nonnull-compare" SKIP_PRECOMPILE_HEADERS ON)
  # Their loops over matrices become vector code, with the same results on every processor.
  set_source_files_properties(${CMAKE_SOURCE_DIR}/auxiliaries/convolution/FFTW.cpp
    ${CMAKE_SOURCE_DIR}/auxiliaries/math/functions.cpp
    ${CMAKE_SOURCE_DIR}/auxiliaries/math/TransferFunction.cpp
    ${CMAKE_SOURCE_DIR}/processing/steps/Clamp.cpp
    ${CMAKE_SOURCE_DIR}/processing/steps/Resize.cpp PROPERTIES
    COMPILE_OPTIONS "-O3;-fno-trapping-math;-ffp-contract=off" SKIP_PRECOMPILE_HEADERS ON)
  lirka_precompile_widget_sources(${sources})
  # AUTOUIC would leave it to the next build to compile what includes a changed form. Its own results would hide these.
  file(GLOB former_results ${CMAKE_BINARY_DIR}/${name}_autogen/include/ui_*.h)
  foreach(former ${former_results})
    file(REMOVE ${former})
  endforeach()
  qt5_wrap_ui(code_of_forms ${forms})
  set_source_files_properties(${code_of_forms} PROPERTIES SKIP_AUTOMOC ON)
  add_library(${name} SHARED ${sources} ${resources} ${code_of_forms})
  target_include_directories(${name} PRIVATE ${CMAKE_BINARY_DIR})
  # Each source includes the meta-object code of its own header, so that no file has to be compiled with all of them.
  set_target_properties(${name} PROPERTIES AUTOMOC ON AUTORCC ON DEFINE_SYMBOL "")
  # By itself the generator does not run again when a source joins the library.
  if(NOT "${sources}" STREQUAL "$CACHE{LIRKA_SOURCES_OF_${name}}")
    file(REMOVE ${CMAKE_BINARY_DIR}/${name}_autogen/timestamp)
    set(LIRKA_SOURCES_OF_${name} "${sources}" CACHE INTERNAL "")
  endif()
  target_precompile_headers(${name} REUSE_FROM lirkapch)
  target_link_libraries(${name} PUBLIC lirkadependencies)
  foreach(other ${ARGN})
    if(TARGET ${other})
      target_link_libraries(${name} PUBLIC ${other})
    endif()
  endforeach()
  set_property(GLOBAL APPEND PROPERTY LIRKA_LIBRARIES ${name})
endfunction()
