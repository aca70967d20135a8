# Every installed header compiles alone, as plug-ins need it: they know nothing of our precompiled header.
# A header is looked at when it has changed itself, not when one that it includes has: in a clean build, all are.
file(GLOB_RECURSE headers CONFIGURE_DEPENDS RELATIVE ${CMAKE_SOURCE_DIR}
  auxiliaries/*.h units/*.h processing/*.h dynamics/*.h devices/*.h testingUtilities/*.h)
set(definitions $<TARGET_PROPERTY:lirkapch,COMPILE_DEFINITIONS>)
set(folders $<TARGET_PROPERTY:lirkapch,INCLUDE_DIRECTORIES>)
foreach(header ${headers})
  set(checked ${CMAKE_BINARY_DIR}/headers/${header}.o)
  get_filename_component(folder ${checked} DIRECTORY)
  file(MAKE_DIRECTORY ${folder})
  add_custom_command(OUTPUT ${checked} DEPENDS ${header} COMMENT "Compiling ${header} alone"
    COMMAND ${CMAKE_CXX_COMPILER_LAUNCHER} ${CMAKE_CXX_COMPILER} -std=c++17 -fPIC -w "-D$<JOIN:${definitions},;-D>"
      "-I$<JOIN:${folders},;-I>" -x c++ -c ${CMAKE_SOURCE_DIR}/${header} -o ${checked}
    COMMAND_EXPAND_LISTS VERBATIM)
  list(APPEND all_checked ${checked})
endforeach()
add_custom_target(headers DEPENDS ${all_checked})
# A test, so that whoever builds one program does not wait for it.
add_test(NAME headers-compile-alone COMMAND ${CMAKE_COMMAND} --build ${CMAKE_BINARY_DIR} --target headers -- -k 0)
set_tests_properties(headers-compile-alone PROPERTIES TIMEOUT 1800)
