option(LIRKA_BUILD_TESTS "Build the tests" ON)
option(LIRKA_BUILD_BENCHMARKS "Build the benchmarks" ON)
option(LIRKA_WARNINGS_AS_ERRORS "Treat compiler warnings as errors" OFF)
set(LIRKA_SANITIZE "" CACHE STRING "Sanitizers to build with, such as address,undefined or thread")

if(NOT CMAKE_BUILD_TYPE)
  set(CMAKE_BUILD_TYPE RelWithDebInfo CACHE STRING "" FORCE)
endif()

set(CMAKE_CXX_STANDARD 17)
set(CMAKE_CXX_STANDARD_REQUIRED ON)
set(CMAKE_CXX_EXTENSIONS OFF)
set(CMAKE_POSITION_INDEPENDENT_CODE ON)
set(CMAKE_EXPORT_COMPILE_COMMANDS ON)
# Line tables are what stack traces and profilers need; full type information doubles the build time.
set(CMAKE_CXX_FLAGS_RELWITHDEBINFO "-O2 -g1")

# Everything lies in one folder, so that programs and libraries find each other through $ORIGIN
# and "../Lirka_Resources" names the same place for all of them.
set(CMAKE_RUNTIME_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_LIBRARY_OUTPUT_DIRECTORY ${CMAKE_BINARY_DIR}/bin)
set(CMAKE_BUILD_RPATH_USE_ORIGIN ON)
set(CMAKE_INSTALL_RPATH $ORIGIN)
# A changed step links its own library again, and not all programs that use it.
set(CMAKE_LINK_DEPENDS_NO_SHARED ON)

add_compile_options(-Wall -Wextra -Wno-deprecated-copy)
if(LIRKA_WARNINGS_AS_ERRORS)
  add_compile_options(-Werror)
endif()
if(LIRKA_SANITIZE)
  # The checks that are compiled in make g++ doubt values that are always set.
  add_compile_options(-fsanitize=${LIRKA_SANITIZE} -fno-omit-frame-pointer -Wno-maybe-uninitialized)
  add_link_options(-fsanitize=${LIRKA_SANITIZE})
  if(LIRKA_SANITIZE STREQUAL "thread")
    add_compile_options(-Wno-tsan) # Boost has fences, which the sanitizer does not see.
  endif()
  if(LIRKA_SANITIZE MATCHES "undefined")
    add_compile_options(-fno-sanitize-recover=undefined) # By itself it is printed, and the test passes.
  endif()
endif()

# Load-time registrations need every library that is named, used or not, and the names of all functions.
add_link_options(-Wl,--no-as-needed -rdynamic)
find_program(LIRKA_LLD ld.lld)
if(LIRKA_LLD)
  add_link_options(-fuse-ld=lld)
endif()

find_program(LIRKA_CCACHE ccache)
if(LIRKA_CCACHE)
  # Clones in different folders share their results; the precompiled header is known by the text of its .sum file.
  set(CMAKE_CXX_COMPILER_LAUNCHER
      ${CMAKE_COMMAND} -E env CCACHE_BASEDIR=${CMAKE_SOURCE_DIR} CCACHE_NOHASHDIR=1 CCACHE_PCH_EXTSUM=1
      CCACHE_SLOPPINESS=pch_defines,time_macros ${LIRKA_CCACHE})
  add_compile_options(-fpch-preprocess)
endif()

file(MAKE_DIRECTORY ${CMAKE_BINARY_DIR}/Lirka_Plugins ${CMAKE_BINARY_DIR}/Lirka_Tests)
file(CREATE_LINK ${CMAKE_SOURCE_DIR}/resources ${CMAKE_BINARY_DIR}/Lirka_Resources SYMBOLIC)
file(CREATE_LINK ${CMAKE_SOURCE_DIR}/tools ${CMAKE_BINARY_DIR}/tools SYMBOLIC)

cmake_host_system_information(RESULT LIRKA_BUILD_HOST QUERY HOSTNAME)
configure_file(auxiliaries/buildFacts.h.in ${CMAKE_BINARY_DIR}/generated/buildFacts.h @ONLY)
